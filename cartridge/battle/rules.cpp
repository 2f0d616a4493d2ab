// How the weapons of a battle behave and sound, where they sit on the cars, and the names of what is seen of them.

#include "cartridge/battle/arms.h"
#include "cartridge/battle/glows.h"
#include "cartridge/cars/styles.h"
#include "cartridge/sound/effects.h"
#include "game/battle/ground_marks.h"
#include "game/battle/powers.h"
#include "game/battle/shots/casings.h"
#include "game/battle/shots/damage.h"
#include "game/battle/shots/firing.h"
#include "game/battle/shots/mounts.h"
#include "game/battle/shots/shot_looks.h"
#include "game/core/data/files.h"

namespace cartridge {

using namespace game;
using namespace battle;

// On its roof, or behind its seats where it has none.
static Vec3 perch_of(const Style& style)
{
    // The belt stands in for the missing roof; otherwise the weapon sits midway between the roof's
    // front and rear edges.
    if (style.extras & OpenSeats) return {0, style.body.belt + 0.3f, -3.6f};
    return {0, style.cabin.height + 0.1f, (style.cabin.roof_front + style.cabin.roof_rear) / 2};
}

static void put_places()
{
    // The ram is the one weapon whose place does not depend on the car's style, so it takes the
    // same point for all types.
    constexpr Vec3 before_nose{0, -0.6f, 8};
    // The first index is the weapon, the second the type of car. Apart from the ram, the weapons
    // share one perch on a given car.
    const auto places = room(weapon_places);
    for (s32 kind = 0; kind < weapon_models; ++kind)
        for (s32 type = 0; type < car_types; ++type)
            places[kind][type] = kind == weapon::ram ? before_nose : perch_of(styles[type]);

    // Offsets from the weapon's own foot, not from the car. Cannon and gun use the same constants
    // as the flashes in put_looks, so shot and flash stay together if a barrel changes.
    const auto mouths = room(muzzles);
    mouths[weapon::cannon] = cannon_mouth;
    mouths[weapon::machine_gun] = gun_mouth;
    mouths[weapon::grenade] = {0, 2.3f, 1.7f};
    mouths[weapon::mine] = {0, 1, 0};
    mouths[weapon::missile] = {0, 1.15f, 1};
    mouths[weapon::rocket] = {0, 0.85f, 1};
    mouths[weapon::pistol] = {0, 1.2f, 7};
    put(casing_offset, Vec3{-0.7f, 1, -0.5f});
}

// A weapon aims at the lowest place where a car can be hit, so its pitch must not waver much.
static void put_firing()
{
    using namespace sound;
    *room(aim_steps) = {.left = 0.012f, .right = 0.012f, .pitch = 0.003f};
    *room(yaw_spread) = {.range = 0.05f, .shift = 0.025f};
    *room(pitch_spread) = {.range = 0.02f, .shift = 0.005f};
    put(usual_cooldown, 0.25f);
    put(machine_gun_cooldown, 0.09f);
    put(grenade_seconds, 2.5f);
    // The order of the values decides which entry of the table gets which sound, so none may be
    // left out or swapped.
    put(shot_sounds, cannon_sound, gun_sound, throw_sound, throw_sound, launch_sound, -1, launch_sound, wave_sound, shot_sound);
    *room(casing_throw) = {.tilt_range = 0.5f, .least_tilt = -1, .life_range = 0.3f, .speed_share = 0.85f};
}

static void put_flight()
{
    *room(missile_turns) = {.right = -0.035f, .left = 0.035f, .up = 0.012f, .down = -0.012f};
    // These fields are set singly, which leaves any others as they are. The braced lists elsewhere
    // replace a whole structure, and a field they omit falls back to its default.
    FlightRules& flight = *room(flight_rules);
    flight.mine_speed_share = 0.95f;
    flight.mine_bounce = 0.5f;
    flight.grenade_bounce = 0.7f;
    flight.share_past_ram = 0.25f;
    // One value serves both fields, so the first step of a wave comes after the same thirtieth of
    // a second as those that follow.
    flight.wave_step_age = flight.wave_step_seconds = 1.0f / 30;
    *room(damage_rules) = {.share_past_shield = 0.25f,
                           .middle_wave_push = 0.75f,
                           .wave_lift = 90000,
                           .wave_force = 130000,
                           .splash_share_past_ram = 0.25f,
                           .ram_angle_for_splash = 0.8f,
                           .least_squared_way = 0.01f,
                           .ram_angle_for_shots = 0.8f};
    put_text(address_of(planted_mine_name).address, planted_mine);
}

static void put_powers()
{
    // Growth, loss and the first loss share this interval. As the amounts are 0.1 both ways, a
    // shield goes at the pace at which it comes.
    constexpr f32 step = 0.03f;
    *room(shield_rules) = {.spin = 0.04f,
                           .growth = 0.1f,
                           .growth_seconds = step,
                           .least_scale = 0.15f,
                           .loss = 0.1f,
                           .loss_seconds = step,
                           .first_loss_seconds = step};
    // A size of 1 leaves the shield as it was modelled, for all types of car alike.
    std::fill_n(&*room(shield_sizes), car_types, 1.0f);
    put(shield_colour, 0xFFFFFFFF);
    put(fade_in_seconds, 1.0f);
    // The steps climb from 24, nearly invisible, to 255, which is opaque and fills the last two
    // places.
    put(translucent_alphas, 24, 60, 100, 140, 180, 220, 255, 255);
}

static void put_looks()
{
    *room(flash_rules) = {.first_cannon_place = cannon_mouth,
                          .first_gun_place = gun_mouth,
                          .gun_place = gun_mouth,
                          .gun_seconds = 0.05f,
                          .least_gun_scales = {0.6f, 0.6f},
                          .cannon_place = cannon_mouth,
                          .smoke_step_seconds = 0.04f,
                          .cannon_seconds = 0.1f,
                          .first_smoke_seconds = 0.06f,
                          .least_cannon_scale = 1.4f};
    *room(shot_look_rules) = {.length_after_hit = 0.5f, .young_shell_length = 0.8f, .mine_tumble = 0.05f};
    *room(trail_rules) = {.fade_step = 0.02f,
                          .fading_life = 0.3f,
                          .interval = 0.02f,
                          .unused_half_height = 0.25f,
                          .rocket_half_height = 0.4f,
                          .interval_among_many = 0.04f,
                          .unused_life = 0.5f,
                          .first_interval = 0.02f,
                          .first_rocket_half_height = 0.25f,
                          .first_unused_half_height = 0.25f};
    // The last byte of these words is the alpha: B8 is 184 of 255, or 72 percent.
    put(trail_colours, 0xE8F4FFB8, 0xC8F080A0, 0xFFC8E8B8, 0xFFFFFFB8);
    put(flash_colour, 0xFFFFFFFF);
    put(impact_colour, 0xFFFFFFFF);
    put_text(address_of(impact_image_name).address, glare_image);

    put_text(address_of(ground_mark_image_name).address, "scorch");
    // The corners go round a square of 12 by 12 in order; swapping two neighbours would fold it
    // into a bow tie.
    put(first_ground_mark_corners, Vec3{-6, 0, 6}, Vec3{-6, 0, -6}, Vec3{6, 0, -6}, Vec3{6, 0, 6});
    // One dark colour with five alphas: 224 first, then 40, 88, 136 and 184 in steps of 48.
    put(ground_mark_colours, 0x100C0CE0, 0x100C0C28, 0x100C0C58, 0x100C0C88, 0x100C0CB8);
}

template <class Names> static void put_names(const Names& table, const auto& name_of)
{
    // The game's table sets how many names are asked for, so name_of needs an answer for each
    // number below its size. A table longer than shot_names or effect_names would read past their
    // ends.
    const auto names = room(table);
    for (u32 i = 0; i < table.size(); ++i) names[i] = free_text(name_of(s32(i)));
}

static File models()
{
    // Both calls enter images and models by name in one file, so a name used in both would replace
    // the earlier entry.
    ModelFile file;
    add_arms(file);
    add_glows(file);
    return file.write();
}

// Names reach the game from the same arrays and functions under which add_glows entered its models
// and images. Renaming one of them there therefore needs no change here.
static const Subject rules("battles", Section::Battle, [] {
    static const File contents = models();  // once: every test asks for a cartridge
    put_resource(file::battle_tracks, contents, cartridge::Bank::Models);
    put_names(shot_model_names, [](s32 i) { return shot_names[i]; });
    put_names(effect_model_names, [](s32 i) { return effect_names[i]; });
    // The remainder starts again with the first team's light should the table be longer than the
    // number of fighters.
    put_names(team_light_names, [](s32 i) { return team_light_name(i % most_fighters); });
    put_names(smoke_image_names, smoke_image_name);
    put_places();
    put_firing();
    put_flight();
    put_powers();
    put_looks();
});

}
