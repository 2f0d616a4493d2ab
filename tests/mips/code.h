// Code for the console's processor that the build compiled, in the console's memory.
#pragma once

#include "base/files.h"
#include "guest/table.h"
#include "translator/live_generator.h"

#include <sstream>

class MipsCode {
public:
    static constexpr u32 start = 0x80C00000;
    std::map<std::string, u32> symbols;
    N64Zarn::TranslationContext context;

    explicit MipsCode(const std::string& name)
    {
        const std::string path = std::string(std::getenv("DRAVIK_BUILD")) + "/" + name;
        const std::string image = base::read_file(path + ".bin").value();
        context.rom.assign(image.begin(), image.end());
        context.sections.push_back({0, start, u32(image.size()), {}});
        const guest::Ptr<u8> place{start};
        for (u32 i = 0; i < image.size(); ++i) place[i] = context.rom[i];

        std::istringstream lines(base::read_file(path + ".symbols").value());
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string address, size, type, name;
            words >> address >> size >> type >> name;
            const u32 place = u32(std::stoull(address, nullptr, 16));
            if (name.empty()) name = type, type = size, size = "0";
            symbols[name] = place;
            if (type == "T" || type == "t") add_function(place, u32(std::stoul(size, nullptr, 16)), name);
        }
    }

    std::size_t add_function(u32 address, u32 size, const std::string& name)
    {
        context.functions_by_address[address].push_back(context.functions.size());
        context.functions.push_back(
            {address, address - start, N64Zarn::copy_words(context.rom, address - start, size), name, 0});
        return context.functions.size() - 1;
    }

    // All functions, in one piece of code.
    N64Zarn::LiveGeneratorOutput translate(const N64Zarn::LiveGeneratorInputs& inputs = {}) const
    {
        N64Zarn::LiveGenerator generator(context.functions.size(), inputs);
        for (std::size_t i = 0; i < context.functions.size(); ++i)
            if (!translate_function_live(generator, context, i)) return {};
        return generator.finish();
    }
};
