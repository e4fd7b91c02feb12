#pragma once

#include "AIs/Keys/VendorKeys.h"

#include <QtQml/qqmlregistration.h>

// One provider's key, as the user enters, changes and removes it. What is under way goes on when its view has gone.
class ProviderKey : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(VendorKeys *keys MEMBER keys_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString provider MEMBER provider_ NOTIFY placed REQUIRED)
    Q_PROPERTY(bool hasChatModels READ hasChatModels NOTIFY placed)
    OBSERVED(bool, isKept)
    OBSERVED(KeyGlimpse, glimpse)
    OBSERVED(bool, isChanging) // the user is replacing a kept key
    OBSERVED(bool, isChecking)
    OBSERVED(int, modelsAtStake) // added models that would go with the key, while the user is asked whether it shall go
    OBSERVED(QString, trouble)

public:
    explicit ProviderKey(QObject *parent = nullptr);

    bool hasChatModels() const;

    Q_INVOKABLE void keep(const QString &entry);
    Q_INVOKABLE void change(bool isChanging);
    // Removes the key at once when no added model goes with it.
    Q_INVOKABLE void askToRemove();
    Q_INVOKABLE void remove();
    Q_INVOKABLE void leave() { set_modelsAtStake(0); }

    Q_SIGNAL void placed();
    // There was no key before.
    Q_SIGNAL void added();

private:
    void follow();

    VendorKeys *keys_ = nullptr;
    QString provider_;
};
