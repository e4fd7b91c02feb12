#include "Connectors/Desktop/Mail/LetterText.h"
#include "Connectors/Desktop/Mail/MailSending.h"
#include "Connectors/Desktop/Mail/MailSession.h"

#include <QSet>
#include <ranges>

using Store = std::shared_ptr<CamelStore>;

static QStringList addressesIn(CamelInternetAddress *list)
{
    QStringList addresses;
    const char *name = nullptr, *address = nullptr;
    for (int at = 0; list && camel_internet_address_get(list, at, &name, &address); ++at)
        addresses.append(QString::fromUtf8(address));
    return addresses;
}

static Letter headOf(CamelMessageInfo *info)
{
    const gint64 arrived = camel_message_info_get_date_received(info), sent = camel_message_info_get_date_sent(info);
    const guint32 flags = camel_message_info_get_flags(info);
    const gint64 date = arrived > 0 ? arrived : sent;
    // A stranger writes these. A second line could pass for another letter.
    const auto line = [](const char *text) { return QString::fromUtf8(text).simplified(); };
    return {.number = QString::fromUtf8(camel_message_info_get_uid(info)),
        .subject = line(camel_message_info_get_subject(info)),
        .from = line(camel_message_info_get_from(info)),
        .date = date > 0 ? std::optional(QDateTime::fromSecsSinceEpoch(date)) : std::nullopt,
        .isRead = bool(flags & CAMEL_MESSAGE_SEEN),
        .isFlagged = bool(flags & CAMEL_MESSAGE_FLAGGED)};
}

namespace {

class EvolutionMail : public MailStore {
public:
    EvolutionMail(const QString &folder, std::stop_token stop) :
        work_(stop, std::chrono::seconds(120)), session_(MailSession::of(folder)), sources_(SourceRegistry::opened(work_, noMail))
    {
    }

    QList<MailAccount> accounts() override;
    QList<Mailbox> mailboxes(const MailAccount &account, bool counted) override;
    Letters letters(const MailAccount &account, const QString &mailbox, const LetterQuery &query) override;
    Letter letter(const MailAccount &account, const QString &mailbox, const QString &number) override;
    QList<Letter> heads(const MailAccount &account, const QString &mailbox, const QStringList &numbers) override;
    Troubles move(const MailAccount &account, const QString &mailbox, const QStringList &numbers, const MailAccount &to,
        const QString &toMailbox) override;
    Troubles mark(const MailAccount &account, const QString &mailbox, const QStringList &numbers, std::optional<bool> read,
        std::optional<bool> flagged) override;
    std::optional<QString> trash(const MailAccount &account) override;
    void create(const MailAccount &account, const QString &mailbox) override;
    QString usualSender() override;
    QString send(const NewLetter &letter) override;

private:
    // Calls what only succeeds with an answer.
    template <class Call>
    auto must(const QString &account, Call call) const
    {
        return ::must(account, call, work_);
    }
    QString addressOf(ESource *account) const;
    Store store(const MailAccount &account);
    Folder folder(const MailAccount &account, const QString &mailbox, bool refreshed = true);
    std::shared_ptr<CamelFolderInfo> tree(const Store &store, const MailAccount &account) const;
    void refresh(const Folder &folder, const QString &account) const { refresh(folder, account, work_); }
    void refresh(const Folder &folder, const QString &account, const GLibWork &work) const;
    Folder open(const Store &store, const MailAccount &account, const QString &mailbox) const;
    NewestFirst found(const Folder &folder, const LetterQuery &query, const QString &account) const;
    NewestFirst all(Folder &folder, const MailAccount &account, const QString &mailbox);
    Letter read(const Folder &folder, const QString &number, const QString &account) const;
    Letter takenApart(const Folder &folder, const QString &number, const QString &account) const;
    Troubles transfer(
        const MailAccount &account, const Folder &from, const QStringList &numbers, const MailAccount &other, const Folder &to) const;
    void synchronize(const Folder &folder, const QString &account, bool expunged, const GLibWork &work) const;
    bool takeOut(const Folder &folder, const QStringList &numbers, const QString &account, bool isTrash) const;
    QHash<QString, QString> usualMailboxes(const MailAccount &account);
    QString keepCopy(CamelMimeMessage *message, ESource *identity);

