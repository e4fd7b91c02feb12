/*
 * Buys clips from xAI in such a way that an order outlives the call that placed it. As soon as xAI
 * has given an ID, the order goes into the workspace's clips.json, and only then is the clip
 * fetched. get() picks up an open order or places a new one, and both ways share the same
 * fetching, saving and counting. Book guards the orders with one mutex and keeps in memory what
 * couldn't be written. When the program starts, settle() finishes counts that were begun and
 * fetches what wasn't saved.
 */
#include "MediaTools/ClipOrders.h"

#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/KeepTrying.h"
#include "Platform/Trouble.h"
#include "Records/Spending.h"
#include "Records/UsageRecord.h"
#include "Records/Workspace.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/SessionStore.h"

#include <QDateTime>
#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

// `cost` is the expected price until fetch() learns the real one. isSaved and isCounted are kept
// apart, because the program can be killed between the two.
struct Order {
    QString call;
    QString id; // xAI's
    QString model;
    QString file; // where it will lie, or does
    double cost = 0;
    bool isPriceKnown = false;
    int seconds = 0;
    QDateTime at;
    QString session, agent, project; // that pay for it
    bool isSaved = false;
    std::optional<double> spentBefore; // on the model, just before this clip is counted
    bool isCounted = false;

    // Exactly 86400 seconds isn't old yet; 86401 is.
    bool isOld() const { return at.secsTo(QDateTime::currentDateTimeUtc()) > 24 * 60 * 60; }
};
using Orders = QList<Order>;

}

static Json entryOf(const Order &order)
{
    Json entry{{"call", order.call}, {"id", order.id}, {"model", order.model}, {"file", order.file}, {"cost", order.cost},
        {"priceKnown", order.isPriceKnown}, {"seconds", order.seconds}, {"ordered", order.at.toString(Qt::ISODate)},
        {"session", order.session}, {"agent", order.agent}, {"project", order.project}, {"saved", order.isSaved},
        {"counted", order.isCounted}};
    // Left out when there is none, and not written as 0: a 0 says that a count was begun when
    // nothing had been spent on the model.
    if (order.spentBefore)
        entry["spentBefore"] = *order.spentBefore;
    return entry;
}

// Fields that can't be had become empty, 0 or false. read() then drops an entry that lacks its ID
// or its time.
static Order orderOf(const Json &entry)
{
    const auto text = [&](const char *name) { return JsonObject::text(entry, name).value_or(""); };
    const auto holds = [&](const char *name) { return JsonObject::boolean(entry, name).value_or(false); };
    return {.call = text("call"),
        .id = text("id"),
        .model = text("model"),
        .file = text("file"),
        .cost = JsonObject::number(entry, "cost").value_or(0),
        .isPriceKnown = holds("priceKnown"),
        .seconds = int(JsonObject::integer(entry, "seconds").value_or(0)),
        .at = QDateTime::fromString(text("ordered"), Qt::ISODate),
        .session = text("session"),
        .agent = text("agent"),
        .project = text("project"),
        .isSaved = holds("saved"),
        .spentBefore = JsonObject::number(entry, "spentBefore"),
        .isCounted = holds("counted")};
}

static Orders read(const QString &file)
{
    const std::optional<QByteArray> text = Files::read(file);
    // Without any text the book is simply empty; only text that isn't JSON is put aside.
    const std::optional<Json> json = text ? JsonText::read(*text) : std::optional(Json::object());
    if (!json) {
        const QFileInfo info(file); // it is kept, and a new one begun
        QFile::rename(file, info.path() + '/' + Files::freeName(info.path(), "clips unreadable.json"));
    }
    Orders orders;
    const Json book = json.value_or(Json());
    // Without an ID a clip can't be fetched, and without a valid time isOld() would never hold, as
    // secsTo() then gives 0.
    for (const Json &entry : JsonObject::list(book, "clips"))
        if (const Order order = orderOf(entry); !order.id.isEmpty() && order.at.isValid())
            orders.append(order);
    return orders;
}

namespace {

// The orders of all workspaces. What can't be written to a file is held here until it can be.
class Book {
public:
    static Book &shared()
    {
        static auto &book = *new Book; // never destroyed: clips may come while the program ends
        return book;
    }

    static QString file() { return Workspaces::current().folder + "/clips.json"; }

