/*
 * Turns folders with a PERSON.md into people and back. read does the work for one folder; discover
 * and named hand it to RecordFile to use on a workspace's people. create and change write the file
 * and then read it again, so their result is what the disk holds. The folder's name is the handle,
 * and a workspace's agents and teams lie beside its people.
 */
#include "Records/Person.h"

#include "Formats/Discard.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Records/Agent.h"
#include "Records/RecordFile.h"
#include "Records/Workspace.h"

#include <QFileInfo>
#include <QUuid>
#include <algorithm>

QString People::folder()
{
    return Workspaces::current().folder + "/people";
}

static QString newID()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

// A "contact" setting that is missing or is plain text gives no contacts, and a label without a
// value is dropped.
static QList<PersonContact> contactsOf(const Frontmatter &record)
{
    const Frontmatter::Value value = record.fields.value("contact");
    QList<PersonContact> contacts;
    if (const Frontmatter::Map *written = std::get_if<Frontmatter::Map>(&value))
        for (const auto &[label, contact] : written->asKeyValueRange())
            if (!contact.isEmpty())
                contacts.append({.label = label.toLower(), .value = contact});
    // Labels are sorted after they are put in lower case, which may change their order. Two that
    // differ only in case, "Phone" and "phone", both stay.
    std::ranges::stable_sort(contacts, {}, &PersonContact::label);
    return contacts;
}

// Reading may also write: a record without an ID gets one in its file. The handle is taken from
// the folder and not from the record, so renaming the folder renames the person.
Person People::read(const QString &folder)
{
    const QString handle = QFileInfo(folder).fileName(), file = folder + "/PERSON.md";
    if (!Agents::isValid(handle))
        throw Failure(
            handle + ": a handle needs lowercase letters, numbers and single hyphens (" + PathPattern::abbreviated(folder) + ").");
    const std::optional<Frontmatter> record = RecordFile::read(file);
    if (!record)
        throw Failure(handle + ": PERSON.md can't be read, or has no frontmatter (the --- block with its settings).");
    // The two settings lean opposite ways: a person is the user only with a clear "true" or "yes",
    // but can be asked unless it says "false" or "no". A misspelt value therefore gives the same
    // as none.
    const auto isOneOf = [&](const char *key, const QStringList &words) { return words.contains(record->text(key).toLower()); };
    Person person{.id = record->text("id"),
        .handle = handle,
        .name = record->text("name"),
        .role = record->text("role"),
        .description = record->text("description"),
        .contacts = contactsOf(*record),
        .notes = RecordFile::withoutComments(record->body),
        .isYou = isOneOf("you", {"true", "yes"}),
        .file = file,
        .isAskable = !isOneOf("askable", {"false", "no"})};
    if (person.name.isEmpty())
        person.name = handle;
    // The ID is written back so that later reads find the same one. While the file can't be
    // written, each read makes a new one.
    if (person.id.isEmpty()) {
        person.id = newID();
        try {
            Frontmatter::set("id", Frontmatter::line("id", person.id), file);
        } catch (const Failure &) {
            // It gets one when the file can be written again.
        }
    }
    return person;
}

PeopleCatalog People::discover(const QString &folder)
{
    PeopleCatalog catalog;
    catalog.people = RecordFile::all(folder, "PERSON.md", read, catalog.problems);
    // The partition is stable, so the others keep their order behind the user. The function you
    // relies on this and looks at the first person alone.
    std::ranges::stable_partition(catalog.people, &Person::isYou);
    return catalog;
}

std::optional<Person> People::named(const QString &handle, const QString &folder)
{
    return RecordFile::named(RecordFile::handleIn(handle), folder, read);
}

std::optional<Person> People::you(const QString &folder)
{
    const QList<Person> people = discover(folder).people;
    return !people.isEmpty() && people.first().isYou ? std::optional(people.first()) : std::nullopt;
}

