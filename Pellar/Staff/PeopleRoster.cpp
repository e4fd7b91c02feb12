#include "Staff/PeopleRoster.h"

#include "Platform/Failure.h"
#include "Platform/MainThread.h"
#include "Shared/FormTexts.h"
#include "Staff/Typed.h"

static constexpr auto nameNeeded = "A human needs a name.";

PeopleRoster::PeopleRoster(const Workspace &workspace) :
    Roster(workspace, [this] {
        return [this, found = People::discover()] {
            set_people(found.people);
            showProblems(found.problems);
        };
    })
{
}

std::optional<Person> PeopleRoster::person(const QString &handle) const
{
    const auto found = std::ranges::find(people(), handle, &Person::handle);
    return found == people().end() ? std::nullopt : std::optional(*found);
}

void PeopleRoster::add(
    const QString &name, const QString &handle, const QString &role, const QString &whenToAsk, bool isAskable, Outcome *outcome)
{
    const auto create = [=] {
        const QString clean = Typed::name(name, nameNeeded);
        return People::create({.name = clean,
                                  .handle = Typed::handleFor(clean, handle, "human"),
                                  .role = Typed::line(role),
                                  .description = Typed::line(whenToAsk),
                                  .isAskable = isAskable},
            People::folder());
    };
    Roster::change(create, outcome);
}

void PeopleRoster::change(
    const Person &person, const QString &name, const QString &role, const QString &whenToAsk, bool isAskable, Outcome *outcome)
{
    const auto write = [=] {
        return People::change(person,
            {.name = Typed::changed(Typed::name(name, nameNeeded), person.name),
                .role = Typed::changed(Typed::line(role), person.role),
                .description = Typed::changed(Typed::line(whenToAsk), person.description),
                .isAskable = isAskable == person.isAskable ? std::nullopt : std::optional(isAskable)});
    };
    Roster::change(write, outcome);
}

void PeopleRoster::remove(const Person &person, Outcome *outcome)
{
    const auto remove = [person, workspace = workspace()] {
        if (person.isYou)
            throw Failure("Your own record can't be removed.");
        People::remove(person, true);
        MainThread::later([=] { FormTexts::shared().forget("Human/" + person.handle, workspace); });
    };
    Roster::change(remove, outcome);
}
