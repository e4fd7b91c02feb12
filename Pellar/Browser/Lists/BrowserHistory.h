#pragma once

#include "Platform/Record.h"

#include <QDateTime>
#include <QList>
#include <QUrl>
#include <QtQml/qqmlregistration.h>
#include <memory>

// A page that was shown.
struct Visit {
    Q_GADGET
    FIELD(QString, id) // a UUID
    FIELD(QString, title) // may be empty
    FIELD(QUrl, url)
    FIELD(QDateTime, at)
    Q_PROPERTY(QString address READ address)
public:
    QString address() const { return url.toString(QUrl::FullyEncoded); } // to be read: foreign letters can pass for others
    bool operator==(const Visit &) const = default;
};

// The pages that were shown in a workspace's browser, the latest first. Every change is saved, away from the main thread: a page that has
// just come is not held up, however many there were.
class BrowserHistory : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("belongs to a browser")
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY changed)

public:
    // `workspace` is its folder. Nothing is written once that is gone.
    explicit BrowserHistory(const QString &workspace);
    ~BrowserHistory() override; // when all is saved
    void finish(); // waits until all is saved

    const QList<Visit> &visits() const { return visits_; }
    bool isEmpty() const { return visits_.isEmpty(); }
    Q_SIGNAL void changed();

    // Only pages of the web are noted; one that is loaded again stays one visit.
    void note(const QString &title, const QUrl &url, const QDateTime &at = QDateTime::currentDateTimeUtc());
    // The latest visits of pages with these words in their title or address, each page once.
    Q_INVOKABLE QList<Visit> found(const QString &words, int most) const;
    Q_INVOKABLE void clear();

    // What its row says. "2:30 PM" for today, else with the day.
    Q_INVOKABLE QString when(const Visit &visit, const QDateTime &now = QDateTime::currentDateTime()) const;
    Q_INVOKABLE QString titleOf(const Visit &visit) const;

private:
    struct File;

    QList<Visit> visits_;
    const std::unique_ptr<File> file_;
};
