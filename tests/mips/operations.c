/* Runs every instruction of operations.S on every pair of its operands and writes the results to the standard output. */
extern char integer_cases[], quotient_cases[], double_cases[], single_cases[], word_cases[], end_of_cases[];
extern const long integers[], doubles[], singles[], end_of_operands[];

static void run(char* cases, char* end, const long* operands, const long* operands_end)
{
    for (char* code = cases; code < end; code += 64)
        for (const long* a = operands; a < operands_end; ++a)
            for (const long* b = operands; b < operands_end; ++b) {
                const long pair[2] = {*a, *b};
                long results[2] = {0, 0};
                if ((int)*b == 0 && cases == quotient_cases) continue;
                ((void (*)(const long*, long*))code)(pair, results);
                register long call asm("v0") = 5001, file asm("a0") = 1, size asm("a2") = sizeof results;
                register long* from asm("a1") = results;
                asm volatile("syscall" : "+r"(call) : "r"(file), "r"(from), "r"(size) : "a3", "memory");
            }
}

void __start(void)
{
    run(integer_cases, quotient_cases, integers, doubles);
    run(quotient_cases, double_cases, integers, doubles);
    run(double_cases, single_cases, doubles, singles);
    run(single_cases, word_cases, singles, end_of_operands);
    run(word_cases, end_of_cases, integers, doubles);
    register long call asm("v0") = 5058, status asm("a0") = 0;
    asm volatile("syscall" : : "r"(call), "r"(status));
}
