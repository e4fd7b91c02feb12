#pragma once

#include "Platform/Observed.h"

#include <QDateTime>
#include <QSet>
#include <QtQml/qqmlregistration.h>

// What the face of the Chief of Staff does by itself, unless the user switched it off. It always blinks.
namespace FaceBehavior {
Q_NAMESPACE
QML_ELEMENT

enum Value {
    Lively, // looks about for a minute, every six minutes
    Sleepy, // gets tired when nobody does anything
    Reactions // pulls a face when something happens
};
Q_ENUM_NS(Value)

}

enum class FaceEvent { Finished, Asked, Trouble };

// What the face reacts to when it changes.
struct FaceNews {
    int working = 0; // chats
    int failed = 0; // chats
    int awaiting = 0; // questions in this workspace
    int keysInTrouble = 0;
    bool operator==(const FaceNews &) const = default;
};

// All that the face knows at one moment. Lengths of time are in seconds.
struct FaceSenses {
    double time = 0; // since it appeared
    QSet<FaceBehavior::Value> on{};
    double idle = 0; // since the user last did something
    double slept = 0; // how long the user had done nothing before that
    bool isBusy = false; // agents are at work
    std::optional<FaceEvent> event{};
    double eventAge = 0;

    struct Sleepiness {
        double drowsy = 0;
        double asleep = 0;
    };
    Sleepiness sleepiness() const; // both from 0 to 1
};

// 0 below 0, 1 above 1, and a soft way between them.
double smoothStep(double x);

// Notes what the faces of the program react to: what the user does, and what happens.
class FaceWatch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("given to the views")
    OBSERVED(QSet<FaceBehavior::Value>, off)

public:
    // The one of the program.
    static FaceWatch &shared();
    explicit FaceWatch(const QDateTime &now = QDateTime::currentDateTimeUtc());

    Q_INVOKABLE bool isOn(FaceBehavior::Value behavior) const { return !off().contains(behavior); }
    Q_INVOKABLE void turn(FaceBehavior::Value behavior, bool isOn);

    FaceSenses senses(const QDateTime &at, const QDateTime &since, bool isBusy) const;
    void note(const FaceNews &news, const FaceNews &before, const QDateTime &now = QDateTime::currentDateTimeUtc());
    // The user did something.
    void touch(const QDateTime &now = QDateTime::currentDateTimeUtc());

    // There is something new to react to.
    Q_SIGNAL void stirred();

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;

    QDateTime done_; // when the user last did something
    double slept_ = 0;
    std::optional<std::pair<FaceEvent, QDateTime>> event_;
};
