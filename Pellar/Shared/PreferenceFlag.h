#pragma once

#include "Platform/Preferences.h"

#include <QtQml/qqmlregistration.h>

// Something that the user switches on or off, for a view that follows it or lets it be switched:
//   PreferenceFlag { id: backups; key: "allowsModelBackups"; otherwise: true }    backups.isOn = false
class PreferenceFlag : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString key MEMBER key_ NOTIFY changed REQUIRED)
    Q_PROPERTY(bool otherwise MEMBER otherwise_ NOTIFY changed) // what holds while the user hasn't chosen
    Q_PROPERTY(bool isOn READ isOn WRITE turn NOTIFY changed)

public:
    explicit PreferenceFlag(QObject *parent = nullptr) : QObject(parent)
    {
        connect(&Preferences::shared(), &Preferences::changed, this, [this](const QString &key) {
            if (key == key_)
                emit changed();
        });
    }

    bool isOn() const { return Preferences::shared().flag(key_, otherwise_); }
    void turn(bool isOn) { Preferences::shared().set(key_, isOn); }

    Q_SIGNAL void changed();

private:
    QString key_;
    bool otherwise_ = false;
};
