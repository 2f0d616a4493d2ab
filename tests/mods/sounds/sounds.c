/* Follows the game's sounds through its library, and brings one of its own. */
#include "zarn.h"

static u32 calls[30];
#define COUNT(step, address) \
    HOOK(BOOT, address) void count_##step(void) { ++calls[step]; }

COUNT(0, 0x8001A270)  /* start_note_voices */
COUNT(1, 0x80024988)  /* start_voice_macro */
COUNT(2, 0x80016CF0)  /* lookup_sample */
COUNT(3, 0x80016F80)  /* lookup_layer */
COUNT(4, 0x80017040)  /* lookup_sfx */
COUNT(5, 0x8001EDF4)  /* lookup_handle_voice */
COUNT(6, 0x80020610)  /* set_channel_controller */
COUNT(7, 0x80020820)  /* reset_channel_controllers */
COUNT(8, 0x80020F4C)  /* set_channel_last_key */
COUNT(9, 0x80020FDC)  /* set_channel_portamento_flag */
COUNT(10, 0x80021028) /* get_channel_portamento_flag */
COUNT(11, 0x8001467C) /* hw_voice_is_active */
COUNT(12, 0x800146B4) /* hw_voice_setup_sample */
COUNT(13, 0x8001489C) /* hw_voice_release_fast */
COUNT(14, 0x800148F8) /* hw_voice_set_envelope */
COUNT(15, 0x800149BC) /* hw_voice_trigger */
COUNT(16, 0x800149DC) /* hw_voice_release_gate */
COUNT(17, 0x80014A0C) /* hw_voice_set_pitch */
COUNT(18, 0x80014A74) /* hw_voice_set_levels */
COUNT(19, 0x80014AF0) /* hw_voice_stop */
COUNT(20, 0x80014B3C) /* hw_voice_release */
COUNT(21, 0x80014C18) /* hw_voice_get_position */
COUNT(22, 0x80014BD8) /* sound_effect_install */
COUNT(23, 0x80014BF8) /* sound_effect_remove */
COUNT(24, 0x80019F48) /* start_layer */
COUNT(25, 0x80019ED0) /* legato_note_on */
COUNT(26, 0x80011C1C) /* hw_voice_reset */
COUNT(27, 0x80011C84) /* hw_voice_key_on */
COUNT(28, 0x80014C60) /* sample_buffer_wrap_copy */
COUNT(29, 0x80014624) /* synth_lock */

/* Routines that do nothing, by which the test reaches the mod. */
REPLACE(MAIN, 0x800C2418) u32 calls_of(u32 step) { return calls[step]; }

/* All voices fall silent. */
REPLACE(BOOT, 0x80014A74) void hw_voice_set_levels(u32 voice, s32 volume, s32 pan, s32 span, s32 send) {}

s32 register_macro(u16 id, const void* steps) GAME(BOOT, 0x8001671C);
s32 register_layer(u16 id, const void* entries, u16 count) GAME(BOOT, 0x80015A0C);
s32 register_sample_directory(void* directory, const void* samples) GAME(BOOT, 0x8001605C);
s32 use_sample(u16 id, void* directory) GAME(BOOT, 0x800162AC);
s32 register_sfx_directory(u16 group, u16 count, void* effects) GAME(BOOT, 0x800164D0);
u8* lookup_sfx(u16 id) GAME(BOOT, 0x80017040);
s32 sound_start_fx(u16 id, u8 volume, u8 pan) GAME(BOOT, 0x80020174);
void delay_line_init(u32 rate, u16 milliseconds) GAME(BOOT, 0x80010DD8);
void sound_install_aux_effect(const void* parameters) GAME(BOOT, 0x80020528);

static s16 wave[564];
static u32 samples[] = {0x30000000, 0, 0, 0x3C005622, 500, 0, 500, 0xFFFF0000};
static const u32 steps[] = {0x00300010, 0, 0x00000004, 0xFFFF0000}; /* starts the sample and waits */
static const u32 layers[] = {0x3000007F, 0x007F0000, 0x40000000};
static u32 effects[] = {0x30008063, 0xFFFF7F40, 0x3C000000}; /* the layers, as important as can be */

REPLACE(MAIN, 0x800C2420) s32 play_own_sound(void)
{
    static const u16 echo[19] = {100, 50, [9] = 0x4000, [13] = 0x0140};
    for (s32 i = 0; i < 564; ++i) wave[i] = i % 50 < 25 ? 4000 : -4000;
    register_macro(0x3000, steps);
    register_layer(0x8000 + 99, layers, 1);
    register_sample_directory(samples, wave);
    use_sample(0x3000, samples);
    register_sfx_directory(99, 1, effects);
    lookup_sfx(0x3000)[6] = 10;

    delay_line_init(22050, 100);
    sound_install_aux_effect(echo);
    return sound_start_fx(0x3000, 255, 255);
}

/* What the steps lack that nothing else has taken: a stream, and the end of the echo. */
s32 sound_stream_start(u8 priority, s16* ring, u32 length, u32 rate, u8 volume, u8 pan, u8 span, u8 send, void* fill, u32 user)
    GAME(BOOT, 0x8001C580);
void sound_remove_aux_effect(void) GAME(BOOT, 0x80020558);
void sound_stop_all(void) GAME(BOOT, 0x80020274);

static s32 fill(s16* first, u32 first_count, s16* second, u32 second_count, u32 user) { return 0; }

REPLACE(MAIN, 0x800C2428) s32 play_sequence(void)
{
    sound_remove_aux_effect();
    sound_stop_all();
    sound_stream_start(255, wave, 500, 22050, 127, 64, 0, 0, fill, 0);
    return start_sound_sequence(0, 1, 0, 0, 2, 39, 40);
}