    Orders orders()
    {
        const std::lock_guard lock(mutex_);
        return now(file());
    }

    // orders() returns a copy and lets go of the mutex before isAnswered() takes it again;
    // std::mutex can't be locked twice by one thread.
    std::optional<Order> order(const QString &call)
    {
        for (const Order &order : orders())
            if (order.call == call && !isAnswered(order))
                return order;
        return {};
    }

    // The file keeps it for a moment: the program may be killed before the chat has the answer, and the call be made again.
    void answered(const Order &order)
    {
        {
            // Marked in memory first, so order() passes over it at once, even while the file still
            // has it. It goes by ID, so a new order for the same call isn't hidden.
            const std::lock_guard lock(mutex_);
            answered_.insert(order.id);
        }
        // The workspace is captured and entered again, because a later try may run while another
        // one is current. Empty trouble means done and ends the trying.
        keepTrying([this, id = order.id, workspace = Workspaces::current()] {
            const auto remove = [&] {
                change([&](Orders &orders) { orders.removeIf([&](const Order &order) { return order.id == id; }); });
            };
            return troubleWith([&] { Workspaces::within(workspace, remove); }).isEmpty();
        });
    }

    // Reads, changes and writes under one lock, so no other change gets lost in between. `change`
    // runs with the mutex held and must not call the book itself.
    void change(const std::function<void(Orders &)> &change)
    {
        const std::lock_guard lock(mutex_);
        const QString file = Book::file();
        Orders orders = now(file);
        change(orders);
        // An entry left in unwritten_ means that an earlier write failed and its retry is still
        // going. That retry will write the newest list, so no second one is started.
        const bool isTried = unwritten_.contains(file);
        unwritten_[file] = orders;
        if (!write(file) && !isTried)
            keepTrying([this, file] {
                const std::lock_guard lock(mutex_);
                // Another change may have written the file meanwhile, and then nothing is left to
                // do.
                return !unwritten_.contains(file) || write(file);
            });
    }

    void change(const QString &call, const std::function<void(Order &)> &change)
    {
        // `this->` is needed because the parameter hides the methods of that name.
        this->change([&](Orders &orders) {
            for (Order &order : orders)
                if (order.call == call)
                    change(order);
        });
    }

    void remove(const QString &call)
    {
        change([&](Orders &orders) { orders.removeIf([&](const Order &order) { return order.call == call; }); });
    }

private:
    // What is unwritten is newer than the file, so it comes first. Needs the mutex held.
    Orders now(const QString &file) const { return unwritten_.contains(file) ? unwritten_[file] : read(file); }

    // Needs the mutex held and an entry for the file in unwritten_. True means that nothing is
    // left to write, also when the workspace is gone; false keeps the list in memory for another
    // try.
    bool write(const QString &file)
    {
        if (unwritten_[file].isEmpty() && !QFileInfo::exists(file)) { // as when its workspace was deleted
            unwritten_.remove(file);
            return true;
        }
        Json clips = Json::array();
        for (const Order &order : unwritten_[file])
            clips.push_back(entryOf(order));
        try {
            Files::makeFolder(QFileInfo(file).path());
            Files::write(file, JsonText::pretty({{"clips", clips}}));
        } catch (const Failure &) {
            // With its folder still there the failure may pass, as on a full disk. Without the
            // folder the list is dropped, or it would be retried forever.
            if (QFileInfo(QFileInfo(file).path()).isDir())
                return false;
            // Its workspace was deleted.
        }
        unwritten_.remove(file);
        return true;
    }

    bool isAnswered(const Order &order)
    {
        const std::lock_guard lock(mutex_);
        return answered_.contains(order.id);
    }

    std::mutex mutex_;
    QMap<QString, Orders> unwritten_; // by their files
    QSet<QString> answered_; // by their IDs
};

}