    const GLibWork work_;
    const std::shared_ptr<GDBusConnection> bus_ = sessionBus(work_);
    MailSession &session_;
    const std::shared_ptr<void> visit_ = session_.visit(work_.cancellable());
    const OwnContext context_; // after what lives on
    const Sources sources_;
};

}

QString EvolutionMail::addressOf(ESource *account) const
{
    auto *extension = static_cast<ESourceMailAccount *>(e_source_get_extension(account, E_SOURCE_EXTENSION_MAIL_ACCOUNT));
    const auto identity = sources_.source(taken(e_source_mail_account_dup_identity_uid(extension)));
    return identity ? taken(e_source_mail_identity_dup_address(
                          static_cast<ESourceMailIdentity *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_IDENTITY))))
                    : QString();
}

QList<MailAccount> EvolutionMail::accounts()
{
    GList *found = e_source_registry_list_sources(sources_.registry.get(), E_SOURCE_EXTENSION_MAIL_ACCOUNT);
    QList<MailAccount> accounts;
    for (GList *at = found; at; at = at->next) {
        auto *source = static_cast<ESource *>(at->data);
        auto *backend = static_cast<ESourceBackend *>(e_source_get_extension(source, E_SOURCE_EXTENSION_MAIL_ACCOUNT));
        const QString kind = QString::fromUtf8(e_source_backend_get_backend_name(backend));
        // Opening what lies on this computer would write into the index of the user's mail program.
        const CamelProvider *provider = camel_provider_get(kind.toUtf8().constData(), nullptr);
        if (provider && (provider->flags & CAMEL_PROVIDER_IS_REMOTE) && (provider->flags & CAMEL_PROVIDER_IS_STORAGE))
            accounts.append({.id = QString::fromUtf8(e_source_get_uid(source)),
                .name = QString::fromUtf8(e_source_get_display_name(source)),
                .address = addressOf(source),
                .kind = kind == "imapx" ? "imap" : kind,
                .isEnabled = bool(e_source_registry_check_enabled(sources_.registry.get(), source))});
    }
    g_list_free_full(found, g_object_unref);
    return accounts;
}

Store EvolutionMail::store(const MailAccount &account)
{
    const auto service = session_.service(account.id, E_SOURCE_EXTENSION_MAIL_ACCOUNT, CAMEL_PROVIDER_STORE, sources_);
    const Store store(service, CAMEL_STORE(service.get()));
    must(account.name, [&](auto *, auto **) {
        return unlessSilent(account.id, work_, std::chrono::seconds(30), [&](auto *cancellable, auto **error) {
            return (!CAMEL_IS_OFFLINE_STORE(store.get()) ||
                       camel_offline_store_set_online_sync(CAMEL_OFFLINE_STORE(store.get()), true, cancellable, error)) &&
                camel_service_connect_sync(service.get(), cancellable, error);
        });
    });
    return store;
}

void EvolutionMail::refresh(const Folder &folder, const QString &account, const GLibWork &work) const
{
    ::must(
        account, [&](auto *cancellable, auto **error) { return camel_folder_refresh_info_sync(folder.get(), cancellable, error); }, work);
}

std::shared_ptr<CamelFolderInfo> EvolutionMail::tree(const Store &store, const MailAccount &account) const
{
    const auto flags = CamelStoreGetFolderInfoFlags(CAMEL_STORE_FOLDER_INFO_RECURSIVE | CAMEL_STORE_FOLDER_INFO_NO_VIRTUAL);
    return {must(account.name,
                [&](auto *cancellable, auto **error) {
                    return camel_store_get_folder_info_sync(store.get(), nullptr, flags, cancellable, error);
                }),
        camel_folder_info_free};
}

Folder EvolutionMail::open(const Store &store, const MailAccount &account, const QString &mailbox) const
{
    return held(must(account.name, [&](auto *cancellable, auto **error) {
        return camel_store_get_folder_sync(store.get(), mailbox.toUtf8().constData(), CAMEL_STORE_FOLDER_NONE, cancellable, error);
    }));
}

