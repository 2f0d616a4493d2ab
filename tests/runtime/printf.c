/*
 * Prints each case of printf_cases.h followed by a newline, so that a reader can match the output
 * to the cases by their order.
 */
#include <stdio.h>

int main(void)
{
#define CASE(...)        \
    printf(__VA_ARGS__); \
    putchar('\n');
#include "printf_cases.h"
}
