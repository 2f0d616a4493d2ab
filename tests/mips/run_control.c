/* Prints what the functions of control.S give for some numbers. */
#include <stdio.h>

int slot_changes_condition(int, int), slot_changes_target(int, int), slot_is_jumped_to(int, int), calls_if_negative(int, int),
    calls_through_register(int, int), loops_to_its_start(int, int), jumps_twice_through_a_table(int, int), keeps_its_tables_address(int, int),
    uses_halves_of_a_double(int, int);

#define RUN(function) \
    for (int i = -3; i < 6; ++i) printf("%s %d %d\n", #function, i, function(i, 100));

int main(void)
{
    RUN(slot_changes_condition)
    RUN(slot_changes_target)
    RUN(slot_is_jumped_to)
    RUN(calls_if_negative)
    RUN(calls_through_register)
    RUN(loops_to_its_start)
    RUN(jumps_twice_through_a_table)
    RUN(keeps_its_tables_address)
    RUN(uses_halves_of_a_double)
}
