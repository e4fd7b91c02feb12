#pragma once

#include "Platform/Gate.h"
#include "Records/Creation.h"
#include "Records/StageCheck.h"

#include <QSize>

// Apps for the desktop, in QML. Their code was written by an agent: it runs in a sandbox that holds nothing but the creation's folder,
// in a window that nobody sees, and never touches what the app in use keeps.
namespace Apps {

inline const QString uiTests = "AppUITests"; // the folder of the tests that use the app as a person does

// One app at a time is drawn or tested, of all that are being made.
StoppableGate &oneAtATime();

// The checks of stages: each problem is a sentence.
QStringList app(const StageCheck &check, const Creation &creation);
QStringList shown(const StageCheck &check, const Creation &creation);
QStringList used(const StageCheck &check, const Creation &creation);

// The design in app.json: the app's name, what it keeps, its screens.
QStringList designProblems(const Json &design, const QString &file);
// Whether every screen of the design has a sample, and can be drawn.
QStringList shownProblems(const Json &design, const QString &folder);
// What fails when the app's own tests use it.
QStringList usedProblems(const QString &folder);

struct Picture {
    QString screen;
    QString file; // a PNG in the creation's folder "screenshots"
};
// Screens with their samples, in order. Fails with a sentence when one can't be drawn. For whoever has the gate.
QList<Picture> pictures(const QString &folder, const QStringList &screens, bool isDark, std::optional<QSize> size = {});

}
