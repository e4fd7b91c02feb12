#pragma once

#include "Platform/Observed.h"

#include <QtQml/qqmlregistration.h>

// The providers whose keys are kept, of which any can be treated as if its provider had turned the key down. The keys themselves stay
// as they are.
class PretendedKeys : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QStringList, saved)
    OBSERVED(QStringList, pretended) // of those

public:
    explicit PretendedKeys(QObject *parent = nullptr);

    Q_INVOKABLE void pretend(const QString &provider, bool isRefused);
    Q_INVOKABLE void pretendAll(bool areRefused);

private:
    void show();
};
