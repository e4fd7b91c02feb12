#pragma once

#include "Made/Artifact.h"
#include "Made/Sites.h"

// What stands below made things.
class MadeText : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // "2:30 PM", and on another day than today "Mar 5, 2026, 2:30 PM"
    Q_INVOKABLE static QString when(const QDateTime &at, const QDateTime &now);

    // "Website · localhost:8520", "Film · In progress", "Image · 2:30 PM". `site` is undefined for what no browser shows.
    Q_INVOKABLE static QString ofTile(const Artifact &artifact, const QVariant &site, const QDateTime &now);
    // "Image · Part of The Shop · The Sea"; the time stands elsewhere in a row.
    Q_INVOKABLE static QString ofRow(const Artifact &artifact, const QVariant &site);
    // "@ada · 2:30 PM", "Picture · Mar 5"
    Q_INVOKABLE static QString ofFile(const MadeByStep &made, const QDateTime &now);
    Q_INVOKABLE static QString kindOf(const MadeFile &file); // "Picture"

    // What the page of a thing tells of it: pairs of a name and the words for it. `isInChat`: the chat that made it is around the page.
    Q_INVOKABLE static QVariantList facts(const Artifact &artifact, const QVariant &site, bool isInChat);
};
