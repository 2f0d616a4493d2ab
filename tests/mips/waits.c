/* Ways to wait until another thread raises a flag. */

typedef volatile int Flag;

static int retries;
static volatile int done;

static __attribute__((noinline)) int is_raised(Flag* flag) { return *flag; }
static __attribute__((noinline)) void work(int rounds)
{
    for (int i = 0; i < rounds; ++i) done += i;
}

int looks(Flag* flag)
{
    while (!*flag) {}
    return 1;
}

int looks_by_a_call(Flag* flag)
{
    while (!is_raised(flag)) {}
    return 1;
}

int counts_its_retries(Flag* flag)
{
    for (;;) {
        for (int i = 0; i < 1000; ++i)
            if (*flag) return 1;
        ++retries;
    }
}

int counts_long_retries(Flag* flag)
{
    for (;;) {
        for (int i = 0; i < 100000; ++i)
            if (*flag) return 1;
        ++retries;
    }
}

int works_meanwhile(Flag* flag)
{
    while (!*flag) work(10000);
    return 1;
}

int pauses(Flag* flag)
{
    while (!is_raised(flag)) work(100000);
    return 1;
}

/* On the console this takes more than a tenth of a second. */
int gives_up_at_last(Flag* flag)
{
    for (int i = 0; i < 2000000; ++i)
        if (*flag) return 1;
    return 5;
}

/* One of four that wait for each other by turns. */
void takes_turns(Flag* turn, int thread)
{
    for (int i = 0; i < 3; ++i) {
        while (*turn % 4 != thread) work(1000);
        ++*turn;
    }
}
