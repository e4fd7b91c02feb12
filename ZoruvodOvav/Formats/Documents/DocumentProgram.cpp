#include "Formats/Documents/DocumentText.h"
#include "Formats/Documents/ReaderLimits.h"
#include "Platform/Failure.h"

#include <QCoreApplication>
#include <cstdio>

// Writes the words of a document for `DocumentText::text`, or why there are none.
int main(int count, char **words)
{
    limitReader();
    const QCoreApplication application(count, words); // for the place of the other programs
    const auto write = [](const QString &text) {
        const QByteArray bytes = text.toUtf8();
        return std::fwrite(bytes.constData(), 1, bytes.size(), stdout) == size_t(bytes.size()) && std::fflush(stdout) == 0;
    };
    try {
        return write(DocumentText::read(QString::fromUtf8(words[1]))) ? 0 : 2;
    } catch (const Failure &failure) {
        write(failure.message());
        return 1;
    }
}
