/* Follows the game through its small steps, takes some of them itself, and takes the place of others. */
#include "zarn.h"

static u32 calls[25];
#define COUNT(step, section, address) \
    HOOK(section, address) void count_##step(void) { ++calls[step]; }

COUNT(0, MAIN, 0x800E6AE8)  /* one that returns at once */
COUNT(1, MAIN, 0x80096C28)  /* chunk_directory_open */
COUNT(2, MAIN, 0x80096BBC)  /* chunk_directory_rebase */
COUNT(3, MAIN, 0x80096B00)  /* chunk_find */
COUNT(4, MAIN, 0x80096B5C)  /* chunk_get */
COUNT(5, MAIN, 0x80096734)  /* rebase_model_display_list */
COUNT(6, MAIN, 0x80096A00)  /* rebase_texture_load_list */
COUNT(7, MAIN, 0x800966D8)  /* mirror_vertex_texcoords */
COUNT(8, BOOT, 0x80002598)  /* rom_lock_acquire */
COUNT(9, BOOT, 0x8000262C)  /* rom_lock_release */
COUNT(10, BOOT, 0x80004AFC) /* lzss_decode_rom */
COUNT(11, BOOT, 0x80004A10) /* lzss_refill */
COUNT(12, BOOT, 0x80003C3C) /* format_float_text */
COUNT(13, BOOT, 0x80004674) /* round_float_text */
COUNT(14, BOOT, 0x80000D6C) /* scheduler_append_task */
COUNT(15, BOOT, 0x80000FE8) /* scheduler_pick_tasks */
COUNT(16, BOOT, 0x80000E20) /* scheduler_start_rsp_task */
COUNT(17, BOOT, 0x80000C54) /* scheduler_task_complete */
COUNT(18, MAIN, 0x800D1248) /* car_scripted_motion_start */
COUNT(19, MAIN, 0x800BF01C) /* what is called with the places of sounds */
COUNT(20, MAIN, 0x800D52CC) /* and with their listeners */
COUNT(21, MAIN, 0x8009F058) /* draw_scene */
COUNT(22, MAIN, 0x8009DD88) /* draw_object */
COUNT(23, MAIN, 0x80090770) /* node_set_model */
COUNT(24, MAIN, 0x800B8810) /* set_menu_flag */

/* The mod's own functions stand where the game has routines that return at once. */
REPLACE(MAIN, 0x800E5C94) u32 calls_of(u32 step) { return calls[step]; }

/* Which files are used. */
static u8 used_files[256];
REPLACE(MAIN, 0x80096288) void follow_file(s32 resource, s32 first, s32 second)
{
    const u8* const number = (const u8*)0x80156D38 + 20 * resource + 6;
    if (resource >= 0) used_files[*number] = 1;
}
REPLACE(MAIN, 0x800E6274) u32 is_used(u32 file) { return used_files[file]; }

/* Where a car is lifted by a script, here it stands still. */
REPLACE(MAIN, 0x800D000C) void stand_still(s16* car) {}

REPLACE(BOOT, 0x80004878) char* append_short_exponent(char* end, s32 exponent, char letter)
{
    *end++ = '^';
    *end++ = (char)('0' + exponent);
    return end;
}

void return_at_once(void) GAME(MAIN, 0x800E6AE8);
s32 game_sprintf(char* text, const char* format, ...) GAME(BOOT, 0x80004990);
u32 rom_load_lzss(u32 place, void* data) GAME(BOOT, 0x80002660);
void car_scripted_motion_start(s16* car) GAME(MAIN, 0x800D1248);
void node_set_model(s16 node, s16 model) GAME(MAIN, 0x80090770);
void set_menu_flag(void) GAME(MAIN, 0x800B8810);

struct Chunk {
    char tag[4];
    const void* data;
    u32 length;
};
struct ChunkFile {
    struct Chunk* chunks;
    s32 count;
};
void chunk_directory_open(u32* directory, struct ChunkFile* file) GAME(MAIN, 0x80096C28);
struct ChunkFile* chunk_directory_rebase(u32* directory, struct ChunkFile* before, u32 distance) GAME(MAIN, 0x80096BBC);
const char* chunk_get(u32* directory, u32 tag, u32* length) GAME(MAIN, 0x80096B5C);

/* Finds what the mod has in its own file, which moves by nothing. */
static const char* find_word(u32* length)
{
    static struct Chunk chunks[] = {{"NONE", 0, 0}, {"WORD", "word", 4}};
    static struct ChunkFile file = {chunks, 2};
    u32 directory[3];
    chunk_directory_open(directory, &file);
    chunk_directory_rebase(directory, &file, 0);
    return chunk_get(directory, 0x574F5244, length);
}

REPLACE(MAIN, 0x800E6AF0) const char* take_steps(void)
{
    static char text[64];
    const u32 behind_the_cartridge = 0x0FFF0000;
    s16* const car = (s16*)0x8014A250;
    u32 length;
    const char* const word = find_word(&length);
    return_at_once();
    node_set_model(598, 5);
    set_menu_flag();
    car[0x7C4 / 2] = -2;
    car_scripted_motion_start(car);
    const u32 unpacked = rom_load_lzss(behind_the_cartridge, text);
    game_sprintf(text, "%s %d %d %.1f %.1e", word, length, unpacked, 99.96, 9.96);
    return text;
}
