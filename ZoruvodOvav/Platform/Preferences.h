#pragma once

#include <QObject>
#include <QVariant>
#include <memory>
#include <mutex>

class QSettings;

// What the user chose and the program remembers, outside every workspace. One store for the whole program.
// It may be read and written from any thread; `changed` comes on the main thread.
class Preferences : public QObject {
    Q_OBJECT

public:
    static Preferences &shared();
    ~Preferences() override;

    // An invalid value when nothing is kept under the key.
    QVariant value(const QString &key) const;
    bool flag(const QString &key, bool otherwise = false) const;
    QString text(const QString &key) const;

    // An invalid value removes the key. Setting the value that is there tells nobody.
    void set(const QString &key, const QVariant &value);
    void remove(const QString &key) { set(key, {}); }
    QStringList keys() const;

    // Forgets everything, on the disk too.
    void wipe();

    Q_SIGNAL void changed(const QString &key);

private:
    Preferences();
    void save(); // with the lock held
    void tell(const QString &key);

    mutable std::mutex mutex_;
    std::unique_ptr<QSettings> settings_;
};