// Counts a clip once, even when the program is killed meanwhile: from what was spent before, the next run sees whether it was done. On a
// full disk it isn't, and has to be tried again.
static void count(const QString &call)
{
    // Reading the total and adding to it must not mix with another clip's count, whose cost would
    // look like this one's.
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    Book &book = Book::shared();
    const QString spending = Workspaces::current().folder + "/spending.json";
    const std::optional<Order> order = book.order(call);
    if (!order || order->isCounted)
        return;
    const auto spent = [&] { return Spending::spent(order->model, spending); };
    // With 2.00 spent before and a cost of 0.40, `after` is 2.20. If the program was killed after
    // adding, the total is 2.40 and nothing is added again; if before, it is 2.00 and the clip is
    // added. Half the cost leaves room for rounding. A clip that costs 0 counts as done without an
    // entry.
    const double before = order->spentBefore.value_or(spent()), after = before + order->cost / 2;
    // Has to be noted before the spending is added, or a kill in between would leave no sign that
    // the count was begun.
    book.change(call, [&](Order &order) { order.spentBefore = before; });
    const UsageEntry clip{.at = QDateTime::currentDateTimeUtc(),
        .kind = "video",
        .model = order->model,
        .session = order->session,
        .agent = order->agent,
        .project = order->project,
        .cost = order->cost};
    const bool isCounted = spent() >= after || Spending::add(clip, spending);
    book.change(call, [&](Order &order) {
        order.isCounted = isCounted;
        if (!isCounted)
            order.spentBefore.reset(); // other clips may be counted first
    });
}

// Fetches it as often as it takes. Those who wait hear the first time what the trouble is.
static PaidWork::Made fetch(const Order &order, const std::function<QString()> &key, PaidWork &work)
{
    Book &book = Book::shared();
    // The pause comes after a failed try, so the first one starts at once. Each round sets it back
    // to a minute unless the key was the trouble.
    for (std::chrono::minutes pause;; sleepFor(pause)) {
        pause = 1min;
        try {
            const VideoResult clip = XAIVideos::fetch(
                order.id, order.seconds, key(), [&](const QString &line) { work.tell(line); }, ClipOrders::patience);
            // count() takes the cost from the book, not from this copy of the order, so the real
            // price has to be put there.
            book.change(order.call, [&](Order &order) {
                order.cost = clip.cost.value_or(order.cost);
                order.isPriceKnown = clip.cost.has_value();
            });
            return {clip.data};
        } catch (const XAIVideos::NotFetched &) {
            work.letGo(std::current_exception());
        } catch (const VideoFailure &) {
            // This failure is final. With the entry gone, the same call can place a new order.
            book.remove(order.call);
            throw;
        } catch (const Failure &) { // the key can't be had; the keyring may ask the user about it each time
            work.letGo(std::current_exception());
            pause = 30min;
        }
        // Looked at only after a failed try, so an order older than a day still gets one.
        if (order.isOld()) {
            book.remove(order.call);
            throw VideoFailure("The clip couldn't be fetched from xAI for a day.");
        }
    }
}

// What new and resumed orders have in common. Both `count` and `place` may lead to count(); the
// second time it finds isCounted set and does nothing.
static PaidWork::Order workOn(const QString &call, const QString &model, double cost, const QString &file)
{
    return {.file = file,
        .model = model,
        .cost = cost,
        .name = call,
        .count = [call] { count(call); },
        .place =
            [call](const QString &file, bool isThere) {
                // The path is noted anew, as the clip may lie elsewhere than was planned when it
                // was ordered.
                Book::shared().change(call, [&](Order &order) {
                    order.file = file;
                    order.isSaved = isThere;
                });
                if (isThere)
                    count(call);
            }};
}

static PaidWork::Order workOn(const Order &order, const std::function<QString(const Model &)> &apiKey)
{
    PaidWork::Order work = workOn(order.call, order.model, order.cost, order.file);
    // The order has its ID already, so `make` only fetches and buys nothing.
    work.isTaken = true;
    work.make = [=](PaidWork &work) {
        // The key is asked for at each try and not once, so one that becomes available later is
        // used.
        return fetch(
            order, [=] { return apiKey({.provider = "xai", .id = order.model, .name = order.model}); }, work);
    };
    return work;
}

bool ClipOrders::isOpen(const QString &call)
{
    return Book::shared().order(call).has_value();
}

