#include "Web/EnginePage.h"
#include "Web/PageMessages.h"

#include <QApplication>
#include <QSocketNotifier>
#include <fcntl.h>
#include <map>
#include <unistd.h>

// Draws pages for the program that started it, which writes what is wanted to the standard input and reads the answers. It ends with it.

extern "C" EnginePage *makeEnginePage(const OffscreenPage::Settings &settings);

namespace {

class Pages : public QObject {
public:
    Pages(int input, int output) : input_(input), output_(output), notifier_(input, QSocketNotifier::Read)
    {
        connect(&notifier_, &QSocketNotifier::activated, this, [this] {
            read();
            takeAll();
        });
    }

private:
    // Waits for more when there is nothing yet.
    void read()
    {
        char bytes[65536];
        const ssize_t count = ::read(input_, bytes, sizeof bytes);
        if (count <= 0)
            ::_exit(0); // nobody wants anything more
        reader_.add({bytes, count});
    }

    void write(const QVariantList &message)
    {
        const QByteArray bytes = PageMessages::written(message);
        for (qsizetype written = 0; written < bytes.size();) {
            const ssize_t count = ::write(output_, bytes.constData() + written, bytes.size() - written);
            if (count <= 0)
                ::_exit(0);
            written += count;
        }
    }

    void takeAll()
    {
        while (true) {
            const std::optional<QVariantList> next = later_.isEmpty() ? reader_.next() : std::optional(later_.takeFirst());
            if (!next)
                return;
            take(next->value(0).toInt(), next->value(1).toInt(), next->value(2).toString(), next->mid(3));
        }
    }

    // The engine goes on only with the answer, so what else comes meanwhile has to wait.
    bool may(const QVariantList &question)
    {
        write(question);
        while (true) {
            const std::optional<QVariantList> next = reader_.next();
            if (!next) {
                read();
            } else if (next->value(2).toString() == "may") {
                QMetaObject::invokeMethod(this, &Pages::takeAll, Qt::QueuedConnection);
                return next->value(3).toBool();
            } else {
                later_.append(*next);
            }
        }
    }

    void open(int page, const QVariantList &values)
    {
        pages_[page].reset(makeEnginePage({.size = values.value(0).toSize(),
            .mayLoad =
                [this, page](const QUrl &url) {
                    return may({page, "mayLoad", url});
                },
            .mayOpen =
                [this, page](const QUrl &url, bool isFrame) {
                    return may({page, "mayOpen", url, isFrame});
                },
            .runsScripts = values.value(1).toBool(),
            .scriptAtStart = values.value(2).toString(),
            .scriptAtEnd = values.value(3).toString(),
            .store = values.value(4).toString()}));
    }

    void take(int number, int question, const QString &what, const QVariantList &values)
    {
        if (what == "open")
            return open(number, values);
        if (what == "close") {
            pages_.erase(number);
            return;
        }
        const auto found = pages_.find(number);
        if (found == pages_.end())
            return;
        EnginePage &page = *found->second;
        const auto answer = [this, question](const auto &...values) { write({question, "answer", QVariant::fromValue(values)...}); };
        if (what == "load")
            page.load(values.value(0).toUrl(), answer);
        else if (what == "status")
            page.status(answer);
        else if (what == "evaluate")
            page.evaluate(values.value(0).toString(), EnginePage::World(values.value(1).toInt()), answer);
        else if (what == "end")
            page.end(answer);
        else if (what == "resize")
            page.resize(values.value(0).toSize());
        else if (what == "openTools")
            page.openTools();
        else if (what == "pdf")
            page.pdf(values.value(0).toSizeF(), answer);
        else if (what == "picture")
            page.picture([answer](const QImage &picture) {
                const QImage plain = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
                answer(plain.size(), QByteArray(reinterpret_cast<const char *>(plain.constBits()), plain.sizeInBytes()));
            });
    }

    const int input_, output_;
    QSocketNotifier notifier_;
    PageMessages::Reader reader_;
    QList<QVariantList> later_;
    std::map<int, std::unique_ptr<EnginePage>> pages_;
};

// The engine's own processes don't get it, nor does what they write get into it.
int taken(int stream)
{
    const int own = ::fcntl(stream, F_DUPFD_CLOEXEC, 3), nowhere = ::open("/dev/null", O_RDWR | O_CLOEXEC);
    ::dup2(nowhere, stream);
    ::close(nowhere);
    return own;
}

}

int main(int count, char **words)
{
    const int input = taken(STDIN_FILENO), output = taken(STDOUT_FILENO);
    // A page can write into a name what it has read, and the look-up alone would carry it out, past every fence.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS",
        qgetenv("QTWEBENGINE_CHROMIUM_FLAGS") + " \"--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE localhost , EXCLUDE 127.0.0.1\"");
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qunsetenv("DISPLAY");
    qunsetenv("WAYLAND_DISPLAY");
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QApplication application(count, words);
    QApplication::setQuitOnLastWindowClosed(false);
    const Pages pages(input, output);
    return QApplication::exec();
}
