#pragma once

#include "Platform/Failure.h"
#include "Providers/Model.h"

#include <QMap>
#include <QStringList>
#include <functional>
#include <memory>
#include <mutex>

// Where the user's keys for the providers are kept, each under a name in any letter case. To have none is one thing; a store that
// can't be read fails.
class KeyStore {
public:
    virtual ~KeyStore() = default;
    virtual std::optional<QString> key(const QString &name) const = 0;
    virtual void set(const std::optional<QString> &key, const QString &name) = 0; // without a key the name goes
    virtual QStringList names() const = 0; // sorted
};

// This computer has no keyring, and so nothing in it.
class NoKeyring : public Failure {
public:
    using Failure::Failure;
};

// The user has no key for a model that needs one.
class MissingKey : public Failure {
public:
    using Failure::Failure;
};

// In the user's keyring, all keys of a service in one item. The keyring may ask the user to unlock it and wait for that: never on the
// main thread.
class KeychainKeys : public KeyStore {
public:
    explicit KeychainKeys(const QString &service) : service_(service) { }
    std::optional<QString> key(const QString &name) const override;
    void set(const std::optional<QString> &key, const QString &name) override;
    QStringList names() const override;

private:
    const QString service_;
};

// In a JSON file that only the user can read.
class FileKeys : public KeyStore {
public:
    explicit FileKeys(const QString &file) : file_(file) { }
    std::optional<QString> key(const QString &name) const override;
    void set(const std::optional<QString> &key, const QString &name) override;
    QStringList names() const override;

private:
    const QString file_;
};

// Nowhere but in memory.
class MemoryKeys : public KeyStore {
public:
    explicit MemoryKeys(const QMap<QString, QString> &keys = {});
    std::optional<QString> key(const QString &name) const override;
    void set(const std::optional<QString> &key, const QString &name) override;
    QStringList names() const override;

private:
    mutable std::mutex mutex_;
    QMap<QString, QString> keys_;
};

// The stores that are asked for a key, in their order.
struct Keys {
    QList<std::shared_ptr<KeyStore>> stores;

    // Fails only when no store has the key and one of them can't be read.
    std::optional<QString> key(const QString &name) const;
    // A key goes into the first store; without one the name goes from all of them.
    void set(const std::optional<QString> &key, const QString &name) const;

    // The name under which a model's key is kept.
    static QString nameFor(const Model &model);
    // Nothing for a model that needs none. Fails with `MissingKey` when there is no key for it.
    std::optional<QString> keyFor(const Model &model) const;
    bool hasKeyFor(const Model &model) const;
    // Finds them so for whoever talks with models; empty where none is needed.
    std::function<QString(const Model &)> finder() const;
};
