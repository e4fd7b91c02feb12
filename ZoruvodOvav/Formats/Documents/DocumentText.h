#pragma once

#include <QMap>
#include <QString>
#include <optional>

class QIODevice;

// Documents of other programs, whose bytes aren't their text.
namespace DocumentText {

// What each kind is called, by its file ending in small letters.
const QMap<QString, QString> &kinds();

struct Contents {
    QString text;
    QString kind; // as `kinds` calls it
};
// The words of a document, which its file ending and its first bytes tell apart. Fails with a sentence that names the file. A program of
// its own reads it, whatever it asks for.
Contents text(const QString &path);
QString read(const QString &path); // for that program

QString pdf(const QString &path);

// The files that an office document is packed from, by their paths in it.
using Parts = QMap<QString, QByteArray>;
QString workbook(const Parts &parts); // a section for each sheet, with tabs between the cells
QString presentation(const Parts &parts); // a section for each slide, with its notes
std::optional<QString> wordDocument(const Parts &parts); // nothing when its text isn't there
QString openDocument(const Parts &parts);
QString richText(const QByteArray &file);

}
