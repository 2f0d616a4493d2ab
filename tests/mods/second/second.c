/* Replaces the routine that the first mod hooks, and two that do nothing, by which the tests reach it. */
#include "zarn.h"

s32 twice(s32 value) IMPORT(first, twice);
void wave(void) IMPORT(absent, wave);
void shine(void) IMPORT(old, shine); /* which only a newer one has */
s32 of_the_cartridge(void) GAME(MAIN, 0x80092B90);

REPLACE(MAIN, 0x800B0EA0) u16 blend(s32 weight, u16 from, u16 to) { return twice(weight) + from - to; }

HOOK(MAIN, 0x800B0EA0) void before(s32 weight) { zarn_printf("second(%d) ", weight); }

HOOK_RETURN(MAIN, 0x800B0EA0) void after(void)
{
    of_the_cartridge(); /* which has a hook of its own */
    zarn_printf("second=%d ", zarnhook_get_return_u16());
}

CALLBACK(first, blended) void heard(s32 weight) { zarn_printf("second:%d ", weight); }
typedef struct {
    s32 times[30];
} Laps;

CALLBACK(first, finished) void add_up(Laps laps)
{
    s32 sum = 0;
    for (s32 i = 0; i < 30; ++i) sum += laps.times[i];
    zarn_printf("second=%d ", sum);
}

CALLBACK(absent, waved) void never_heard(void) { zarn_printf("absent "); }
CALLBACK(old, shone) void not_yet_heard(void) { shine(); }

static void print_and_free(char* text)
{
    zarn_printf("%s\n", text);
    zarn_free_config_string(text);
}

static const char* const volatile options[] = {"choice", "number", "switch", "text", "unknown"};
static const char* const volatile mods[] = {"first", "stranger", "absent", "old"};

REPLACE(MAIN, 0x800C2418) void ask_the_program(void)
{
    for (s32 i = 0; i < 5; ++i) {
        zarn_printf("%d %.1f ", zarn_get_config_u32(options[i]), zarn_get_config_double(options[i]));
        print_and_free(zarn_get_config_string(options[i]));
    }
    for (s32 i = 0; i < 4; ++i) zarn_printf("%d ", zarn_is_dependency_met(mods[i]));
    u32 major, minor, patch;
    zarn_get_mod_version(&major, &minor, &patch);
    zarn_printf("%d.%d.%d\n", major, minor, patch);
    zarn_change_save_file("extra");
    print_and_free(zarn_get_save_file_path());
    print_and_free(zarn_get_mod_folder_path());
    print_and_free(zarn_get_mod_file_path());
}

REPLACE(MAIN, 0x800C2420) void call_the_absent(void) { wave(); }

REPLACE(MAIN, 0x800FD014) void call_the_replacement(void) { zarn_printf("%d", blend(4, 1, 10)); }
