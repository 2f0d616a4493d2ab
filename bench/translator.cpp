// How fast translated code runs, beside the same C code under qemu-mips, and how long it takes to translate.

#include "bench/report.h"
#include "tests/mips/code.h"

#include <chrono>
#include <cmath>

using Clock = std::chrono::steady_clock;
using namespace guest;

static double nanoseconds_since(Clock::time_point start)
{
    return std::chrono::duration<double, std::nano>(Clock::now() - start).count();
}

// Runs the program of that number under qemu-mips and reads its result and its nanoseconds from
// what it prints. The shell fills in DRAVIK_BUILD, so main has to set that first.
static double measure_qemu(int program, u32 rounds, u32& result)
{
    const std::string command =
        "qemu-mips $DRAVIK_BUILD/programs.mips " + std::to_string(program) + " " + std::to_string(rounds);
    std::FILE* const output = popen(command.c_str(), "r");
    double nanoseconds = 0;
    if (std::fscanf(output, "%u %lf", &result, &nanoseconds) != 2) give_up("qemu-mips gave no result");
    pclose(output);
    return nanoseconds;
}

int main(int, char** arguments)
{
    setenv("DRAVIK_BUILD", base::Path(arguments[0]).parent_path().c_str(), 1);
    start_memory();
    zarn_context registers{};
    registers.f_odd = odd_floats(registers);
    registers.r[reg::sp] = 0x80A00000;
    cpu = &registers;

    MipsCode code("programs");
    code.context.origin = N64Zarn::CodeOrigin::Cartridge;
    const auto start = Clock::now();
    N64Zarn::LiveGeneratorInputs inputs;
    // Hooks that do nothing: where the translated code would yield, it pays for no more than a
    // call.
    inputs.yield = inputs.let_others_run = [](u8*, zarn_context*) {};
    const auto output = code.translate(inputs);
    const double translation = nanoseconds_since(start);

    // Both lists have the same order: the translation of function i is output i.
    for (std::size_t i = 0; i < output.functions.size(); ++i)
        zarn::overlays::add_loaded_function(code.context.functions[i].address, output.functions[i]);

    // The place in this list is also the number that qemu-mips gets, while the translated function
    // is found by name. If the two disagreed, different programs would be compared.
    const struct {
        const char* name;
        u32 rounds;
    } programs[] = {{"checksum", 20000}, {"sort", 300}, {"multiply_matrices", 3000}, {"decode_picture", 200}};
    double product = 1;
    for (int i = 0; i < 4; ++i) {
        const auto& [name, rounds] = programs[i];
        const u32 address = code.symbols.at(name);
        u32 expected = 0;
        const double qemu = measure_qemu(i, rounds, expected);
        const auto begin = Clock::now();
        // By the MIPS calling convention the first argument goes in a0 and the result comes back
        // in v0.
        registers.r[reg::a0] = rounds;
        output.functions[code.context.functions_by_address.at(address)[0]](memory, &registers);
        const double own = nanoseconds_since(begin);
        if (u32(registers.r[reg::v0]) != expected) give_up("wrong result");
        report("translated code, " + std::string(name), own / 1e6, "ms", at_most(2, "qemu-mips", qemu / 1e6));
        product *= qemu / own;
    }
    // The geometric mean of the four speed-ups, so that no single program outweighs the others: 2,
    // 4, 4 and 8 times multiply to 256, whose fourth root is 4.
    report("translated code, to qemu-mips", std::pow(product, 0.25), "times", at_least(3));

    double bytes = 0;
    for (const auto& function : code.context.functions) bytes += 4 * double(function.words.size());
    // Scales the time by size, with four bytes to an instruction: 3 ms for 9000 bytes would be
    // reported as 300 ms.
    report("translating 900 KB", translation / 1e6 * 900e3 / bytes, "ms", at_most(1000));
}
