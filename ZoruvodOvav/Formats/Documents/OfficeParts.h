#pragma once

#include <QList>
#include <QMap>
#include <QString>

// Office documents are XML texts, packed into one file. What their writers share.
namespace OfficeParts {

struct Part {
    QString path; // in the packed file
    QString xml; // without its declaration
};

// The file takes the place of an old one when it is whole.
void write(const QList<Part> &parts, const QString &file);

// A text as XML has it. Characters that XML forbids are gone: no program would open the file.
QString escaped(const QString &text);

// An element with a single value and no contents: <w:sz w:val="22"/>
QString value(const QString &element, const QString &value);

// Which part refers to which: identifier, kind, target. Addresses lie outside of the file.
struct Relation {
    QString kind;
    QString target;
    bool isAddress = false;
};
QString relations(const QList<Relation> &relations);

// What the parts are: their paths with the kinds of their contents.
QString contentTypes(const QList<std::pair<QString, QString>> &types);

// What a part of a packed file refers to, by the names that it has for that.
struct Related {
    QString kind{}; // "slide"
    QString part{}; // its path in the file
};
QMap<QString, Related> related(const QMap<QString, QByteArray> &parts, const QString &part);
QString relationsOf(const QString &part); // the part in which that stands

// The part of that kind which a part refers to, or the file itself when that is empty. Where it names none, the usual one.
QString partOf(const QMap<QString, QByteArray> &parts, const QString &part, const QString &kind, const QString &usual);

inline const QString officeRelations = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

}
