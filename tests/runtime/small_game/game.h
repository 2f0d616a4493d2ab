/* A game as small as it can be. game.ld has the addresses of what is written in C++, in the program or in the test. */
void osCreateThread(void* thread, int id, void (*entry)(int), int argument, void* stack, int priority);
void osStartThread(void* thread);
void osCreateMesgQueue(void* queue, void* messages, int capacity);
int osSendMesg(void* queue, int message, int wait);
int osRecvMesg(void* queue, int* message, int wait);

int load_compressed_rom_block(int cartridge_address, void* destination);

void report(const char* what, int value);
int double_s4(void); /* takes its argument in s4 */
int call_twice(int (*callback)(int), int value);

/* main.c */
int add_thousand_to_s4(void); /* the same */
int calculate(int kind, int value);
extern int (*const callbacks[3])(int);

/* What the loaded overlay begins with. */
int draw_screen(int value);
