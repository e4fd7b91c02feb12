#pragma once

#include "Platform/Preferences.h"

#include <QtQml/qqmlregistration.h>

// A choice of the user's that a view keeps as a word: PreferenceText { id: layout; key: "quickStartLayout" }    layout.text = "list"
class PreferenceText : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString key MEMBER key_ NOTIFY changed REQUIRED)
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY changed)

public:
    explicit PreferenceText(QObject *parent = nullptr) : QObject(parent)
    {
        connect(&Preferences::shared(), &Preferences::changed, this, [this](const QString &key) {
            if (key == key_)
                emit changed();
        });
    }

    QString text() const { return Preferences::shared().text(key_); }
    void setText(const QString &text) { Preferences::shared().set(key_, text); }

    Q_SIGNAL void changed();

private:
    QString key_;
};
