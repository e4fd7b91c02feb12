#include "Sessions/UnansweredPrompt.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/ThisProgram.h"

#include <QCryptographicHash>
#include <QDir>
#include <QUuid>
#include <atomic>

// Tells what this program writes from what another one has left.
static const QString &thisProgram()
{
    static const QString id = QUuid::createUuid().toString(QUuid::Id128);
    return id;
}

static QString nameOf(const QString &chat)
{
    return "unanswered." + QCryptographicHash::hash(chat.toUtf8(), QCryptographicHash::Sha256).toHex().left(16) + '.';
}

UnansweredPrompt::UnansweredPrompt(const QString &chat, const QString &text)
{
    static std::atomic<int> number = 0;
    if (chat.isEmpty())
        return;
    try {
        file_ = ThisProgram::privateFolder() + '/' + nameOf(chat) + thisProgram() + '.' + QString::number(++number);
        Files::write(file_, text.toUtf8());
    } catch (const Failure &) {
        // The turn goes on all the same.
    }
}

UnansweredPrompt::~UnansweredPrompt()
{
    if (!file_.isEmpty())
        QFile::remove(file_);
}

QString UnansweredPrompt::take(const QString &chat)
{
    if (chat.isEmpty())
        return {};
    QStringList texts;
    try {
        const QDir folder(ThisProgram::privateFolder());
        for (const QString &name : folder.entryList({nameOf(chat) + '*'}, QDir::Files)) {
            if (name.contains(thisProgram()))
                continue;
            texts.append(Files::textIfReadable(folder.filePath(name)).value_or(""));
            QFile::remove(folder.filePath(name));
        }
    } catch (const Failure &) {
        // Then nothing can have been left there.
    }
    texts.removeAll("");
    return texts.join("\n\n");
}
