// The console's memory, as C++ code sees it. GUIDE.md shows how it is used.
#pragma once

#include "base/numbers.h"

#include <bit>
#include <cassert>
#include <compare>
#include <cstddef>
#include <limits>
#include <span>
#include <type_traits>
#include <utility>

namespace guest {

inline u8* memory = nullptr;  // where game address 0x80000000 lies

constexpr u32 memory_start = 0x80000000;
constexpr u32 memory_size = 512u << 20;  // the game sees the first 8 MiB, the rest is for mods and the port

// Maps the memory at the first call and fills it with zeros at each. False when the PC has none to give.
// A bad address faults: whatever 32 bits can name lies inside the mapping, and what runs past its ends meets guard pages.
bool start_memory();

// Toward zero, as on the console. What does not fit becomes the lowest number.
inline s32 truncate(f64 value) { return value > -0x1p31 - 1 && value < 0x1p31 ? s32(value) : std::numeric_limits<s32>::min(); }

// What may be given for a T: any integer, which is cut to the width of its place, as on the console.
template <class T>
concept Integer = std::is_integral_v<T> && sizeof(T) <= 4;
template <class T> using Given = std::conditional_t<Integer<T>, s64, T>;

// Words lie in host byte order, so a byte or halfword sits mirrored inside its word. A record does not: its members do.
template <const auto& table> struct Index;
template <class T> constexpr std::size_t mirror = std::is_class_v<T> || sizeof(T) >= 4 ? 0 : 4 - sizeof(T);
template <const auto& table> constexpr std::size_t mirror<Index<table>> = 2;
template <const auto& table> constexpr std::size_t mirror<const Index<table>> = 2;

// A byte or halfword in the game's memory. It reads and writes like a T.
template <class T> class Small {
    static_assert(mirror<T> && !std::is_same_v<T, bool>, "a flag can hold any byte: make it u8");
    T place;

public:
    using Value = Given<T>;

    [[gnu::error("records with bytes or halfwords live in the game's memory: make it Local")]] Small();
    Small(const Small&) = delete;  // `auto laps = car.laps` would stay tied to the car: name the type
    operator T&() { return *reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(&place) ^ mirror<T>); }
    operator const T&() const { return const_cast<Small&>(*this); }
    explicit operator bool() const requires std::is_class_v<T> { return bool(T(*this)); }
    T operator->() const requires std::is_class_v<T> { return *this; }
    Small& operator=(const Small& other) { return *this = T(other); }
    Small& operator=(Given<T> value)
    {
        static_cast<T&>(*this) = T(value);
        return *this;
    }
};

// 64 bits in the game's memory: two words, the high one first.
template <class T>
concept Long = std::is_arithmetic_v<T> && sizeof(T) == 8;
template <Long T> class Wide {
    u32 high, low;

public:
    Wide() = default;
    Wide(T value) : high(u32(std::bit_cast<u64>(value) >> 32)), low(u32(std::bit_cast<u64>(value))) {}
    operator T() const { return std::bit_cast<T>(u64(high) << 32 | low); }
};

template <u32 size> class Gap {
    u8 bytes[size];
};

// A record holds words, Small, Wide, addresses and further records. To find anything else, the compiler tries to fill it.
template <class T> constexpr bool check_record();
struct Anything {
    template <class T> operator T() const;
};
struct Allowed {
    template <class T> operator T() const requires(check_record<T>());
};
template <class T, class Value, std::size_t... i> constexpr bool takes_each(std::index_sequence<i...>)
{
    return requires { T{(void(i), Value())...}; };
}
template <class T, class Value, std::size_t count> constexpr bool takes =
    takes_each<T, Value>(std::make_index_sequence<count>());

template <class T, std::size_t low = 1, std::size_t high = sizeof(T)> constexpr std::size_t count_members()
{
    constexpr std::size_t middle = (low + high + 1) / 2;
    if constexpr (low == high) return low;
    else if constexpr (takes<T, Anything, middle>) return count_members<T, middle, high>();
    else return count_members<T, low, middle - 1>();
}

template <class T> constexpr bool check_record()
{
    if constexpr (!std::is_aggregate_v<T>) return std::is_class_v<T> || sizeof(T) == 4;
    else static_assert(takes<T, Allowed, count_members<T>()>, "in a record bytes and halfwords are Small, 64 bits are Wide");
    return true;
}

// How a T stands in memory.
template <class T> struct Stored {
    static_assert(check_record<T>());
    using Type = T;
};
template <class T> requires(mirror<T> != 0) struct Stored<T> {
    using Type = Small<T>;
};
template <Long T> struct Stored<T> {
    using Type = Wide<T>;
};
template <class T, std::size_t n> struct Stored<T[n]> {
    using Type = typename Stored<T>::Type[n];
};

