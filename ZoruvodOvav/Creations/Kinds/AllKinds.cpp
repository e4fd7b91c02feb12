/*
 * Leads from the word in a stage's line to the code that carries it out. Both functions look the
 * word up in a constant table that is built on the first call and kept until the program ends. An
 * unknown word gives a null pointer from either one, so callers have to test the result before
 * they use it. A new check or step needs a row here, and its word has to be spelled as the stage's
 * line has it.
 */
#include "Creations/Kinds/AllKinds.h"

#include "Creations/Kinds/Apps/Apps.h"
#include "Creations/Kinds/Audio/Audio.h"
#include "Creations/Kinds/Brands/Brand.h"
#include "Creations/Kinds/Comics/Comic.h"
#include "Creations/Kinds/Connectors/ConnectorKit.h"
#include "Creations/Kinds/Deck/Deck.h"
#include "Creations/Kinds/DeepDive/DeepDive.h"
#include "Creations/Kinds/Films/Film.h"
#include "Creations/Kinds/Finished/Finished.h"
#include "Creations/Kinds/Games/Game.h"
#include "Creations/Kinds/Packages/PackageKit.h"
#include "Creations/Kinds/Report/Report.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Creations/Kinds/Shared/SharedSteps.h"
#include "Creations/Kinds/Table/Table.h"

#include <algorithm>

// The words of all checks, with what their lines hold and demand, stand in Records/StageCheck.cpp.
AllKinds::Check AllKinds::check(const QString &word)
{
    // Each word has to be unique: of two rows with the same word, QHash would keep the later one
    // without a warning.
    static const QHash<QString, Check> checks{
        // Any kind
        {"json", SharedChecks::json},
        {"links", SharedChecks::links},
        {"checklist", SharedChecks::checklist},
        {"words", SharedChecks::words},
        {"sections", SharedChecks::sections},
        {"listed", SharedChecks::listed},
        {"routes", SharedChecks::routes},
        {"filled", SharedChecks::filled},
        {"run", SharedChecks::run},
        // Apps
        {"app", Apps::app},
        {"shown", Apps::shown},
        {"used", Apps::used},
        // Audio pieces
        {"audio", Audio::audio},
        {"recorded", Audio::recorded},
        // Brands
        {"brand", Brand::brand},
        // Comics
        {"comic", Comic::comic},
        {"lettered", Comic::lettered},
        // Connectors
        {"connector", ConnectorKit::connector},
        {"serves", ConnectorKit::serves},
        // Deep dives
        {"planned", DeepDive::checkPlan},
        {"dived", DeepDive::checkBundle},
        // Films
        {"film", Film::film},
        {"filmed", Film::filmed},
        // Games
        {"plays", Game::plays},
        // Packages
        {"package", PackageKit::package},
        {"packaged", PackageKit::packaged},
        // Presentations
        {"slides", Deck::checkOutline},
        {"deck", Deck::checkSlides},
        // Reports
        {"research", Report::checkResearch},
        {"cited", Report::checkCitations},
        // Skills and blueprints
        {"skill", ExtensionKit::checkSkill},
        {"blueprint", ExtensionKit::checkBlueprint},
        // Tables
        {"table", Table::check},
    };
    // For a word without a row, value() returns a default Check, which is a null function pointer.
    return checks.value(word);
}

// The pointer leads into the static list, which doesn't change, so it stays valid and the caller
// must not delete it.
const AllKinds::Step *AllKinds::step(const QString &word)
{
    // Rows in plain braces fill word, paths, work and makesFile in that order; rows that skip a
    // field name the ones they set. The install rows leave work null and set installs instead, so
    // installs has to be looked at before work is called. The path counts of the finished files
    // agree with those in Finished::build: three for xlsx and record, two for the others. A change
    // to one needs the same change in the other.
    static const QList<Step> steps{
        // Any kind
        {"embed", 2, SharedSteps::embed},
        {"draw", 1, SharedSteps::draw},
        // Finished files
        {"typeset", 2, Finished::typeset, true},
        {"docx", 2, Finished::docx, true},
        {"bind", 2, Finished::bind, true},
        {"xlsx", 3, Finished::xlsx, true},
        {"icon", 2, Finished::icon, true},
        {"record", 3, Finished::record, true},
        // Skills and blueprints
        {.word = "install-skill", .paths = 1, .installs = ExtensionKit::Kind::Skill},
        {.word = "install-blueprint", .paths = 1, .installs = ExtensionKit::Kind::Blueprint},
        // Audio pieces
        {"mix", 3, Audio::mix},
        // Brands
        {"tokens", 2, Brand::tokens},
        // Connectors
        {.word = "install", .paths = 1, .installs = ExtensionKit::Kind::Connector},
        // Deep dives
        {.word = "inventory", .paths = 2, .work = DeepDive::takeInventory, .renew = DeepDive::renewInventory},
        {"bibliography", 2, DeepDive::listSources},
        {.word = "digest", .paths = 3, .work = DeepDive::digest, .makes = 1},
        // Films
        {"join", 3, Film::join},
        // Presentations
        {"pdf", 2, Deck::makePDF},
        // Reports
        {"cite", 2, Report::cite},
    };
    // Goes through the list from the top, so the first row with the word would win if there were
    // two.
    const auto found = std::ranges::find_if(steps, [&](const Step &step) { return word == step.word; });
    return found == steps.end() ? nullptr : &*found;
}
