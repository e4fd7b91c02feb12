#include "Web/PageProcess.h"

#include "Platform/Failure.h"
#include "Platform/Programs/ChildProgram.h"
#include "Web/PageMessages.h"

#include <QCoreApplication>
#include <thread>

namespace {

// All but `follow` happens on the main thread.
class Process : public std::enable_shared_from_this<Process> {
public:
    using Done = std::function<void(const QVariantList &)>;

    Process() : program_({.program = QCoreApplication::applicationDirPath() + "/pageProgram"}, ChildProgram::Input::Kept) { }

    // To its end, on a thread of its own.
    void follow();
    bool hasEnded() const { return hasEnded_; }

    int open(const OffscreenPage::Settings &settings);
    void close(int page);
    // `done` gets an empty list when the process ends before it has answered.
    void ask(int page, const QString &what, const QVariantList &values, const Done &done);
    void tell(int page, const QString &what, const QVariantList &values = {}) { ask(page, what, values, {}); }

private:
    void hear(const QVariantList &message);
    void giveUp();

    ChildProgram program_;
    std::atomic<bool> hasEnded_ = false;
    QHash<int, OffscreenPage::Settings> settings_; // also of closed pages whose store, and so whose fence, others share
    QHash<int, Done> waiting_;
    int pages_ = 0, questions_ = 0;
};

void Process::follow()
{
    PageMessages::Reader reader;
    const auto take = [&](ChildProgram::Stream stream, QByteArrayView bytes) {
        if (stream != ChildProgram::Stream::Output)
            return;
        reader.add(bytes);
        while (const std::optional<QVariantList> message = reader.next())
            MainThread::later([self = shared_from_this(), message = *message] { self->hear(message); });
    };
    program_.follow(take, {}, {});
    hasEnded_ = true;
    MainThread::later([self = shared_from_this()] { self->giveUp(); });
}

int Process::open(const OffscreenPage::Settings &settings)
{
    settings_[++pages_] = settings;
    tell(pages_, "open", {settings.size, settings.runsScripts, settings.scriptAtStart, settings.scriptAtEnd, settings.store});
    return pages_;
}

void Process::close(int page)
{
    tell(page, "close");
    if (settings_.value(page).store.isEmpty())
        settings_.remove(page);
}

void Process::ask(int page, const QString &what, const QVariantList &values, const Done &done)
{
    if (done && hasEnded_)
        return done({});
    const int question = done ? ++questions_ : 0;
    if (done)
        waiting_[question] = done;
    try {
        program_.write(PageMessages::written(QVariantList{page, question, what} + values));
    } catch (const Failure &) {
        // It ends, and whoever waits is told so.
    }
}

void Process::hear(const QVariantList &message)
{
    const int number = message.value(0).toInt();
    const QString what = message.value(1).toString();
    if (what == "answer") {
        if (const Done done = waiting_.take(number))
            done(message.mid(2));
        return;
    }
    const OffscreenPage::Settings settings = settings_.value(number);
    const QUrl url = message.value(2).toUrl();
    const bool may = what == "mayLoad" ? settings.mayLoad && settings.mayLoad(url)
                                       : settings.mayOpen && settings.mayOpen(url, message.value(3).toBool());
    tell(number, "may", {may});
}

void Process::giveUp()
{
    for (const Done &done : std::exchange(waiting_, {}))
        done({});
}

// A page in the other process.
class DistantPage : public EnginePage {
public:
    DistantPage(const std::shared_ptr<Process> &process, const OffscreenPage::Settings &settings) :
        process_(process), page_(process->open(settings))
    {
    }
    ~DistantPage() override { process_->close(page_); }

    void load(const QUrl &url, const std::function<void(QString)> &done) override
    {
        ask("load", {url}, [done](const QVariantList &answer) { done(answer.value(0, "the page's process ended").toString()); });
    }
    void status(const std::function<void(int)> &done) override
    {
        ask("status", {}, [done](const QVariantList &answer) { done(answer.value(0).toInt()); });
    }
    void evaluate(const QString &script, World world, const std::function<void(QVariant)> &done) override
    {
        ask("evaluate", {script, int(world)}, [done](const QVariantList &answer) { done(answer.value(0)); });
    }
    void end(const std::function<void(bool)> &done) override
    {
        ask("end", {}, [done](const QVariantList &) { done(true); });
    }
    void resize(QSize size) override { process_->tell(page_, "resize", {size}); }
    void openTools() override { process_->tell(page_, "openTools"); }
    void picture(const std::function<void(QImage)> &done) override
    {
        ask("picture", {}, [done](const QVariantList &answer) {
            const QSize size = answer.value(0).toSize();
            const QByteArray pixels = answer.value(1).toByteArray();
            QImage picture(size, QImage::Format_ARGB32_Premultiplied);
            if (!picture.isNull() && picture.sizeInBytes() == pixels.size())
                std::memcpy(picture.bits(), pixels.constData(), pixels.size());
            done(picture);
        });
    }
    void pdf(QSizeF points, const std::function<void(QByteArray)> &done) override
    {
        ask("pdf", {points}, [done](const QVariantList &answer) { done(answer.value(0).toByteArray()); });
    }

private:
    void ask(const QString &what, const QVariantList &values, const Process::Done &done) { process_->ask(page_, what, values, done); }

    const std::shared_ptr<Process> process_;
    const int page_;
};

}

std::function<MakeEnginePage> PageProcess::started()
{
    static std::mutex mutex;
    static auto &current = *new std::shared_ptr<Process>; // never destroyed: it is killed with the program
    const std::lock_guard lock(mutex);
    if (!current || current->hasEnded()) {
        current = std::make_shared<Process>();
        std::thread([process = current] { process->follow(); }).detach();
    }
    return [process = current](const OffscreenPage::Settings &settings) -> EnginePage * { return new DistantPage(process, settings); };
}
