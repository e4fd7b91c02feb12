#pragma once

#include "Chief/Face/FaceWatch.h"
#include "Themes/Backdrop.h"

// What the user can choose from for the looks of the program.
class AppearanceChoices : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<BackdropTint> tints READ tints CONSTANT)
    Q_PROPERTY(FaceWatch *face READ face CONSTANT)

public:
    Q_INVOKABLE static QList<Theme> themes(bool isLight);
    static const QList<BackdropTint> &tints() { return BackdropTint::all(); }
    static FaceWatch *face() { return &FaceWatch::shared(); }
};
