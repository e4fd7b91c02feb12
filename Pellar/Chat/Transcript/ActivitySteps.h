#pragma once

#include "Chat/Transcript/ChatLine.h"
#include "Platform/Rows.h"

// A step of an activity as its row shows it.
struct ActivityStep {
    Q_GADGET
    FIELD(int, id)
    FIELD(LiveItem, entry)
    FIELD(QString, symbol)
    FIELD(QString, label)
    FIELD(QString, detail)
    OPTIONAL_FIELD(MadeFile, file) // a picture, film or sound that it names
    FIELD(bool, hasMore) // the row can be opened
public:
    explicit ActivityStep(const LiveItem &entry = {}, const std::optional<MadeFile> &file = {});
    bool operator==(const ActivityStep &) const = default;
};

// The steps of an activity, for a list that grows while the agent works.
class ActivitySteps : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ChatActivity activity READ activity WRITE setActivity)
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)

public:
    using QObject::QObject;

    const ChatActivity &activity() const { return activity_; }
    void setActivity(const ChatActivity &activity);
    Rows<ActivityStep, &ActivityStep::id> *rows() { return &rows_; }

private:
    ChatActivity activity_;
    Rows<ActivityStep, &ActivityStep::id> rows_;
};
