#pragma once

#include "Connectors/Desktop/GLibWork.h"

#include <QByteArray>
#include <atomic>
#include <camel/camel.h>
#include <vector>

using Folder = std::shared_ptr<CamelFolder>;

struct Dated {
    gint64 date;
    QByteArray number;
};
using NewestFirst = std::shared_ptr<const std::vector<Dated>>;

// The letters of mailboxes in their order. What was read of a whole mailbox is kept until a letter comes or goes; the mailbox stays open
// meanwhile, or all would be read anew.
class MailboxOrder {
public:
    static NewestFirst of(const Folder &folder, const GPtrArray *numbers);

    // What is known of the whole mailbox as it is now, if anything.
    NewestFirst known(const Folder &folder) const;
    // Of one that was opened just now.
    NewestFirst read(const Folder &folder);
    void forget(const Folder &folder);
    void forgetAll();

private:
    struct Sorted {
        Folder folder;
        std::shared_ptr<std::atomic<bool>> isOld = std::make_shared<std::atomic<bool>>(false);
        NewestFirst letters;
    };
    static void watch(const Sorted &mailbox);

    mutable std::mutex mutex_;
    QHash<CamelFolder *, Sorted> sorted_;
};
