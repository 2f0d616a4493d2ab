/*
 * Boots the small game and reports one result after another. It goes from threads and messages
 * through switches, callbacks and calls between C and C++ to overlays that replace each other at
 * one address.
 */
#include "game.h"

static char worker[64], worker_stack[4096], queue[32];
static int message;
static void* const overlay_place = (void*)0x8038A400;
static volatile int worker_is_ready, worker_has_ended;

static void work(int argument)
{
    worker_is_ready = argument;
    /* The queue holds one message, so with waiting on, the worker gets ahead of the receiver by no
       more than one. The sum received is 6 * argument. */
    for (int i = 1; i < 4; ++i) osSendMesg(queue, i * argument, 1);
    worker_has_ended = 1;
}

static __attribute__((noinline)) int has_ended(void) { return worker_has_ended; }

static int pass_in_s4(int value)
{
    register int s4 asm("s4") = value;
    /* The empty instruction claims to read s4, which makes the compiler put the value there before
       the call. */
    asm volatile("" : : "r"(s4));
    return double_s4();
}

__attribute__((section(".text.first"))) void start_game(int argument)
{
    osCreateMesgQueue(queue, &message, 1);
    /* The stack grows downwards, so the thread is given the end of the array. */
    osCreateThread(worker, 2, work, argument, worker_stack + sizeof worker_stack, 4);
    osStartThread(worker);
    /* This loop never yields, so the worker must get to run by itself. The argument must not be 0,
       or the wait would not end. */
    while (worker_is_ready == 0) {}
    report("a lower thread ended the wait", worker_is_ready);

    int received, sum = 0;
    for (int i = 0; i < 3; ++i) {
        osRecvMesg(queue, &received, 1);
        sum += received;
    }
    report("messages", sum);
    while (!has_ended()) {}
    report("it also ended a wait with calls", has_ended());

    for (int kind = 0; kind < 8; ++kind) report("switch", calculate(kind, 100));
    for (int i = 0; i < 3; ++i) report("callback", callbacks[i](i));
    report("s4 to C++", pass_in_s4(21));
    report("C++ calls back", call_twice(callbacks[2], 5));

    /* Both overlays go to the same address, so draw_screen means whichever was loaded last: 26
       from the front end, 10 from battle, then 37 from the front end again. */
    load_compressed_rom_block(0xB5C534, overlay_place);
    report("front end", draw_screen(1));
    load_compressed_rom_block(0xB6FEC4, overlay_place);
    report("battle", draw_screen(1));
    load_compressed_rom_block(0xB5C534, overlay_place);
    report("front end again", draw_screen(2));
    report("", 0);
    /* The worker leaves its flag at 1, so start_game never returns. */
    while (worker_has_ended) {}
}