// A mailbox that another program deletes and makes anew numbers its letters from the beginning again. So what tells the two apart stands
// behind each number: "17-1767292800". It is in the library's index, the second number of what only the provider understands.
static QString signOf(CamelStore *store, const QString &mailbox)
{
    if (QByteArray(camel_service_get_provider(CAMEL_SERVICE(store))->protocol) != "imapx")
        return {}; // others never give a number twice
    CamelFIRecord record{};
    camel_db_read_folder_info_record(camel_store_get_db(store), mailbox.toUtf8().constData(), &record, nullptr);
    g_free(record.folder_name);
    const QString kept = taken(record.bdata);
    return kept.isEmpty() ? kept : '-' + kept.section(' ', 1, 1);
}

static QString signOf(const Folder &folder)
{
    return signOf(camel_folder_get_parent_store(folder.get()), QString::fromUtf8(camel_folder_get_full_name(folder.get())));
}

Folder EvolutionMail::folder(const MailAccount &account, const QString &mailbox, bool refreshed)
{
    const Store store = this->store(account);
    const QString place = account.id + '/' + mailbox, sign = session_.sign(place).value_or(signOf(store.get(), mailbox));
    Folder folder;
    try {
        folder = open(store, account, mailbox);
    } catch (const GLibFailure &failure) {
        if (!failure.is(CAMEL_STORE_ERROR, CAMEL_STORE_ERROR_NO_FOLDER))
            throw;
        tree(store, account); // it may be there since the last look
        folder = open(store, account, mailbox);
    }
    if (refreshed) {
        CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
        const std::shared_ptr<GPtrArray> untold(camel_folder_summary_get_changed(summary), camel_folder_summary_free_array);
        if (untold && untold->len > 0) // since its server didn't answer
            synchronize(folder, account.name, false, work_);
        const bool isNew = camel_folder_summary_count(summary) == 0;
        refresh(folder, account.name);
        const QString now = signOf(folder);
        if (!sign.isEmpty() && now != sign) { // the library would go on showing the heads of the letters that were there before
            camel_folder_summary_clear(summary, nullptr);
            refresh(folder, account.name);
        }
        session_.keepSign(place, now);
        if (isNew && camel_folder_summary_count(summary) > 0)
            refresh(folder, account.name); // it looks through all of a new mailbox twice: the next call shouldn't wait for that
    }
    return folder;
}

QList<Mailbox> EvolutionMail::mailboxes(const MailAccount &account, bool counted)
{
    const std::shared_ptr<CamelFolderInfo> tree = this->tree(store(account), account);
    QList<Mailbox> mailboxes;
    const BootClock::time_point end = BootClock::now() + std::chrono::seconds(60);
    const std::function<void(const CamelFolderInfo *)> add = [&](const CamelFolderInfo *info) {
        for (; info; info = info->next) {
            const QString path = QString::fromUtf8(info->full_name);
            if (path.startsWith(".#"))
                continue; // the library's own
            Mailbox mailbox{.path = path};
            // How many are unread is known only of a mailbox that was looked into.
            if (counted && !(info->flags & CAMEL_FOLDER_NOSELECT) && BootClock::now() < end) {
                try {
                    const Folder folder = this->folder(account, path);
                    mailbox.unread = camel_folder_summary_get_unread_count(camel_folder_get_folder_summary(folder.get()));
                } catch (const Failure &) {
                    work_.throwIfOver();
                }
            } else if (info->flags & CAMEL_FOLDER_NOSELECT) {
                mailbox.unread = 0;
            }
            mailboxes.append(mailbox);
            add(info->child);
        }
    };
    add(tree.get());
    return mailboxes;
}

static QByteArray quoted(QString text)
{
    return '"' + text.replace('\\', "\\\\").replace('"', "\\\"").toUtf8() + '"';
}

NewestFirst EvolutionMail::found(const Folder &folder, const LetterQuery &query, const QString &account) const
{
    QByteArray wanted;
    if (query.unreadOnly)
        wanted += " (not (system-flag \"Seen\"))";
    if (!query.search.isEmpty())
        wanted +=
            " (or (header-contains \"Subject\" " + quoted(query.search) + ") (header-contains \"From\" " + quoted(query.search) + "))";
    const std::shared_ptr<GPtrArray> numbers(must(account,
                                                 [&](auto *cancellable, auto **error) {
                                                     return camel_folder_search_by_expression(
                                                         folder.get(), ("(match-all (and" + wanted + "))").constData(), cancellable, error);
                                                 }),
        [folder](GPtrArray *it) { camel_folder_search_free(folder.get(), it); });
    return MailboxOrder::of(folder, numbers.get());
}

