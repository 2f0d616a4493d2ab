/* Runs one of the programs and prints its result and the nanoseconds that it took. */
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

#include "programs.h"

int main(int count, char** arguments)
{
    unsigned (*const programs[])(unsigned) = {checksum, sort, multiply_matrices, decode_picture};
    struct timespec start, end;
    if (count != 3) return 1;
    clock_gettime(CLOCK_MONOTONIC, &start);
    const unsigned result = programs[atoi(arguments[1])]((unsigned)atoi(arguments[2]));
    clock_gettime(CLOCK_MONOTONIC, &end);
    printf("%u %lld\n", result, (end.tv_sec - start.tv_sec) * 1000000000ll + end.tv_nsec - start.tv_nsec);
}
