// Data for the demonstration cartridge. README.md shows how it is added.
#pragma once

#include "guest/table.h"

#include <string_view>
#include <vector>

namespace cartridge {

using namespace guest;

// Who adds data: a static variable in a file of its own. Only what lies in an overlay needs a section.
class Subject {
public:
    const char* const name;
    const Section section;
    void (*const add)();

    Subject(const char* name, void (*add)()) : Subject(name, Section::Resident, add) {}
    Subject(const char* name, Section section, void (*add)());
    Subject(const Subject&) = delete;
};

// Stops the build when another subject has any of these bytes, or when no block of the cartridge brings them.
void claim(u32 address, u32 size);

// Room at an address or of a variable, to be filled as the game's code fills it. It starts zeroed.
template <class T> Ptr<T> room(u32 address, u32 count = 1)
{
    claim(address, count * u32(sizeof(T)));
    return Ptr<T>(address);
}
template <class T> auto room(const Global<T>& variable)
{
    return room<std::remove_extent_t<T>>(address_of(variable).address, std::max(1u, u32(std::extent_v<T>)));
}

// Values one after the other, from an address on or into a variable.
template <class T, class... Values> void put(u32 address, const Values&... values)
{
    Ptr<T> place = room<T>(address, sizeof...(values));
    ((*place = T(values), ++place), ...);
}
template <class T, class... Values> void put(const Global<T>& variable, const Values&... values)
{
    static_assert(std::extent_v<T> == 0 ? sizeof...(values) == 1 || std::is_array_v<T> : sizeof...(values) <= std::extent_v<T>);
    put<std::remove_extent_t<T>>(address_of(variable).address, values...);
}
void put_text(u32 address, std::string_view text);  // with a 0 behind it

// The same where only a pointer leads: the place is found in the subject's section.
u32 find_room(u32 size);
template <class T> Ptr<T> free_room(u32 count = 1) { return Ptr<T>(find_room(count * u32(sizeof(T)))); }
Ptr<u8> free_text(std::string_view text);

// Bytes as they stand on the cartridge.
class File {
public:
    std::vector<u8> bytes;

    u32 size() const { return u32(bytes.size()); }

    template <class T, class... Values> File& add(Values... values)
    {
        (append(T(values)), ...);
        return *this;
    }
    File& add_text(std::string_view text, u32 room);  // filled up with zeros
    File& align(u32 size);

    // For what is known only later.
    template <class T> void set(u32 offset, T value)
    {
        File part;
        part.append(value);
        std::ranges::copy(part.bytes, bytes.begin() + offset);
    }

private:
    template <class T> void append(T value)
    {
        static_assert(std::is_arithmetic_v<T>);
        if constexpr (std::is_same_v<T, f32>) append(std::bit_cast<u32>(value));
        else if constexpr (std::is_same_v<T, f64>) append(std::bit_cast<u64>(value));
        else
            for (u32 i = sizeof(T); i-- > 0;) bytes.push_back(u8(u64(value) >> 8 * i));
    }
};

// Whether data are written for the tests' second cartridge. README.md tells what is different there.
bool is_second_cartridge();

// What the game loads by number.
enum class Bank : u8 { Data, Models };  // images and models come in chunks
void put_resource(u32 number, File file, Bank bank = Bank::Data);

// For what the game finds at a place of its own on the cartridge.
void put_on_cartridge(u32 offset, const File& file);

}