// The checks come before the first write, so a refused person leaves nothing on disk.
Person People::create(const New &wanted, const QString &folder)
{
    // The workspace is the folder above the one for people, which is how the agents and teams are
    // found below.
    const QString mention = "@" + wanted.handle, own = folder + '/' + wanted.handle, workspace = QFileInfo(folder).path();
    if (!Agents::isValid(wanted.handle))
        throw Failure(mention + " can't be a handle: use lowercase letters, numbers and single hyphens.");
    if (QFileInfo::exists(own + "/PERSON.md"))
        throw Failure("There's already a person called " + mention + ".");
    // Agents, people and teams are all called by "@" and a handle, so one handle must not stand
    // for two of them.
    if (QFileInfo::exists(workspace + "/agents/" + wanted.handle + "/AGENT.md"))
        throw Failure(mention + " is an agent's handle: a person needs another.");
    if (QFileInfo::exists(workspace + "/teams/" + wanted.handle + "/TEAM.md"))
        throw Failure(mention + " is a team's handle: a person needs another.");
    if (wanted.isYou && you(folder))
        throw Failure("You already have a record here.");

    QStringList lines{"---"};
    lines += Frontmatter::line("id", newID());
    lines += Frontmatter::line("name", wanted.name);
    lines += Frontmatter::line("role", wanted.role);
    lines += Frontmatter::line("description", wanted.description);
    // These two are written only when they differ from what read assumes without them.
    if (wanted.isYou)
        lines += "you: true";
    if (!wanted.isAskable)
        lines += "askable: false";
    // The heading is the first item, so a size above 1 means that at least one contact has a
    // value; otherwise no bare "contact:" is written. Colons are taken out of labels because a
    // colon separates key and value: "phone:" becomes "phone".
    QStringList contacts{"contact:"};
    for (const PersonContact &contact : wanted.contacts)
        if (!contact.value.isEmpty())
            contacts += Frontmatter::line("  " + Frontmatter::written(QString(contact.label).remove(':')), contact.value);
    if (contacts.size() > 1)
        lines += contacts;
    lines += "---";
    lines += RecordFile::hint({
        "Notes for agents about working with " + Frontmatter::oneLine(wanted.name) + " go here: their time zone, what they decide,",
        "how they like to be asked. They're added to sessions' instructions with the settings",
        "above. This comment isn't.",
    });
    // The folder must be there before the file is written into it.
    Files::makeFolder(own);
    Files::write(own + "/PERSON.md", lines.join('\n').toUtf8());
    return read(own);
}

// Absent values are passed on as absent and leave their settings alone.
Person People::change(const Person &person, const Change &change)
{
    std::optional<QStringList> askable;
    // Three cases: absent changes nothing, false writes the line, and true gives an empty list,
    // since a record without the line is askable already.
    if (change.isAskable)
        askable = *change.isAskable ? QStringList() : QStringList{"askable: false"};
    Frontmatter::change({{"name", change.name}, {"role", change.role}, {"description", change.description}, {"askable", askable}},
        change.notes, person.file);
    return read(QFileInfo(person.file).path());
}

// The person's whole folder goes, with whatever else lies in it beside PERSON.md.
void People::remove(const Person &person, bool trashes)
{
    Discard::item(QFileInfo(person.file).path(), trashes);
}

void People::copyYou(const QString &from, const QString &to)
{
    const std::optional<Person> person = you(from);
    // The person is tested first because the other checks need its handle. A user's record already
    // in the other workspace wins, whatever its handle.
    if (!person || you(to) || QFileInfo::exists(to + '/' + person->handle + "/PERSON.md") ||
        QFileInfo::exists(QFileInfo(to).path() + "/agents/" + person->handle + "/AGENT.md"))
        return;
    try {
        Files::makeFolder(to);
        // The whole folder is copied, so an ID written in the record is the same in both
        // workspaces.
        Files::copy(from + '/' + person->handle, to + '/' + person->handle);
    } catch (const Failure &) {
        // The user can say who they are here too.
    }
}
