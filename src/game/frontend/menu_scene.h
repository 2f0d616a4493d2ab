// What a screen puts into the scene: the plates of its rows, and around their column what all screens have. That is the plate of
// the title, a cursor, and two buttons with a word for what each does.
#pragma once

#include "game/menus/column.h"

#include <algorithm>
#include <array>

namespace game::frontend {

enum Fixture : s32 { TitlePlate, CursorItem, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem, fixture_count };

// As they stand among a screen's items.
using FixtureOrder = std::array<Fixture, fixture_count>;
constexpr FixtureOrder usual_order{TitlePlate, CursorItem, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem};

struct FixtureImages {
    Text title, cursor, first_button, second_button;
};

struct FixturePlaces {
    f32 tilt, first_y, first_button_x, first_word_turn, first_word_x, second_y, second_button_x, second_word_x;
};

// The same, of a screen that has one height for both buttons.
struct HintRow {
    f32 tilt, y, first_button_x, first_word_turn, first_word_x, second_button_x, second_word_x;

    FixturePlaces places() const
    {
        return {tilt, y, first_button_x, first_word_turn, first_word_x, y, second_button_x, second_word_x};
    }
};

// Of a screen on which each player has a view.
struct ViewHints {
    f32 tilt, first_button_x, y_of_several;
    GAP(0x0C, 0x10)
    f32 y_of_one;
    GAP(0x14, 0x18)
    f32 first_word_turn, first_word_x, second_button_x, second_word_x;

    FixturePlaces places() const;
};

constexpr f32 usual_title_y = 115;
void place_fixture(MenuItem& item, Fixture which, const FixtureImages& images, const FixturePlaces& at, f32 title_y);

template <class Item> void place_fixtures(Item* first, const FixtureImages& images, const FixturePlaces& at,
                                          f32 title_y = usual_title_y, const FixtureOrder& order = usual_order)
{
    for (const Fixture fixture : order) place_fixture(*first++, fixture, images, at, title_y);
}

// Of a column that is short enough to stand still.
struct ColumnLayout {
    f32 scale, spacing, x, top, depth, cursor_depth;
};

// Of a screen with one view.
template <class Item, std::size_t count> struct MenuScene {
    const Global<Item[count]>& items;
    const Global<SceneState>& state;
    ItemModels models;
    FixtureImages images;
    s32 first_fixture;
    FixtureOrder order = usual_order;

    Item& operator[](Fixture fixture) const
    {
        return items[first_fixture + (std::ranges::find(order, fixture) - order.begin())];
    }

    void build(const FixturePlaces& at) const
    {
        for (MenuItem& item : items) create_item(item, models);
        place_fixtures(&items[first_fixture], images, at, usual_title_y, order);
        state->is_built = state->snaps = 1;
        views_reset_all();
    }

    void remove() const
    {
        for (MenuItem& item : items) free_item(item);
        state->is_built = 0;
    }
};

}
