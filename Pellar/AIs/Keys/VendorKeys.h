#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Providers/AddedModels.h"
#include "Records/Keys.h"

#include <QtQml/qqmlregistration.h>

// What may be shown of a key.
struct KeyGlimpse {
    Q_GADGET
    FIELD(QString, start)
    FIELD(QString, end)
public:
    static KeyGlimpse of(const QString &key);
    bool operator==(const KeyGlimpse &) const = default;
};
using KeyGlimpses = QMap<QString, KeyGlimpse>;

// The user's keys for the providers as screens know them: never a key, only its glimpse. Providers are named in any letter case.
class VendorKeys : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("given to the views")
    Q_PROPERTY(QStringList providers READ providers CONSTANT)
    OBSERVED(KeyGlimpses, kept) // by the provider's lower-case name; nothing until the store was read
    OBSERVED(QString, trouble) // why it couldn't be read

public:
    // Those that take a key, in the order in which they are shown.
    static const QStringList &providers();
    // A name as it is written there; any other stays as it is.
    static QString displayName(const QString &provider);

    // The one of the program.
    static VendorKeys &shared();

    explicit VendorKeys(const std::shared_ptr<KeyStore> &store, const QString &models = AddedModels::file());

    bool has(const QString &provider) const { return kept().contains(provider.toLower()); }
    std::optional<KeyGlimpse> glimpse(const QString &provider) const;
    qsizetype modelsAdded(const QString &provider) const;

    // The keys themselves, for work away from the main thread.
    const std::shared_ptr<KeyStore> &store() const { return store_; }

    // Reads anew what the store holds. What is known stays when it can't be read.
    void read(const std::function<void(bool isRead)> &done = {});

    // Told why it failed; an empty text when it went well.
    using Done = std::function<void(const QString &trouble)>;
    // Keeps a key that the provider accepts. The old one stays until then.
    void keepChecked(const QString &key, const QString &provider, const Done &done);
    // With the models that were added from the provider.
    void remove(const QString &provider, const Done &done);

    // A key was kept or removed.
    Q_SIGNAL void changed(const QString &provider);
    // A key was kept for a provider that had none.
    Q_SIGNAL void added(const QString &provider);

private:
    void change(const QString &provider, const std::optional<KeyGlimpse> &glimpse);

    const std::shared_ptr<KeyStore> store_;
    const QString models_;
    int changes_ = 0;
    Errands errands_;
};