// The game address of a T. Arithmetic wraps in 32 bits, so a bad address faults and never reaches host memory.
template <class T> struct Ptr {
    u32 address = 0;

    constexpr Ptr() = default;
    constexpr Ptr(std::nullptr_t) {}
    constexpr explicit Ptr(u32 address) : address(address) {}
    template <class U> constexpr Ptr(Ptr<U> other) requires std::is_convertible_v<U*, T*> : address(other.address) {}

    auto& operator*() const { return *reinterpret_cast<typename Stored<T>::Type*>(memory + (address - memory_start)); }
    auto& operator[](s64 i) const { return *(*this + i); }
    T* operator->() const { return &**this; }
    template <class U> Ptr<U> as() const { return Ptr<U>(address); }
    explicit operator bool() const { return address != 0; }
    friend Ptr operator+(Ptr pointer, s64 n) { return Ptr(u32(pointer.address + n * s64(sizeof(T)))); }
    friend Ptr& operator++(Ptr& pointer) { return pointer = pointer + 1; }
    friend auto operator<=>(Ptr, Ptr) = default;
};

// A variable of the game at its address. It is used like any other, a record by ->.
template <class T> class Global {
    const Ptr<T> place;

public:
    using Value = Given<T>;

    constexpr explicit Global(u32 address) : place(address) {}
    Global(const Global&) = delete;  // `auto laps = race_laps` would stay tied to the variable: name the type
    operator T&() const requires(!Long<T>) { return *place; }
    operator T() const requires Long<T> { return *place; }
    template <class U> operator Ptr<U>() const requires(std::is_convertible_v<T, Ptr<U>> && !std::is_same_v<T, Ptr<U>>)
    {
        return T(*place);
    }
    explicit operator bool() const { return bool(T(*place)); }
    auto operator->() const
    {
        if constexpr (requires(T value) { value.operator->(); }) return T(*place);
        else return place.operator->();
    }
    auto& operator[](s64 i) const { return T(*place)[i]; }
    const Global& operator=(Given<T> value) const
    {
        *place = T(value);
        return *this;
    }
    friend Ptr<T> address_of(const Global& variable) { return variable.place; }
};

// `laps += n` cuts to the width of its place as `laps = laps + n` does.
template <class P>
concept Settable = !std::is_floating_point_v<typename P::Value>;
template <Settable P> void operator+=(P& place, const auto& value) { place = typename P::Value(place) + value; }
template <Settable P> void operator-=(P& place, const auto& value) { place = typename P::Value(place) - value; }
template <Settable P> void operator|=(P& place, const auto& value) { place = typename P::Value(place) | value; }
template <Settable P> void operator&=(P& place, const auto& value) { place = typename P::Value(place) & value; }

// A table of the game. Its length may be left open: Global<u8[]>.
template <class T> requires std::is_array_v<T> class Global<T> {
    using Element = std::remove_extent_t<T>;
    const Ptr<Element> first;

public:
    constexpr explicit Global(u32 address) : first(address) {}
    Global(const Global&) = delete;
    template <class U> operator Ptr<U>() const requires std::is_convertible_v<Ptr<Element>, Ptr<U>> { return first; }
    auto& operator[](s64 i) const
    {
#ifdef __SANITIZE_ADDRESS__  // The console survives an index just outside a table, and so must the player's game.
        assert(size() == 0 || u64(i) < size());
#endif
        return first[i];
    }
    static constexpr u32 size() { return std::extent_v<T>; }
    auto* begin() const { return &*first; }
    auto* end() const { return begin() + size(); }
    friend Ptr<Element> address_of(const Global& variable) { return variable.first; }
};

// The variables that go on while a race is rewound, because they belong to the machine or the player and not to the race.
struct LiveRange {
    const u32 address, size;
    const LiveRange* const next;
    inline static const LiveRange* first = nullptr;

    LiveRange(u32 address, u32 size) : address(address), size(size), next(std::exchange(first, this)) {}
};

template <class T> class Live : public Global<T> {
    const LiveRange range;

public:
    explicit Live(u32 address) : Global<T>(address), range(address, sizeof(T)) {}
    using Global<T>::operator=;
    friend auto address_of(const Live& variable) { return address_of(static_cast<const Global<T>&>(variable)); }
};

// Puts bytes from outside where the game reads them.
void write_bytes(Ptr<void> destination, std::span<const u8> bytes);

// Beyond 32 bits lie the variables of C++.
inline u64 offset_in_memory(const void* place) { return u64(static_cast<const u8*>(place) - memory); }

// The game address of a variable or a part of a record; of an array its first element's.
template <class T> auto address_of(T& part)
{
    assert(offset_in_memory(&part) >> 32 == 0);
    if constexpr (std::is_array_v<T>) return address_of(part[0]);
    else return Ptr<T>(u32(offset_in_memory(&part) ^ mirror<T>) + memory_start);
}
template <class T> Ptr<T> address_of(Small<T>& part) { return address_of(static_cast<T&>(part)); }

// A record of a fixed table, known by its number there; negative for none.
template <const auto& table> struct Index {
    s16 number = -1;

    auto* operator->() const { return &table[number]; }
    explicit operator bool() const { return number >= 0; }
    friend bool operator==(Index, Index) = default;
};

}

// Skips what a record holds in [from, to). The compiler checks that the members before it end there.
#define GAP(from, to)              \
    guest::Gap<to - from> _##from; \
    void check_##from() { static_assert(offsetof(std::remove_pointer_t<decltype(this)>, _##from) == from); }