// All letters of a mailbox that was refreshed just now.
NewestFirst EvolutionMail::all(Folder &folder, const MailAccount &account, const QString &mailbox)
{
    if (const NewestFirst known = session_.order().known(folder))
        return known;
    // It is opened anew, without what the refresh has loaded.
    const guint count = camel_folder_summary_count(camel_folder_get_folder_summary(folder.get()));
    session_.order().forget(folder);
    folder.reset();
    folder = open(store(account), account, mailbox);
    if (camel_folder_summary_count(camel_folder_get_folder_summary(folder.get())) != count)
        refresh(folder, account.name); // a full disk has kept nothing of it
    return session_.order().read(folder);
}

MailStore::Letters EvolutionMail::letters(const MailAccount &account, const QString &mailbox, const LetterQuery &query)
{
    Folder folder = this->folder(account, mailbox);
    const QString sign = signOf(folder);
    const NewestFirst found =
        query.unreadOnly || !query.search.isEmpty() ? this->found(folder, query, account.name) : all(folder, account, mailbox);
    Letters letters{.total = qsizetype(found->size())};
    for (const Dated &each : *found | std::views::take(query.limit)) {
        const auto info = held(camel_folder_get_message_info(folder.get(), each.number.constData()));
        if (!info)
            continue;
        Letter letter = headOf(info.get());
        // For a few words, no large attachment is fetched.
        if (query.withText && camel_message_info_get_size(info.get()) < 1'000'000) {
            try {
                const Letter whole = read(folder, letter.number, account.name);
                letter.text = whole.text;
                letter.isHTML = whole.isHTML;
            } catch (const Failure &) {
                work_.throwIfOver();
            }
        }
        letter.number += sign;
        letters.newest.append(letter);
    }
    return letters;
}

static constexpr size_t mostStack = size_t(2) << 30; // only what is used of it takes memory

// Does it on a thread with a stack of that size.
static void withStack(size_t size, const std::function<void()> &body)
{
    std::exception_ptr trouble;
    const std::function<void()> run = [&] {
        try {
            body();
        } catch (...) {
            trouble = std::current_exception();
        }
    };
    const auto begin = [](void *run) -> void * {
        (*static_cast<const std::function<void()> *>(run))();
        return nullptr;
    };
    pthread_attr_t attributes;
    ::pthread_attr_init(&attributes);
    ::pthread_attr_setstacksize(&attributes, size);
    pthread_t thread;
    const int error = ::pthread_create(&thread, &attributes, begin, const_cast<std::function<void()> *>(&run));
    ::pthread_attr_destroy(&attributes);
    if (error)
        throw Failure("There's too little memory for a message of this size.");
    ::pthread_join(thread, nullptr);
    if (trouble)
        std::rethrow_exception(trouble);
}

// The library calls itself for each part within a part. With some ten thousand of them, a stranger's letter would end the program.
Letter EvolutionMail::read(const Folder &folder, const QString &number, const QString &account) const
{
    static constexpr size_t largestSafe = 200'000;
    const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
    const size_t size = info ? camel_message_info_get_size(info.get()) : 0;
    if (size < largestSafe)
        return takenApart(folder, number, account);
    Letter letter;
    withStack(std::min(size * 40, mostStack), [&] { letter = takenApart(folder, number, account); });
    return letter;
}

Letter EvolutionMail::takenApart(const Folder &folder, const QString &number, const QString &account) const
{
    const auto message = held(must(account, [&](auto *cancellable, auto **error) {
        return camel_folder_get_message_sync(folder.get(), number.toUtf8().constData(), cancellable, error);
    }));
    const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
    Letter letter = info ? headOf(info.get()) : Letter{.number = number};
    letter.to = addressesIn(camel_mime_message_get_recipients(message.get(), CAMEL_RECIPIENT_TYPE_TO));
    letter.cc = addressesIn(camel_mime_message_get_recipients(message.get(), CAMEL_RECIPIENT_TYPE_CC));
    LetterText::read(CAMEL_MIME_PART(message.get()), letter, work_);
    return letter;
}

