/*
 * Breaks the starter game in one place at a time, has it played, and compares the problems that
 * come back. Each test works on its own copy of the starter, and the services are stopped when the
 * fixture goes.
 */
#include "Creations/Kinds/Games/Game.h"
#include "Creations/Services.h"
#include "FolderTest.h"
#include "Platform/ThisProgram.h"
#include "Wait.h"

class GameOf : public FolderTest {
protected:
    GameOf() { Files::copy(ThisProgram::resource("library/game/starter"), folder.path()); }
    ~GameOf() override { Services::stopAll(); }

    // What is wrong once this is changed in the starting game.
    QString changed(const QByteArray &from, const QByteArray &to) const
    {
        // Read from the library and not from the folder, so a change never builds on the one
        // before. Only main.js is put back, though.
        const QByteArray starter = *Files::read(ThisProgram::resource("library/game/starter/game/main.js"));
        // Without this a text that has left the starter would replace nothing, and the game would
        // be played unchanged.
        EXPECT_TRUE(starter.contains(from));
        write("game/main.js", QByteArray(starter).replace(from, to));
        return awaited([&] { return Game::plays({.paths = {"game"}}, {.folder = folder.path()}); }).join('|');
    }
};

TEST_F(GameOf, IsPlayedAndSentBackWithWhatStopsIt)
{
    EXPECT_EQ(changed("", ""), "");
    EXPECT_EQ(changed("state.stars.push", "state.stones.push"),
        "The game stopped with an error while it was played: Cannot read properties of undefined (reading 'push')|The page logged errors:\n"
        "  Cannot read properties of undefined (reading 'push') (main.js:27)");
    EXPECT_TRUE(changed("${state.score} caught · ", "${palette} caught · ").contains("palette is not defined")); // though nobody looks
    EXPECT_EQ(changed("input.pressed('start')", "input.pressed('begin')"),
        "Pressing start on the “title” screen didn't start the game: state.screen was still “title”. The action “start” has to begin it.");
    EXPECT_TRUE(changed("createGame(", "({}, ").startsWith("The page has no game to play: "));
    // This has to come last, since changed() doesn't restore index.html.
    QFile::remove(folder.filePath("game/index.html"));
    EXPECT_TRUE(changed("", "").startsWith("The game's page answered 404: it needs an index.html.|The page has no game to play: "));
}
