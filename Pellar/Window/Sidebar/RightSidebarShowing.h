#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"

#include <QTimer>
#include <QtQml/qqmlregistration.h>

// A page of the right sidebar: what it is about, by handle and, for a chat, by the chat's ID.
struct RightSidebar {
    Q_GADGET
public:
    enum class Kind { None, Agent, Person, Team, Project, Chat, TeamChat, Home };
    Q_ENUM(Kind)

    FIELD(Kind, kind)
    FIELD(QString, whose)
    FIELD(QString, chat)
    Q_PROPERTY(QString key READ key)
public:
    // Under which the user's choice to see or hide it is kept.
    QString key() const;
    bool operator==(const RightSidebar &) const = default;
};

// What the right column shows, and whether there is one. A page of another kind waits until the old one has gone; one of the same
// kind takes its place at once, with all that is folded and scrolled in it.
class RightSidebarShowing : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(bool, hasColumn)
    OBSERVED(RightSidebar, shown)
    OBSERVED(bool, isIn) // the page stands in its column, or comes in; otherwise it goes out

public:
    // Begins with the home page. `pause` is how long a page takes to go, in milliseconds.
    explicit RightSidebarShowing(int pause = 280);

    // Only the latest wish counts.
    void show(const RightSidebar &wanted, bool isReduced);

private:
    void turn();

    QTimer leaving_;
    RightSidebar wanted_;
};
