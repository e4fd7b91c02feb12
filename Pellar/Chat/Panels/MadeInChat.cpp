#include "Chat/Panels/MadeInChat.h"

QList<MadeRow> MadeRow::of(const QList<MadeListing> &listed)
{
    QList<MadeRow> rows;
    for (const MadeListing &each : listed) {
        if (each.creation)
            rows.append({.id = each.id, .listing = each});
        else if (!rows.isEmpty() && rows.last().files.size() == 1)
            rows.last().files.append(each.made);
        else
            rows.append({.id = each.id, .files = {each.made}});
    }
    return rows;
}

MadeInChat::MadeInChat(QObject *parent) : QObject(parent)
{
    connect(this, &MadeInChat::shelfChanged, this, &MadeInChat::read);
    connect(this, &MadeInChat::ageChanged, this, &MadeInChat::read);
}

void MadeInChat::setChat(Conversation *chat)
{
    if (chat_ == chat)
        return;
    if (chat_)
        chat_->transcript().disconnect(this);
    if (artifacts_)
        artifacts_->disconnect(this);
    artifacts_ = nullptr;
    chat_ = chat;
    rows_.show({});
    set_isRead(false);
    if (chat)
        connect(&chat->transcript(), &ChatTranscript::madeChanged, this, &MadeInChat::read);
    emit chatChanged();
    read();
}

void MadeInChat::read()
{
    if (!chat_) {
        reading_ = {};
        show({});
        return;
    }
    const auto look = [entries = chat_->transcript().entries(), folder = chat_->transcript().folder(), shelf = shelf(), age = age(),
                          known = artifacts_ ? artifacts_->items() : QList<Artifact>()] {
        QList<MadeByStep> made = MadeFiles::latest(entries, folder);
        const QStringList worked = ChatTurns::creations(entries);
        Read read{.count = int(made.size()), .hasCreations = !worked.isEmpty()};
        if (shelf == MadeShelf::All) {
            read.rows = MadeRow::of(MadeListing::listed(made, worked, folder, known, age));
            return read;
        }
        made.removeIf([&](const MadeByStep &each) { return each.shelf() != shelf; });
        read.rows = MadeRow::of(MadeListing::listed(made, {}, folder, {}, age));
        return read;
    };
    reading_ = Errand(look, [this](std::future<Read> found) { show(found.get()); });
}

void MadeInChat::show(const Read &read)
{
    rows_.show(read.rows);
    set_count(read.count);
    set_isRead(true);
    if (artifacts_ || !chat_ || (read.count == 0 && !read.hasCreations))
        return;
    artifacts_ = chat_->made()->artifacts();
    connect(artifacts_, &Artifacts::itemsChanged, this, &MadeInChat::read);
    if (!artifacts_->items().isEmpty())
        this->read();
}