// As deleted, which is how a letter goes that another server has taken.
static bool isMarked(const Folder &folder, const QString &number)
{
    return camel_folder_get_message_flags(folder.get(), number.toUtf8().constData()) & CAMEL_MESSAGE_DELETED;
}

static bool isGone(const Folder &folder, const QString &number)
{
    return !held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData())) || isMarked(folder, number);
}

// Takes out of the list what no letter is called any more, and leaves the others by the library's own numbers.
static MailStore::Troubles missing(const Folder &folder, QStringList &numbers)
{
    const QString sign = signOf(folder);
    MailStore::Troubles missing;
    QStringList there;
    for (const QString &number : numbers) {
        const QString own = number.endsWith(sign) ? number.chopped(sign.size()) : "";
        if (isGone(folder, own))
            missing.insert(number, "there's no such message any more.");
        else
            there.append(own);
    }
    numbers = there;
    return missing;
}

Letter EvolutionMail::letter(const MailAccount &account, const QString &mailbox, const QString &number)
{
    const Folder folder = this->folder(account, mailbox);
    QStringList numbers{number};
    if (!missing(folder, numbers).isEmpty())
        throw Failure("There's no such message in " + mailbox + " any more.");
    return read(folder, numbers.first(), account.name);
}

QList<Letter> EvolutionMail::heads(const MailAccount &account, const QString &mailbox, const QStringList &numbers)
{
    const Folder folder = this->folder(account, mailbox, false);
    QStringList own = numbers;
    missing(folder, own);
    QList<Letter> heads;
    for (const QString &number : own)
        if (const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData())))
            heads.append(headOf(info.get()));
    return heads;
}

void EvolutionMail::synchronize(const Folder &folder, const QString &account, bool expunged, const GLibWork &work) const
{
    ::must(
        account, [&](auto *cancellable, auto **error) { return camel_folder_synchronize_sync(folder.get(), expunged, cancellable, error); },
        work);
}

// Gives why some haven't arrived, by the library's own numbers. To another server they go one by one, and each is marked as deleted here
// when it is there: so it is known of every letter, whatever comes between.
MailStore::Troubles EvolutionMail::transfer(
    const MailAccount &account, const Folder &from, const QStringList &numbers, const MailAccount &other, const Folder &to) const
{
    const bool isWithin = account.id == other.id; // the server does it
    const QString names = isWithin ? account.name : account.name + " or " + other.name;
    const QString doubt = " Whether it has arrived isn't certain: look in " + QString::fromUtf8(camel_folder_get_full_name(to.get())) +
        " of " + other.name + " before moving it again.";
    Troubles troubles;
    const auto fail = [&](const QStringList &letters, const QString &reason) {
        for (const QString &number : letters)
            troubles.insert(number, reason);
    };
    qsizetype begun = 0;
    try {
        while (begun < numbers.size()) {
            work_.throwIfOver();
            const QStringList load = isWithin ? numbers : numbers.mid(begun, 1);
            begun += load.size();
            const std::shared_ptr<GPtrArray> moved(g_ptr_array_new_with_free_func(g_free), g_ptr_array_unref);
            for (const QString &number : load)
                g_ptr_array_add(moved.get(), g_strdup(number.toUtf8().constData()));
            const auto move = [&](auto *cancellable, auto **error) {
                return camel_folder_transfer_messages_to_sync(from.get(), moved.get(), to.get(), true, nullptr, cancellable, error);
            };
            try {
                int tries = 0; // the library passes over a letter that somebody else is reading
                do
                    work_.finishing([&](const GLibWork &work) { ::must(names, move, work); });
                while (!isWithin && !isMarked(from, load.first()) && ++tries < 5);
                if (tries == 5)
                    fail(load, "It couldn't be read. Try again later.");
            } catch (const Failure &failure) {
                if (!isWithin && isMarked(from, load.first()))
                    continue; // it has arrived just in time
                const auto *reason = dynamic_cast<const GLibFailure *>(&failure);
                const bool isRefused = reason && (reason->domain == CAMEL_ERROR || reason->domain == CAMEL_FOLDER_ERROR);
                fail(load, failure.message() + (isRefused || isWithin ? "" : doubt));
                if (!isRefused)
                    throw;
            }
        }
    } catch (const Failure &failure) {
        fail(numbers.mid(begun), failure.message());
    }
    return troubles;
}

