#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Platform/Rows.h"
#include "Platform/Task.h"

#include <QTimer>
#include <QtQml/qqmlregistration.h>

// One thing that the program looks at while it starts. Its work runs away from the main thread, and says what it found.
struct LaunchStep {
    QString id;
    QString title;
    QString doing;
    std::function<QString()> work;

    // Those of the program.
    static const QList<LaunchStep> &all();
};

// A step as the launch screen shows it.
struct LaunchCheck {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, title)
    FIELD(bool, isRunning)
    FIELD(bool, isDone)
    FIELD(QString, found)
public:
    bool operator==(const LaunchCheck &) const = default;
};

// Goes through the steps once, one after the other and at a pace that people can follow.
class Launch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractItemModel *checks READ checks CONSTANT)
    OBSERVED(double, progress) // from 0 to 1
    OBSERVED(QString, status)

public:
    explicit Launch(const QList<LaunchStep> &steps = LaunchStep::all(), std::chrono::milliseconds pace = std::chrono::milliseconds(500));

    Rows<LaunchCheck, &LaunchCheck::id> *checks() { return &checks_; }
    Q_INVOKABLE void run();
    Q_SIGNAL void ended();

private:
    void begin();
    void move();
    void finish();

    const QList<LaunchStep> steps_;
    Rows<LaunchCheck, &LaunchCheck::id> checks_;
    bool hasBegun_ = false;
    qsizetype step_ = 0;
    QTimer pace_;
    int moves_ = 0; // of the progress in this step
    Errand work_;
    std::optional<QString> found_;
};
