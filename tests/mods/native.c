/* A library that a manifest can name, and the code of an offline mod with one function, one import, one call into the game
   and one event. */
#include <stdint.h>
#include <stdlib.h>

typedef void Function(uint8_t* memory, uint64_t* registers);
enum { V0 = 2, A0 = 4 };

#if API_VERSION
uint32_t zarn_api_version = API_VERSION;
#endif

void triple(uint8_t* memory, uint64_t* registers)
{
    if (!memory) abort(); /* so it uses the C library, whose functions are not its own */
    registers[V0] = 3 * registers[A0];
}

/* The program fills these. */
Function *imported_funcs[1], *reference_symbol_funcs[1];
uint32_t base_event_index, section_addresses[1];
const uint32_t* reference_section_addresses;
void (*zarn_trigger_event)(uint8_t* memory, uint64_t* registers, uint32_t event);
Function* (*get_function)(uint32_t address);
void (*cop0_status_write)(uint64_t* registers, uint32_t value);
int64_t (*cop0_status_read)(uint64_t* registers);
void (*switch_error)(const char* function, uint32_t address, uint32_t table);
void (*do_break)(uint32_t address);

void mod_func_0(uint8_t* memory, uint64_t* registers)
{
    zarn_trigger_event(memory, registers, base_event_index);
    imported_funcs[0](memory, registers);
    const uint64_t imported = registers[V0];
    reference_symbol_funcs[0](memory, registers);
    registers[V0] += imported + section_addresses[0];
}
