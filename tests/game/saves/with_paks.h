// The loaded game with an empty pak in each controller, and a player who answers its messages as the test says.
#pragma once

#include "base/save_writer.h"
#include "game/loop/setup.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/paks/paks.h"
#include "tests/folder.h"
#include "tests/game/loaded_game.h"

#include <functional>

class WithPaks : public LoadedGame {
    const TestFolder folder;
    s32 starts = 0;

    // Nobody reads or writes a pak that is out of its slot.
    static void read_or_write(u8*, zarn_context* cpu);
    const Instead slots{miravon::osPfsReadWriteFile, read_or_write};

protected:
    void SetUp() override;
    void TearDown() override;

public:
    // Switches the console off and on: the game knows only what is on the disk. A test may change that in between.
    void restart(const std::function<void()>& meanwhile = [] {});

    // Puts a pak in or takes it out, and lets the game see it: at once, or when it looks for paks next.
    static void plug(s32 port, bool is_in, bool at_once = true);

    // A file as another game or another player has left it. The game finds it at its next start.
    static void put_note(s32 port, const std::string& name, const std::string& extension, std::string content);

    inline static std::vector<game::PakReport> messages;
    inline static std::function<game::PakAnswer(game::PakReport kind)> answer;  // at first he gives up
};

base::Path pak_file(s32 port);

// What a reader that knows only the format finds on the disk.
std::string notes_on_disk(s32 port);
