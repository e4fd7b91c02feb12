#include "Sessions/LiveSession.h"

#include "Platform/MainThread.h"
#include "Platform/Text.h"
#include "Sessions/UnansweredPrompt.h"

LiveSession::Opened::Opened(const std::shared_ptr<Session> &session) :
    session(session), revision(session->revision()), title(session->title()), items(LiveItems::of(session->transcript())),
    unsent(UnansweredPrompt::take(session->file()))
{
    if (const QString notice = session->notice(); !notice.isEmpty())
        items.prepend({.kind = LiveItem::Notice{}, .text = notice});
}

std::shared_ptr<LiveSession> LiveSession::show(const Opened &opened, const LiveItems &before)
{
    return std::shared_ptr<LiveSession>(new LiveSession(opened, before));
}

LiveSession::LiveSession(const Opened &opened, const LiveItems &before) : session_(opened.session), revision_(opened.revision)
{
    title_ = opened.title;
    unsent_ = opened.unsent;
    items_.carryOn(before);
    items_.replaceFirst(before.rows().size(), opened.items);
}

void LiveSession::send(const QString &text, const QList<Attachment> &attachments, const std::optional<QString> &skill)
{
    QStringList paths;
    for (const Attachment &attachment : attachments)
        paths.append(attachment.path);
    begin({.kind = LiveItem::Prompt{paths}, .text = skill ? '/' + *skill + ' ' + text : text}, text,
        [=, session = session_](const OnEvent &onEvent) { return session->send(text, attachments, skill, onEvent); });
}

void LiveSession::breakOut(const QString &purpose, const std::function<void(const QString &)> &then)
{
    const QString command = "/breakout " + purpose;
    begin(
        {.kind = LiveItem::Prompt{}, .text = command}, command,
        [=, session = session_](const OnEvent &onEvent) { return session->brief(purpose, onEvent); }, then);
}

void LiveSession::begin(LiveItem shown, const QString &prompt, const std::function<TurnResult(const OnEvent &)> &turn,
    const std::function<void(const QString &)> &then)
{
    if (isRunning())
        return;
    set_isRunning(true);
    set_failure({});
    set_unsent({});
    since_ = items_.rows().size();
    shown.at = QDateTime::currentDateTimeUtc();
    items_.add(shown);
    const auto kept = [=, chat = session_->file()](const OnEvent &onEvent) {
        const UnansweredPrompt unanswered(chat, prompt);
        return turn(onEvent);
    };
    run(kept, [=, this](std::future<TurnResult> result) {
        const bool isAnswered = finish(std::move(result), prompt);
        rest();
        if (isAnswered && then)
            then(lastTurn_->reply.text);
    });
}

void LiveSession::compact()
{
    if (isRunning())
        return;
    set_isRunning(true);
    run([session = session_](const OnEvent &onEvent) { session->compact(onEvent); },
        [this](std::future<void> result) {
            try {
                result.get();
            } catch (const std::exception &error) {
                set_failure(error.what());
            }
            rest();
        });
}

template <class Work, class Done>
void LiveSession::run(Work work, Done done)
{
    // Whoever reports here may do so long after the turn, when nobody wants to know.
    const OnEvent onEvent = [live = weak_from_this()](const AgentEvent &event) {
        MainThread::later([=] {
            const std::shared_ptr<LiveSession> self = live.lock();
            if (!self || !self->isRunning())
                return;
            if (const std::optional<QString> status = self->items_.show(event, {}, {}, true))
                self->set_status(*status);
        });
    };
    turn_ = Errand([=] { return work(onEvent); }, [=, self = shared_from_this()](auto result) { done(std::move(result)); });
}

// Whether the model answered.
bool LiveSession::finish(std::future<TurnResult> result, const QString &prompt)
{
    set_title(session_->title());
    items_.stopTools(since_);
    const auto fail = [&](const QString &why) {
        set_failure(why);
        set_unsent(prompt);
        return false;
    };
    try {
        lastTurn_ = result.get();
    } catch (const Cancelled &) {
        set_unsent(prompt);
        items_.add({.kind = LiveItem::Notice{},
            .text = "Stopped. The turn was undone, so the conversation is as it was before this prompt.",
            .at = QDateTime::currentDateTimeUtc()});
        return false;
    } catch (const std::exception &error) {
        return fail(error.what());
    }
    const HTTPReply &http = lastTurn_->reply.http;
    return http.isSuccess() || fail("The request failed (HTTP " + QString::number(http.status) + "). " + Text::first(http.text(), 300));
}

void LiveSession::rest()
{
    set_isRunning(false);
    set_status({});
    if (session_->revision() != revision_)
        refresh();
}

void LiveSession::stop()
{
    turn_.cancel();
}

void LiveSession::rename(const QString &name, const std::function<void(const QString &)> &done)
{
    errands_.start([=, session = session_] { session->rename(name); },
        [=, this](std::future<void> result) {
            QString trouble;
            try {
                result.get();
                set_title(session_->title());
            } catch (const std::exception &error) {
                trouble = error.what();
            }
            done(trouble);
        });
}

void LiveSession::refresh()
{
    if (isRunning())
        return;
    errands_.start(
        [session = session_, known = revision_] {
            session->refresh();
            return session->revision() == known ? std::nullopt : std::optional(Opened(session));
        },
        [this](std::future<std::optional<Opened>> result) {
            const std::optional<Opened> opened = result.get();
            if (!opened || isRunning())
                return;
            revision_ = opened->revision;
            set_title(opened->title);
            items_.replaceFirst(items_.rows().size(), opened->items);
        });
}