// Takes those of the letters out of their mailbox that are marked because they have arrived elsewhere. Says whether its server knows of
// them by now.
bool EvolutionMail::takeOut(const Folder &folder, const QStringList &numbers, const QString &account, bool isTrash) const
{
    return work_.finishing([&](const GLibWork &work) {
        bool isTold = false;
        try {
            synchronize(folder, account, false, work);
            isTold = true;
            // Tidying up would take with them what others have marked, also since the work began.
            refresh(folder, account, work);
            const auto marked = std::ranges::count_if(numbers, [&](const QString &number) { return isMarked(folder, number); });
            if (marked > 0 && marked == camel_folder_get_deleted_message_count(folder.get()) && !isTrash)
                synchronize(folder, account, true, work);
        } catch (const Failure &) {
            camel_folder_summary_save(camel_folder_get_folder_summary(folder.get()), nullptr); // `folder` tells it later
        }
        return isTold;
    });
}

MailStore::Troubles EvolutionMail::move(
    const MailAccount &account, const QString &mailbox, const QStringList &numbers, const MailAccount &to, const QString &toMailbox)
{
    if (account.id == to.id && mailbox == toMailbox)
        throw Failure("It is in " + mailbox + " already.");
    const Folder from = folder(account, mailbox), target = folder(to, toMailbox, false);
    const bool isTrash = mailbox == trash(account);
    const QString sign = signOf(from);
    QStringList there = numbers;
    Troubles troubles = missing(from, there);
    if (there.isEmpty())
        return troubles;
    Troubles failed;
    const auto transfer = [&] { failed = this->transfer(account, from, there, to, target); };
    try {
        account.id == to.id ? transfer() : withStack(mostStack, transfer);
    } catch (const Cancelled &) {
        takeOut(from, there, account.name, isTrash);
        throw;
    }
    const bool isTold = takeOut(from, there, account.name, isTrash);
    for (const QString &number : there) {
        if (!failed.contains(number)) {
            if (!isTold && isMarked(from, number))
                troubles.insert(
                    number + sign, "it has arrived, but its old copy stays until the mail server of " + account.name + " answers again.");
        } else if (account.id != to.id || !isGone(from, number)) { // else the server has moved it all the same
            troubles.insert(number + sign, failed.value(number));
        }
    }
    return troubles;
}

MailStore::Troubles EvolutionMail::mark(
    const MailAccount &account, const QString &mailbox, const QStringList &numbers, std::optional<bool> read, std::optional<bool> flagged)
{
    const Folder folder = this->folder(account, mailbox);
    QStringList there = numbers;
    const Troubles missing = ::missing(folder, there);
    const guint32 mask = bool(read) * CAMEL_MESSAGE_SEEN | bool(flagged) * CAMEL_MESSAGE_FLAGGED;
    const guint32 set = (read == true) * CAMEL_MESSAGE_SEEN | (flagged == true) * CAMEL_MESSAGE_FLAGGED;
    QHash<QString, guint32> before;
    for (const QString &number : there) {
        const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
        before.insert(number, camel_message_info_get_flags(info.get()));
        camel_message_info_set_flags(info.get(), mask, set);
    }
    try {
        must(account.name,
            [&](auto *cancellable, auto **error) { return camel_folder_synchronize_sync(folder.get(), false, cancellable, error); });
    } catch (...) {
        for (const auto &[number, flags] : before.asKeyValueRange()) // or a later call would still do it
            if (const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData())))
                camel_message_info_set_flags(info.get(), mask, flags);
        throw;
    }
    return missing;
}

// The mailboxes that the server itself uses for something, by what they are for.
QHash<QString, QString> EvolutionMail::usualMailboxes(const MailAccount &account)
{
    const Store store = this->store(account);
    GHashTable *found = nullptr;
    must(account.name,
        [&](auto *cancellable, auto **error) { return camel_store_initial_setup_sync(store.get(), &found, cancellable, error); });
    QHash<QString, QString> mailboxes;
    if (!found)
        return mailboxes;
    GHashTableIter each;
    gpointer key, value;
    g_hash_table_iter_init(&each, found);
    while (g_hash_table_iter_next(&each, &key, &value))
        mailboxes.insert(QString::fromUtf8(static_cast<char *>(key)), QString::fromUtf8(static_cast<char *>(value)));
    g_hash_table_unref(found);
    return mailboxes;
}

