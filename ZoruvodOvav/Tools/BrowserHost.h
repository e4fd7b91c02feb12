#pragma once

#include "Platform/Failure.h"

#include <QByteArray>
#include <QList>
#include <QUrl>
#include <optional>
#include <variant>

// What an agent asks of the browser beside its chat. A tab is named by its ID; none means the one that the user sees.
struct BrowserRequest {
    using Tab = std::optional<QString>;
    struct Open {
        QUrl url;
        Tab tab;
        bool newTab = false;
        bool operator==(const Open &) const = default;
    };
    struct Read {
        Tab tab;
        bool operator==(const Read &) const = default;
    };
    struct Click {
        Tab tab;
        qint64 element = 0;
        QString site; // which the user lets the agent use; nothing is done on a page of another one
        bool operator==(const Click &) const = default;
    };
    struct Type {
        Tab tab;
        qint64 element = 0;
        QString text;
        bool enter = false;
        QString site; // as for a click
        bool operator==(const Type &) const = default;
    };
    struct Scroll {
        Tab tab;
        bool down = true;
        bool operator==(const Scroll &) const = default;
    };
    struct Back {
        Tab tab;
        bool operator==(const Back &) const = default;
    };
    struct Forward {
        Tab tab;
        bool operator==(const Forward &) const = default;
    };
    struct Show {
        QString tab;
        bool operator==(const Show &) const = default;
    };
    struct Close {
        QString tab;
        bool operator==(const Close &) const = default;
    };
    struct Picture {
        Tab tab;
        bool operator==(const Picture &) const = default;
    };
    // Keeps a bookmark of the address, or of the tab's own page.
    struct Keep {
        std::optional<QUrl> url;
        std::optional<QString> title;
        std::optional<QString> folder;
        Tab tab;
        bool operator==(const Keep &) const = default;
    };
    struct Folder {
        QString name;
        bool operator==(const Folder &) const = default;
    };
    // Takes off a bookmark or, without an address, a whole folder.
    struct Forget {
        std::optional<QUrl> url;
        std::optional<QString> folder;
        qsizetype most = 0; // the folder stays when it holds more than this: nobody has agreed to that
        bool operator==(const Forget &) const = default;
    };
    struct Tabs {
        bool operator==(const Tabs &) const = default;
    };
    struct Bookmarks {
        bool operator==(const Bookmarks &) const = default;
    };

    std::variant<Open, Read, Click, Type, Scroll, Back, Forward, Show, Close, Picture, Keep, Folder, Forget, Tabs, Bookmarks> what;
    bool operator==(const BrowserRequest &) const = default;
};

struct BrowserElement {
    qint64 number = 0;
    QString kind;
    QString label;
    QString value;
    bool operator==(const BrowserElement &) const = default;
};

struct BrowserPage {
    QString tab;
    QString title;
    QString url;
    QString text;
    QList<BrowserElement> elements;
    bool isLoading = false;
    bool operator==(const BrowserPage &) const = default;
};

struct BrowserTabInfo {
    QString id;
    QString title;
    QString url;
    bool isShown = false;
    bool operator==(const BrowserTabInfo &) const = default;
};

struct BrowserBookmark {
    QString title;
    QString url;
    std::optional<QList<BrowserBookmark>> inside; // present: a folder
    bool operator==(const BrowserBookmark &) const = default;
};

struct BrowserAnswer {
    QString note;
    QList<BrowserTabInfo> tabs;
    std::optional<BrowserPage> page;
    std::optional<QByteArray> picture; // a JPEG of the page as drawn
    std::optional<QList<BrowserBookmark>> bookmarks;
    bool isPersonal = false; // the page that is read or drawn is one of the user's own: they are signed in there

    // What the model reads; `start` is the number of characters of the page's words to pass over.
    QString text(qint64 start) const;
    static QString line(const QString &text, qsizetype most);
};

// A sentence that the model should simply read.
struct BrowserTrouble : Failure {
    using Failure::Failure;
};

// The application's browser, as agents reach it.
class BrowserHost {
public:
    virtual ~BrowserHost() = default;
    // Both block.
    virtual BrowserAnswer carryOut(const BrowserRequest &request) = 0;
    // The host of the site whose page is in a tab right now, as the page itself has it; empty for a page of no site.
    virtual QString site(const BrowserRequest::Tab &tab) = 0;
};
