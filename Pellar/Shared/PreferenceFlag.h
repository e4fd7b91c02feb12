#pragma once

#include "Platform/Preferences.h"

#include <QtQml/qqmlregistration.h>

// Lets a view follow something that the user switched on or off: PreferenceFlag { id: local; key: "showsLocalAI" }    local.isOn
class PreferenceFlag : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString key MEMBER key_ NOTIFY changed REQUIRED)
    Q_PROPERTY(bool isOn READ isOn NOTIFY changed)

public:
    explicit PreferenceFlag(QObject *parent = nullptr) : QObject(parent)
    {
        connect(&Preferences::shared(), &Preferences::changed, this, [this](const QString &key) {
            if (key == key_)
                emit changed();
        });
    }

    bool isOn() const { return Preferences::shared().flag(key_); }

    Q_SIGNAL void changed();

private:
    QString key_;
};
