#pragma once

#include "Platform/Descriptor.h"
#include "Platform/Wait.h"

#include <QList>
#include <QString>
#include <memory>

// Notes on the disk that a vendor is asked for a file that costs money: from before the request goes out until it is known what came of it.
// A note that is there without its program means that nobody knows: it may have been made and charged, and never have come.
class OrderNote {
public:
    // Of the current workspace. Where it can't be written, as on a full disk, the order goes on without it.
    explicit OrderNote(const QString &file);

    void remove();

    // Runs a tool's call and whatever keeps its answer. Notes that are handed over meanwhile are removed then: until the answer is safe,
    // nobody would know of the file if the program ended.
    template <class Body>
    static auto untilAnswered(Body &&body)
    {
        struct Notes {
            const std::shared_ptr<QList<std::shared_ptr<OrderNote>>> all = std::make_shared<QList<std::shared_ptr<OrderNote>>>();
            ~Notes()
            {
                for (const std::shared_ptr<OrderNote> &note : *all)
                    note->remove();
            }
        } notes;
        return answering.with(notes.all, std::forward<Body>(body));
    }
    static void handOver(const std::shared_ptr<OrderNote> &note); // by the work that the call waited for

    // Whether an earlier run of the program has left one for the file. It is told only once.
    static bool takeLeft(const QString &file);

private:
    static const Bound<std::shared_ptr<QList<std::shared_ptr<OrderNote>>>> answering;

    const QString path_;
    Descriptor held_;
};
