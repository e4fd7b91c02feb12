#pragma once

#include <QByteArray>
#include <QString>

// Which updates a program takes. Its main function says so before anything else; a program that says nothing doesn't update itself.
struct UpdatePolicy {
    QString identifier{}; // "com.pellar.app"
    QString feed{}; // the address at which the newest build is announced
    QByteArray publicKey{}; // of the developer, who signs every build: Ed25519, 32 bytes

    static void set(const UpdatePolicy &policy);
    static const UpdatePolicy &current();

    // The one of a release whose updates lie on a web server, "updates.example.org". Without a server there are none.
    static UpdatePolicy of(const QString &identifier, const QString &host, const QByteArray &hexadecimalKey);
    // Where a file of its updates lies there. Only this computer itself, "127.0.0.1:8000", is asked without encryption.
    static QString address(const QString &host, const QString &file);

    // Fails for an address that leads anywhere but to that server.
    void validateTransport(const QString &address) const;
};
