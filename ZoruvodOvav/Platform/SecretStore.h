#pragma once

#include "Platform/Failure.h"

#include <QMap>
#include <memory>

// The user's keyring, which has one secret for each account of a service. It may ask the user to unlock it and wait for that: never on
// the main thread. What fails has a sentence about the user's keys.
namespace SecretStore {

// This computer has no keyring, and so nothing in it.
class Missing : public Failure {
public:
    using Failure::Failure;
};

class Secret {
public:
    explicit Secret(std::shared_ptr<void> item = {}) : item_(std::move(item)) { }
    QByteArray contents() const; // fails when the user left it locked

private:
    friend void write(const QString &service, const QString &account, const QString &label, const QByteArray &contents);
    std::shared_ptr<void> item_;
};

// By account, unlocked if the user agrees.
QMap<QString, Secret> find(const QString &service);
// The label is what other programs show of a new one.
void write(const QString &service, const QString &account, const QString &label, const QByteArray &contents);
void remove(const QString &service, const QString &account);

}
