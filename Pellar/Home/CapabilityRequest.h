#pragma once

#include "Home/GivenFiles.h"
#include "Home/WorkRequest.h"
#include "Platform/Task.h"
#include "Records/Workspace.h"

// What the user fills in to have a ready start begun: answers to its questions, and files. The form that shows it may come and go; the
// answers outlive the program, too, until the work has begun.
class CapabilityRequest : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by whoever begins the work")
    Q_PROPERTY(Capability capability READ capability CONSTANT)
    Q_PROPERTY(GivenFiles *given READ given CONSTANT)
    OBSERVED(QVariantMap, answers) // by the questions' names
    OBSERVED(bool, canBegin)
    OBSERVED(bool, isBeginning) // its files are being copied
    OBSERVED(QString, trouble) // why it couldn't begin the last time

public:
    // The answers are kept in the workspace, under the name of a form.
    CapabilityRequest(const Capability &capability, const QString &form, const Workspace &keeper, QObject *parent);

    const Capability &capability() const { return capability_; }
    GivenFiles *given() { return &given_; }

    Q_INVOKABLE void answer(const QString &question, const QString &words);
    // Copies the files into the folder of the chat that is to do the work. When `start` has begun that, there is nothing left here.
    void begin(const QString &folder, const std::function<void(const WorkRequest &work)> &start);

private:
    void take(const QVariantMap &answers);

    const Capability capability_;
    const QString form_;
    const Workspace keeper_;
    GivenFiles given_;
    Errand beginning_;
};
