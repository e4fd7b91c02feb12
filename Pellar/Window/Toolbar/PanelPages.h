#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Window/ToolbarPanel.h"

#include <QStringList>

// The pages that a panel has a tab for, and the one that it shows.
struct PanelTabs {
    Q_GADGET
    FIELD(QStringList, titles)
    FIELD(QString, page)
public:
    bool operator==(const PanelTabs &) const = default;
};

// The pages of the toolbar's panels. Each panel stays on the page that it was left on.
class PanelPages : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the window has them")
    OBSERVED(QList<PanelTabs>, all) // by panel

public:
    PanelPages();

    const QString &page(ToolbarPanel::Value panel) const { return all()[panel].page; }
    // A page that there isn't now is passed over.
    Q_INVOKABLE void turn(ToolbarPanel::Value panel, const QString &page);
    // Another panel was opened, or none is open any more.
    void enter(ToolbarPanel::Value panel);

    // The page for testers is there when they ask for it, until the settings are left.
    Q_INVOKABLE void toggleTesting();
    bool showsTesting() const { return showsTesting_; }

private:
    void look(); // which pages there are

    bool showsTesting_ = false;
};
