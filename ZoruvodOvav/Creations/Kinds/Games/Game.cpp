#include "Creations/Kinds/Games/Game.h"

#include "Creations/Services.h"
#include "Platform/Json.h"

using namespace std::chrono_literals;

// Starts the game as a player does and lets time pass in it, which takes the page a moment.
static const char *const playing = R"(const game = window.game;
if (!game || typeof game.advance !== 'function') return JSON.stringify({ problem: 'no game' });
await Promise.race([game.ready, new Promise((done) => setTimeout(done, 8000))]);
game.advance(30);
const before = game.state && game.state.screen;
game.advance(2, ['start']);
game.advance(1);
const started = game.state && game.state.screen;
game.advance(600);
return JSON.stringify({ before: before ?? null, started: started ?? null, after: (game.state && game.state.screen) ?? null, error: game.error ? String(game.error.message || game.error) : null });)";

QStringList Game::plays(const StageCheck &check, const Creation &creation)
{
    try {
        const QUrl address = Services::pageOf(creation.folder + '/' + check.paths.first(), creation);
        PagePicture page(1280, address, true);
        page.scriptTimeout = 45s;
        try {
            return problems(page.take(address, playing, {}, 30s));
        } catch (const Failure &failure) {
            return {"The game's page couldn't be loaded: " + failure.message() +
                (page.webView.isStuck() ? " It's in a loop that never ends." : "")};
        }
    } catch (const Failure &failure) {
        return {failure.message()};
    }
}

static QStringList playProblems(const Json &play)
{
    QStringList problems;
    if (const std::optional<QString> error = JsonObject::text(play, "error"))
        problems.append("The game stopped with an error while it was played: " + *error);
    const std::optional<QString> before = JsonObject::text(play, "before");
    if (!before)
        problems.append("The game's state needs a “screen” that says where it is: 'title', then 'playing', and so on.");
    else if (JsonObject::text(play, "started") == before)
        problems.append("Pressing start on the “" + *before + "” screen didn't start the game: state.screen was still “" + *before +
            "”. The action “start” has to begin it.");
    return problems;
}

QStringList Game::problems(const PagePicture::Result &play)
{
    QStringList problems;
    if (play.status >= 400)
        problems.append("The game's page answered " + QString::number(play.status) + ": it needs an index.html.");
    if (play.scriptProblem)
        problems.append("The game couldn't be played: " + *play.scriptProblem);
    const Json said = JsonText::read(play.returned.value_or("").toUtf8()).value_or(Json());
    if (JsonObject::member(said, "problem"))
        problems.append("The page has no game to play: main.js has to make one with the kit's createGame (which sets window.game). If the "
                        "page logged an error, that's why.");
    else if (!play.scriptProblem)
        problems += playProblems(said);
    if (!play.errors.isEmpty())
        problems.append("The page logged errors:\n  " + play.errors.mid(0, 6).join("\n  "));
    return problems;
}