std::optional<QString> EvolutionMail::trash(const MailAccount &account)
{
    const Store store = this->store(account);
    if (!(camel_store_get_flags(store.get()) & CAMEL_STORE_VTRASH)) {
        const Folder trash = held(must(account.name,
            [&](auto *cancellable, auto **error) { return camel_store_get_trash_folder_sync(store.get(), cancellable, error); }));
        return QString::fromUtf8(camel_folder_get_full_name(trash.get()));
    }
    const QString path = usualMailboxes(account).value("Backend:Imapx Backend:real-trash-path:s");
    return path.isEmpty() ? std::nullopt : std::optional(path);
}

void EvolutionMail::create(const MailAccount &account, const QString &mailbox)
{
    const Store store = this->store(account);
    QString parent;
    QSet<QString> known, bare; // which can't hold letters themselves
    for (const Mailbox &there : mailboxes(account, false)) {
        known.insert(there.path);
        if (there.unread)
            bare.insert(there.path);
    }
    for (const QString &name : mailbox.split('/', Qt::SkipEmptyParts)) {
        const QString path = parent.isEmpty() ? name : parent + '/' + name;
        // The library makes nothing inside a bare one, but moves what was made elsewhere there.
        const bool moves = bare.contains(parent);
        const QByteArray first = (moves ? QString(path).replace('/', '-') : name).toUtf8(), in = moves ? "" : parent.toUtf8();
        if (!known.contains(path)) {
            const std::shared_ptr<CamelFolderInfo> made(must(account.name,
                                                            [&](auto *cancellable, auto **error) {
                                                                return camel_store_create_folder_sync(store.get(),
                                                                    in.isEmpty() ? nullptr : in.constData(), first.constData(), cancellable,
                                                                    error);
                                                            }),
                camel_folder_info_free);
            if (moves)
                must(account.name, [&](auto *cancellable, auto **error) {
                    return camel_store_rename_folder_sync(store.get(), first.constData(), path.toUtf8().constData(), cancellable, error);
                });
        }
        parent = path;
    }
}

QString EvolutionMail::keepCopy(CamelMimeMessage *message, ESource *identity)
{
    try {
        for (const MailAccount &account : accounts()) {
            const auto source = sources_.source(account.id);
            auto *extension = static_cast<ESourceMailAccount *>(e_source_get_extension(source.get(), E_SOURCE_EXTENSION_MAIL_ACCOUNT));
            if (taken(e_source_mail_account_dup_identity_uid(extension)).toUtf8() != e_source_get_uid(identity))
                continue;
            const auto host = held(camel_service_ref_settings(CAMEL_SERVICE(store(account).get())));
            if (CAMEL_IS_NETWORK_SETTINGS(host.get()) &&
                taken(camel_network_settings_dup_host(CAMEL_NETWORK_SETTINGS(host.get()))).endsWith("gmail.com"))
                return {}; // it keeps one itself
            const QString sent = usualMailboxes(account).value(CAMEL_STORE_SETUP_SENT_FOLDER);
            if (sent.isEmpty())
                return account.name + " has no mailbox for sent messages.";
            const Folder folder = this->folder(account, sent, false);
            const auto info = held(camel_message_info_new(nullptr));
            camel_message_info_set_flags(info.get(), CAMEL_MESSAGE_SEEN, CAMEL_MESSAGE_SEEN);
            must(account.name, [&](auto *cancellable, auto **error) {
                return camel_folder_append_message_sync(folder.get(), message, info.get(), nullptr, cancellable, error);
            });
            return {};
        }
        return "its account keeps no messages.";
    } catch (const Failure &failure) {
        return failure.message();
    } catch (const Cancelled &) {
        return "it was stopped."; // the letter is on its way all the same
    }
}

QString EvolutionMail::usualSender()
{
    return MailSending(session_, sources_, work_).usualSender();
}

QString EvolutionMail::send(const NewLetter &letter)
{
    const auto [message, identity, isKept] = MailSending(session_, sources_, work_).send(letter);
    return isKept ? QString() : keepCopy(message.get(), identity.get());
}

extern "C" Q_DECL_EXPORT MailStore *makeMailStore(const QString &folder, std::stop_token stop)
{
    return new EvolutionMail(folder, stop);
}
