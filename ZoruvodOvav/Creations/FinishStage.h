#pragma once

#include "Creations/Kinds/Extensions/ExtensionKit.h"
#include "Platform/Wait.h"
#include "Records/Creation.h"

#include <variant>

// What the user is asked on a creation's way. A question waits for its answer, and is answered with whether the work may go on.
struct StageQuestions {
    // A stage's work is done, and the preview shows it. When it is installed at once, only the user in person may answer.
    std::function<bool(const Blueprint::Stage &, const QString &preview, bool installs)> approve;
    // Something is to be installed that no such question was about.
    std::function<bool(const ExtensionKit::Extension &)> install;
};

// Files that somebody had changed, and that were put together anew since. A save point in the creation's history has them as they were.
struct ReplacedFiles {
    QStringList names;
    QString savePoint;
    QMap<QString, QString> copies{}; // of those that aren't text, beside the new ones: a history shows nobody a Word file
};

struct StageResult {
    struct NotReady {
        QStringList problems; // a sentence each
    };
    struct NotApproved { };
    std::variant<NotReady, NotApproved, Creation> outcome; // the creation with one more finished stage
    ReplacedFiles replaced{};
};

namespace Creations {

// Who finishes or revises, as save points name them.
extern const Bound<QString> worker;

// Puts together what the current stage made, checks it, asks, and takes the steps that follow. Only then is the stage finished. What is
// changed while the user is asked is put together, checked and asked about again.
StageResult finishStage(const Creation &creation, const Blueprint &blueprint, const StageQuestions &questions);

// Puts the work of all finished stages together again after a change.
struct Rebuilt {
    QStringList problems; // a sentence for each thing that is wrong now
    ReplacedFiles replaced;
};
Rebuilt rebuild(const Creation &creation, const Blueprint &blueprint, const StageQuestions &questions);

// Makes a stage and all later ones unfinished again. What others have done since the creation was finished is nothing that its checks hold
// against it.
Creation goBack(const QString &stage, const Creation &creation, const Blueprint &blueprint);

// Since the last save point.
QStringList changedFiles(const Creation &creation);

}

namespace StageChecks {

// What is wrong, a sentence each; none when the check passes. Fails with one when the check can't be done.
QStringList found(const StageCheck &check, const Creation &creation);

}
