// The console with the game's code loaded. Routines that only the cartridge has are modelled by the tests that need them.
#pragma once

#include "game/library/vector.h"
#include "game/text/text_layer.h"
#include "tests/system.h"

#include <map>
#include <string>

// Heads the body of a routine that stands in for one of the game's, as model_NAME.
#define MODEL(address, result, name)            \
    extern decltype(::game::name) model_##name; \
    GAME_ROUTINE(address, result, model_##name)

class Game : public System {
protected:
    void SetUp() override;
    void TearDown() override;

    // Gives a routine the body of another, for this test.
    void model(const RoutineBase& routine, const RoutineBase& body) { models.try_emplace(&routine, routine, body.entry); }

    // Takes the models away that all tests have, so that the routines do their own work.
    void use(const auto&... routines) { (models.erase(&routines), ...); }

private:
    std::map<const RoutineBase*, Instead> models;
};

const game::Text first_text{free_memory + 0x10000}, second_text{free_memory + 0x20000};

game::Text put(game::Text place, const std::string& bytes);
std::string pairs(const std::string& text);  // with two bytes for each character

inline std::string get(game::Text text)
{
    std::string bytes;
    for (s32 i = 0; i < game::text_byte_size(text, game::whole_text) - 1; ++i) bytes += char(text[i]);
    return bytes;
}

// Every character is 5 pixels wide and 1 apart, a line 12 high.
void make_font();

// What reached the screen: "text@x,y " for each text, and "<colour>" for each change.
inline std::string drawn;
