#include "Connectors/Desktop/Mail/MailboxOrder.h"

#include <cstring>

static constexpr size_t manyLetters = 1000; // in one mailbox

// Each refresh goes through all letters that are in memory, and only a mailbox that is closed lets go of them.
static bool isLoaded(const Folder &folder, const std::vector<Dated> &letters)
{
    return letters.size() > manyLetters &&
        held(camel_folder_summary_peek_loaded(camel_folder_get_folder_summary(folder.get()), letters.back().number.constData()));
}

NewestFirst MailboxOrder::known(const Folder &folder) const
{
    const std::lock_guard lock(mutex_);
    const auto known = sorted_.find(folder.get());
    return known == sorted_.end() || *known->isOld || isLoaded(folder, *known->letters) ? nullptr : known->letters;
}

void MailboxOrder::forgetAll()
{
    const std::lock_guard lock(mutex_);
    sorted_.clear();
}

void MailboxOrder::forget(const Folder &folder)
{
    const std::lock_guard lock(mutex_);
    sorted_.remove(folder.get());
}

static gint64 dateOf(gint64 arrived, gint64 sent)
{
    return arrived > 0 ? arrived : std::max<gint64>(0, sent);
}

static NewestFirst sorted(std::vector<Dated> letters)
{
    std::ranges::sort(letters, std::ranges::greater(), [](const Dated &letter) {
        return std::tuple<gint64, qsizetype, const QByteArray &>(letter.date, letter.number.size(), letter.number);
    });
    return std::make_shared<const std::vector<Dated>>(std::move(letters));
}

static std::vector<Dated> dated(const Folder &folder, const GPtrArray *numbers)
{
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    if (numbers->len > manyLetters) // one by one they would be read from the disk
        camel_folder_summary_prepare_fetch_all(summary, nullptr);
    std::vector<Dated> letters;
    letters.reserve(numbers->len);
    for (guint at = 0; at < numbers->len; ++at) {
        const auto *number = static_cast<const char *>(numbers->pdata[at]);
        if (camel_folder_summary_get_info_flags(summary, number) & CAMEL_MESSAGE_DELETED)
            continue;
        if (const auto info = held(camel_folder_summary_get(summary, number)))
            letters.push_back(
                {dateOf(camel_message_info_get_date_received(info.get()), camel_message_info_get_date_sent(info.get())), number});
    }
    return letters;
}

// The same of all its letters, from the library's index on the disk: none stays in memory.
static std::vector<Dated> indexed(const Folder &folder)
{
    std::vector<Dated> letters;
    const CamelDBSelectCB take = [](gpointer letters, gint count, gchar **values, gchar **names) {
        const auto value = [&](const char *name) {
            const auto *found = std::find_if(names, names + count, [&](const char *each) { return std::strcmp(each, name) == 0; });
            return found == names + count ? nullptr : values[found - names];
        };
        const auto number = [&](const char *name) { return QByteArrayView(value(name)).toLongLong(); };
        static_cast<std::vector<Dated> *>(letters)->push_back({dateOf(number("dreceived"), number("dsent")), value("uid")});
        return 0;
    };
    CamelStore *store = camel_folder_get_parent_store(folder.get());
    camel_db_read_message_info_records(camel_store_get_db(store), camel_folder_get_full_name(folder.get()), &letters, take, nullptr);
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    std::erase_if(letters, [&](const Dated &letter) { // or gone, which gives all flags
        return camel_folder_summary_get_info_flags(summary, letter.number.constData()) & CAMEL_MESSAGE_DELETED;
    });
    return letters;
}

// Marks it as old when a letter comes or goes, from whichever thread it is noticed.
void MailboxOrder::watch(const Sorted &mailbox)
{
    using Mark = std::shared_ptr<std::atomic<bool>>;
    const auto mark = +[](GObject *, GParamSpec *, gpointer isOld) { **static_cast<Mark *>(isOld) = true; };
    const GClosureNotify forget = [](gpointer isOld, GClosure *) { delete static_cast<Mark *>(isOld); };
    for (const char *signal : {"notify::saved-count", "notify::deleted-count"})
        g_signal_connect_data(camel_folder_get_folder_summary(mailbox.folder.get()), signal, G_CALLBACK(mark), new Mark(mailbox.isOld),
            forget, GConnectFlags(0));
}

NewestFirst MailboxOrder::of(const Folder &folder, const GPtrArray *numbers)
{
    return sorted(dated(folder, numbers));
}

NewestFirst MailboxOrder::read(const Folder &folder)
{
    static constexpr int most = 20; // mailboxes that stay open
    Sorted now{.folder = folder};
    watch(now);
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    std::vector<Dated> letters = indexed(folder);
    if (letters.size() + camel_folder_summary_get_deleted_count(summary) != camel_folder_summary_count(summary)) {
        const std::shared_ptr<GPtrArray> numbers(camel_folder_summary_get_array(summary), camel_folder_summary_free_array);
        letters = dated(folder, numbers.get());
    }
    now.letters = sorted(std::move(letters));
    const std::lock_guard lock(mutex_);
    if (sorted_.size() >= most)
        sorted_.clear();
    sorted_.insert(folder.get(), now);
    return now.letters;
}
