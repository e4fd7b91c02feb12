#pragma once

#include "Manager/GroupedRows.h"
#include "Manager/ManagerDesk.h"
#include "Manager/RequestDraft.h"

// Where the user is in a manager's window, and what it shows there.
class ManagerPlace : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(ManagerDesk *desk READ desk CONSTANT)
    Q_PROPERTY(RequestDraft *request READ request CONSTANT)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats CONSTANT)
    Q_PROPERTY(QList<ManagerSection> sections READ sections CONSTANT)
    OBSERVED(int, section) // which of them
    OBSERVED(QStringList, tabs) // of the section, by their IDs
    OBSERVED(ManagerTab, tab)
    OBSERVED(bool, isRead)
    OBSERVED(QStringList, trail) // the names of section, tab and row
    OBSERVED(QString, row) // the ID of the one that is chosen in the sidebar, or empty
    OBSERVED(QString, marked) // the ID of what is chosen on the page, or else there
    OBSERVED(bool, canOpen) // in the main window
    OBSERVED(QStringList, moves) // where the chosen project can be moved to
    OPTIONAL_OBSERVED(ManagerItem, recipient) // of a request
    Q_PROPERTY(QAbstractItemModel *groups READ groups CONSTANT) // of ShownGroup, with ManagerRow: the sidebar
    // The page: chips above lists.
    OBSERVED(QList<ManagerItem>, chips)
    OBSERVED(bool, inColumns)
    Q_PROPERTY(QAbstractItemModel *lists READ lists CONSTANT) // of ShownGroup, with ManagerItem
    // Or a form of the chart.
    Q_PROPERTY(QAbstractItemModel *tree READ tree CONSTANT) // of OrgPlace
    Q_PROPERTY(QAbstractItemModel *teams READ teams CONSTANT) // of ShownGroup, with OrgNode
    Q_PROPERTY(QAbstractItemModel *roles READ roles CONSTANT) // the same

public:
    explicit ManagerPlace(const Workspace &workspace);

    ManagerDesk *desk() { return &desk_; }
    RequestDraft *request() { return &request_; }
    ActiveChats *activeChats() const { return activeChats_.get(); }
    const QList<ManagerSection> &sections() const { return ManagerSection::all(); }
    Q_INVOKABLE static ManagerTab tabNamed(const QString &id);
    QAbstractItemModel *groups() { return groups_.groups(); }
    QAbstractItemModel *lists() { return lists_.groups(); }
    QAbstractItemModel *tree() { return &tree_; }
    QAbstractItemModel *teams() { return teams_.groups(); }
    QAbstractItemModel *roles() { return roles_.groups(); }

    Q_INVOKABLE void chooseSection(const QString &id);
    Q_INVOKABLE void chooseTab(const QString &id);
    // Choosing what is chosen lets go of it.
    Q_INVOKABLE void chooseRow(const ManagerRow &row);
    Q_INVOKABLE void chooseItem(const ManagerItem &item);
    Q_INVOKABLE void chooseNode(const OrgNode &node);

    // A click may put another page under the pointer before its second half comes: what opens is what the first one has hit.
    Q_INVOKABLE void hit(const QString &id) { hit_ = id; } // of something that can't be chosen; empty for nothing
    Q_INVOKABLE void openHit() { open(hit_); }
    Q_INVOKABLE void openMarked() { open(marked()); }

    Q_INVOKABLE void move(const QString &to, Outcome *outcome); // one of `moves`
    Q_INVOKABLE void sendRequest();
    // The main window shows another workspace: nothing was opened there.
    Q_SIGNAL void wasElsewhere(const QString &words);

private:
    void update();
    void showPage(const QDateTime &now);
    void showChart();
    bool isAbroad();
    std::optional<Summon> summon(const QString &id) const;
    void open(const QString &id);

    ManagerDesk desk_;
    RequestDraft request_;
    const std::shared_ptr<ActiveChats> activeChats_;
    ManagerChoice choice_;
    QMap<QString, QString> picked_; // what is marked on each tab's page, apart from the sidebar's rows
    QString hit_;
    GroupedRows<ManagerRow, &ManagerRow::id> groups_{this};
    GroupedRows<ManagerItem, &ManagerItem::id> lists_{this};
    GroupedRows<OrgNode, &OrgNode::id> teams_{this}, roles_{this};
    Rows<OrgPlace, &OrgPlace::id> tree_;
};