PaidWork::Result ClipOrders::get(const VideoPlan &plan, const ToolContext &context)
{
    static StoppableGate oneAtATime;
    const QString call = plan.call();
    const std::optional<Order> open = Book::shared().order(call);
    // What is asked for differs between a new order and an open one, so the book is looked up
    // first. This comes before a file is returned or anything is bought.
    context.holdTo(plan.permission(open.has_value()));
    if (open) {
        // If the saved file has been deleted since, the clip is fetched again under the same
        // order.
        if (open->isSaved && QFileInfo::exists(open->file))
            return open->file;
        return PaidWork::run(workOn(*open, context.apiKey), context);
    }
    const VideoRequest request = plan.readyToSend();
    const VideoModel &model = request.model;
    const auto key = [apiKey = context.apiKey, model] { return apiKey({.provider = model.provider, .id = model.id, .name = model.name}); };
    PaidWork::Order work = workOn(call, model.id, request.cost(), plan.file.path);
    work.replaces = plan.file.replaced;
    // `first` is fetched while this closure is built, so a key that can't be had stops the call
    // before anything is ordered. Everything is captured by value, since the work doesn't rely on
    // this function's locals.
    work.make = [=, first = key(), file = plan.file.path, paid = context.paidCall("video", model.id, request.cost())](PaidWork &work) {
        // The members are set in the order written, so the time is taken after xAI has answered
        // with the ID, and the day for fetching starts there.
        const Order order{.call = call,
            .id = XAIVideos::order(request, first, work.retries()),
            .model = paid.model,
            .file = file,
            .cost = paid.cost,
            .seconds = request.seconds,
            .at = QDateTime::currentDateTimeUtc(),
            .session = paid.session,
            .agent = paid.agent,
            .project = paid.project};
        // Noted before fetching: from here on a killed program leaves an ID to go on with.
        Book::shared().change([&](Orders &orders) {
            orders.removeIf([&](const Order &earlier) { return earlier.call == call; }); // it has its answer
            orders.append(order);
        });
        work.setTaken();
        return fetch(order, key, work);
    };
    // Only new orders go through the gate.
    return PaidWork::run(work, context, &oneAtATime);
}

// To be asked before answered(), after which the order isn't found and only the expected cost is
// left. By now the order is open in either case, so wasOrdered compares what was judged with the
// request for an open one.
ClipOrders::Got ClipOrders::got(const VideoPlan &plan, const ToolContext &context)
{
    const std::optional<Order> order = Book::shared().order(plan.call());
    return {.cost = order ? order->cost : plan.request.cost(),
        .isPriceKnown = order && order->isPriceKnown,
        .wasOrdered = context.judged == plan.permission(true)};
}

void ClipOrders::answered(const QString &call)
{
    if (const std::optional<Order> order = Book::shared().order(call))
        Book::shared().answered(*order);
}

// Its call was cut short with the program, and noted nowhere. So the user finds the clip among what was made all the same.
static PaidWork::Order lateWorkOn(const Order &order, const std::function<QString(const Model &)> &apiKey)
{
    PaidWork::Order work = workOn(order, apiKey);
    // The earlier `place` is copied into the capture before it is replaced, and it runs first, so
    // the book is up to date when the log gets its entry.
    work.place = [place = work.place](const QString &file, bool isThere) {
        place(file, isThere);
        if (isThere)
            SessionStore().log().add("tool", {},
                {{"tool", "Video"}, {"input", QFileInfo(file).fileName()}, {"summary", PathPattern::abbreviated(file)},
                    {"succeeded", true}});
    };
    return work;
}

// One workspace.
static void goOn(const std::function<QString(const Model &)> &apiKey)
{
    if (!QFileInfo::exists(Book::file()))
        return;
    // Old orders go first, so they are neither counted nor fetched below.
    Book::shared().change([](Orders &orders) { orders.removeIf([](const Order &order) { return order.isOld(); }); });
    // A copy, because the book changes while the loops run.
    const Orders orders = Book::shared().orders();
    // Counts that were begun are finished before any fetching starts. A newly counted clip would
    // raise the total and make a half-counted one look done.
    for (const Order &order : orders)
        if (order.spentBefore)
            count(order.call);
    // Saved clips aren't fetched again; they stay in the book for the same call to pick up.
    for (const Order &order : orders)
        if (!order.isSaved)
            PaidWork::begin(lateWorkOn(order, apiKey));
}

void ClipOrders::settle(const std::function<QString(const Model &)> &apiKey)
{
    for (const Workspace &workspace : Workspaces::discover(DataFolder::path()))
        troubleWith([&] { Workspaces::within(workspace, [&] { goOn(apiKey); }); }); // the others go on all the same
}
