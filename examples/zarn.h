/* What a mod in C needs to reach the game, the program and other mods. README.md beside it shows how. */
#pragma once

typedef unsigned char u8;
typedef signed char s8;
typedef unsigned short u16;
typedef short s16;
typedef unsigned u32;
typedef int s32;
typedef unsigned long long u64;
typedef long long s64;
typedef float f32;
typedef double f64;

/* Behind the declaration of a function that lies outside the mod. A section is BOOT, MAIN, FRONT_END or BATTLE; a mod is the
   id of a dependency, PROGRAM or SELF. */
#define GAME(section, address) __asm__("game." #section "." #address)
#define IMPORT(mod, name) __asm__("import." #mod "." #name)
#define EVENT(name) __asm__("event." #name) /* a call triggers it */

/* Before the definition of one of the mod's functions. */
#define REPLACE(section, address) PURPOSE(".replace." #section "." #address)
#define HOOK(section, address) PURPOSE(".before." #section "." #address)
#define HOOK_RETURN(section, address) PURPOSE(".after." #section "." #address)
#define CALLBACK(mod, event) PURPOSE(".callback." #mod "." #event)
#define EXPORT PURPOSE(".export")
#define PURPOSE(name) __attribute__((section(name), used, noipa))

/* The program's functions. Texts that they give lie on the heap for mods, and are the mod's to free. */
#define FROM_PROGRAM(result, name, ...) result name(__VA_ARGS__) IMPORT(PROGRAM, name)

FROM_PROGRAM(s32, zarn_printf, const char* format, ...);
FROM_PROGRAM(void*, zarn_alloc, u32 size);
FROM_PROGRAM(void, zarn_free, void* data);

/* The mod's options, by their ids. A choice is its place in the list, a switch 0 or 1. */
FROM_PROGRAM(u32, zarn_get_config_u32, const char* option);
FROM_PROGRAM(f64, zarn_get_config_double, const char* option);
FROM_PROGRAM(char*, zarn_get_config_string, const char* option);
FROM_PROGRAM(void, zarn_free_config_string, char* text);

enum DependencyStatus { DEPENDENCY_MET, DEPENDENCY_NOT_DECLARED, DEPENDENCY_NOT_LOADED, DEPENDENCY_TOO_OLD };
FROM_PROGRAM(enum DependencyStatus, zarn_is_dependency_met, const char* mod);
FROM_PROGRAM(void, zarn_get_mod_version, u32* major, u32* minor, u32* patch);

/* The controller paks are then those of the mod's own folder, or of one in it: "hard/one" leads to its folder "hard". */
FROM_PROGRAM(void, zarn_change_save_file, const char* name);
FROM_PROGRAM(char*, zarn_get_save_file_path, void);
FROM_PROGRAM(char*, zarn_get_mod_folder_path, void);
FROM_PROGRAM(char*, zarn_get_mod_file_path, void);

FROM_PROGRAM(void, zarn_get_window_resolution, s32* width, s32* height);
FROM_PROGRAM(f32, zarn_get_target_aspect_ratio, f32 of_the_game);
FROM_PROGRAM(u32, dravik_get_game_frame_rate, void);

/* Routines of the game's sound whose addresses nobody knows. A sound is the handle that its start gives. A sequence plays up to
   four sounds one after the other, and must begin within so many seconds. */
FROM_PROGRAM(s32, sound_set_modulation, s32 sound, u16 value);
FROM_PROGRAM(s32, sound_set_reverb_send, s32 sound, u8 value);
FROM_PROGRAM(s32, start_sound_sequence, u8 priority, f32 seconds, s32 mode, u32 source, s32 count, ...);
FROM_PROGRAM(void, stop_all_voices, u8 spares_effects);

/* For HOOK_RETURN: what the routine returns. */
FROM_PROGRAM(s8, zarnhook_get_return_s8, void);
FROM_PROGRAM(u8, zarnhook_get_return_u8, void);
FROM_PROGRAM(s16, zarnhook_get_return_s16, void);
FROM_PROGRAM(u16, zarnhook_get_return_u16, void);
FROM_PROGRAM(s32, zarnhook_get_return_s32, void);
FROM_PROGRAM(u32, zarnhook_get_return_u32, void);
FROM_PROGRAM(s64, zarnhook_get_return_s64, void);
FROM_PROGRAM(u64, zarnhook_get_return_u64, void);
FROM_PROGRAM(void*, zarnhook_get_return_ptr, void);
FROM_PROGRAM(f32, zarnhook_get_return_float, void);
FROM_PROGRAM(f64, zarnhook_get_return_double, void);
