// A routine of the game: called from C++ like a function, and by game address from translated code and mods.
// It takes by reference what must be there and is used only while it runs, and as Ptr what may be missing or what it keeps.
#pragma once

#include "guest/memory.h"

#include <algorithm>
#include <array>
#include <optional>
#include <typeinfo>

// The console's registers. Native mods know this layout.
struct zarn_context {
    u64 r[32];  // 32 bits stand sign-extended
    u64 f[32];
    u64 reserved[2];
    u32* f_odd;  // odd register n lies 8 * (n - 1) bytes behind it
    u32 status_reg;
    u8 mips3_float_mode;  // whether there are 32 whole floating-point registers, not 16 pairs
};
static_assert(sizeof(zarn_context) == 544 && offsetof(zarn_context, f_odd) == 528);

namespace guest {

// The registers of the game thread that runs here.
inline constinit thread_local zarn_context* cpu = nullptr;

inline u32* odd_floats(zarn_context& cpu) { return reinterpret_cast<u32*>(cpu.f) + 1 + cpu.mips3_float_mode; }

// Where an argument travels: a general register, a floating-point register (+32), or the stack (+64, the offset from sp).
// The names stay in here: a forgotten variable t1 shall not compile.
namespace reg {
enum : u8 {
    v0 = 2,
    v1,
    a0,
    a1,
    a2,
    a3,
    t0,
    t1,
    t2,
    t3,
    t4,
    t5,
    t6,
    t7,
    s0,
    s1,
    s2,
    s3,
    s4,
    s5,
    s6,
    s7,
    t8,
    t9,
    sp = 29,
    fp,
    f0 = 32,
    f12 = 44,
    f14 = 46,
    f16 = 48,
    f18 = 50,
    f20 = 52,
    f22 = 54,
    f24 = 56,
    f26 = 58,
    f28 = 60,
    stack = 64,
};
}
using Places = std::array<u8, 16>;

// A reference travels as a game address. 64 bits take two words, the high one first.
template <class T> constexpr u32 words = 1;
template <class T> requires(!std::is_reference_v<T> && sizeof(T) == 8) constexpr u32 words<T> = 2;

// The console's calling convention: up to two leading floats in f12 and f14, else four words in a0 to a3, then the stack.
template <class... Args> constexpr Places standard_places = [] {
    using namespace reg;
    Places places{};
    const bool floats[] = {std::is_floating_point_v<Args>..., false};
    const u32 sizes[] = {words<Args>..., 0};
    for (u32 i = 0, word = 0; i < sizeof...(Args); word += sizes[i++]) {
        if (sizes[i] == 2) word += word % 2;
        places[i] = u8(floats[0] && floats[i] && i < 2 ? f12 + 2 * i : word < 4 ? a0 + word : stack + 4 * word);
    }
    return places;
}();

template <class T> u32& word_at(zarn_context& cpu, u8 place, u32 i)
{
    if (place >= reg::stack) return Ptr<u32>(u32(cpu.r[reg::sp]) + place - reg::stack)[i];
    if (place >= reg::f0) return reinterpret_cast<u32*>(&cpu.f[place - reg::f0])[words<T> - 1 - i];
    return reinterpret_cast<u32&>(cpu.r[place + i]);
}

template <class T> T read(zarn_context& cpu, u8 place)
{
    u64 raw = 0;
    for (u32 i = 0; i < words<T>; ++i) raw = raw << 32 | word_at<T>(cpu, place, i);

    if constexpr (std::is_reference_v<T>) return *Ptr<std::remove_cvref_t<T>>(u32(raw));
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) return T(raw);
    else if constexpr (sizeof(T) == 2) return std::bit_cast<T>(u16(raw));
    else if constexpr (sizeof(T) == 4) return std::bit_cast<T>(u32(raw));
    else return std::bit_cast<T>(std::rotl(raw, std::is_class_v<T> ? 32 : 0));
}

template <class T> void write(zarn_context& cpu, u8 place, const T& value)
{
    static_assert(sizeof(T) <= 8);
    u64 raw;
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) raw = u64(value);
    else if constexpr (sizeof(T) == 2) raw = u64(std::bit_cast<s16>(value));
    else if constexpr (sizeof(T) == 4) raw = std::bit_cast<u32>(value);
    else raw = std::rotl(std::bit_cast<u64>(value), std::is_class_v<T> ? 32 : 0);

    for (u32 i = words<T>; i-- > 0; raw >>= 32) {
        if (place < reg::f0) cpu.r[place + i] = u64(s64(s32(raw)));
        else word_at<T>(cpu, place, i) = u32(raw);
    }
}

// Zeroed room on the game's own stack, for what must have a game address: texts, messages, records with bytes or halfwords.
template <class T> class Local : public Ptr<T> {
    const u32 size;

public:
    explicit Local(s64 count = 1) : size(u32(count * s64(sizeof(T)) + 7) & ~7u)
    {
        this->address = u32(cpu->r[reg::sp] -= size);
        for (u32 i = 0; i < size; i += 4) *Ptr<u32>(this->address + i) = 0;
    }
    ~Local() { cpu->r[reg::sp] += size; }
    Local(const Local&) = delete;
};

// An argument on its way to code that works on registers.
template <class T> struct Argument {
    const T sent;
    Argument(T value) : sent(value) {}
};

// A variable of C++ has no game address: a copy on the game's stack stands in for it.
template <class T> struct Argument<T&> {
    T& object;
    std::optional<Local<std::remove_const_t<T>>> copy;
    u32 sent;

    Argument(T& object) : object(object)
    {
        if (offset_in_memory(&object) >> 32) *copy.emplace() = object;
        sent = copy ? copy->address : address_of(object).address;
    }
    ~Argument()
    {
        if constexpr (!std::is_const_v<T>)
            if (copy) object = **copy;
    }
};

using HostFunction = void(u8* memory, zarn_context* cpu);

// The game's code comes in sections; the two overlays take turns at the same addresses.
enum class Section : u8 {
    Resident,
    FrontEnd,
    Battle,
    Added,  // by the port, to what the game has: always there
};

enum class Origin : u8 {
    Written,    // ours, in place of the cartridge's
    StandIn,    // ours, until a cartridge brings its own
    Cartridge,  // the cartridge's alone
};

class RoutineBase {
public:
    const Section section;
    const Origin origin;
    const u32 address;
    const char* const name;
    HostFunction* const entry;                // for callers that hold registers and can't keep a routine
    const Places registers;                   // of the arguments, where they are not the usual ones
    mutable HostFunction* instead = nullptr;  // what runs in its place: the cartridge's code, a mod's, a hook's

    constexpr RoutineBase(Section section, Origin origin, u32 address, const char* name, HostFunction* entry, Places registers)
        : section(section), origin(origin), address(address), name(name), entry(entry), registers(registers)
    {}
    RoutineBase(const RoutineBase&) = delete;

    template <class... Args> const Places& places() const { return registers[0] ? registers : standard_places<Args...>; }

    // For callers that hold registers. A hook goes on with run_body.
    void run(zarn_context& caller) const { instead ? instead(memory, &caller) : run_body(caller); }
    virtual void run_body(zarn_context& caller) const = 0;

    RoutineBase* next = nullptr;  // every routine of the program, in no order
    inline static RoutineBase* first = nullptr;
    bool enlist() { return next = std::exchange(first, this), true; }
};

template <auto& routine> void enter(u8*, zarn_context* cpu) { routine.run(*cpu); }

// What the game has loaded at an address. Ends the program when nothing is there.
const RoutineBase& routine_at(u32 address);

// The code that the cartridge has for a routine, which takes its place from then on. Ends the program when there is none.
void bring_from_cartridge(const RoutineBase& routine);

// The registers of a call that leaves C++. What the callee leaves in them dies with the frame.
struct Frame : zarn_context {
    zarn_context* const caller = std::exchange(cpu, this);

    Frame() : zarn_context{} { f_odd = odd_floats(*this); }  // for a thread's first call
    explicit Frame(u64 arguments) : zarn_context(*cpu)
    {
        f_odd = odd_floats(*this);
        r[reg::sp] -= 8 * std::max<u64>(arguments, 2);
    }
    ~Frame() { cpu = caller; }
    Frame(const Frame&) = delete;
};

template <class R> constexpr u8 result_place = std::is_floating_point_v<R> ? reg::f0 : reg::v0;

template <class R, class... Args> R call(const RoutineBase& routine, Argument<Args>... args)
{
    Frame frame(sizeof...(Args));
    [[maybe_unused]] auto place = routine.places<Args...>().begin();
    (write(frame, *place++, args.sent), ...);
    routine.run(frame);
    if constexpr (!std::is_void_v<R>) return read<R>(frame, result_place<R>);
}

template <class Signature> class Routine;
template <class R, class... Args> class Routine<R(Args...)> : public RoutineBase {
public:
    using Body = R(Args...);

    constexpr Routine(Section section, Origin origin, u32 address, const char* name, Body* body, HostFunction* entry,
                      Places registers)
        : RoutineBase(section, origin, address, name, entry, registers), body(body)
    {}

    R operator()(Given<Args>... args) const
    {
        if (instead || !body) return call<R, Args...>(*this, static_cast<Args>(args)...);
        return body(static_cast<Args>(args)...);
    }

    void run_body(zarn_context& caller) const override
    {
        if (!body) {
            bring_from_cartridge(*this);
            return run(caller);
        }
        cpu = &caller;
        run_with(caller, std::index_sequence_for<Args...>());
    }

private:
    Body* const body;

    template <std::size_t... i> void run_with(zarn_context& caller, std::index_sequence<i...>) const
    {
        const Places& places = this->template places<Args...>();
        if constexpr (std::is_void_v<R>) body(read<Args>(caller, places[i])...);
        else write<R>(caller, result_place<R>, body(read<Args>(caller, places[i])...));
    }
};

// With "..." the body is given the address of the further values. A float becomes 64 bits, as in C.
template <class R, class... Args> class Routine<R(Args..., ...)> : public Routine<R(Args..., Ptr<u32>)> {
public:
    using Routine<R(Args..., Ptr<u32>)>::Routine;

    template <class... Values> R operator()(Given<Args>... args, Values... values) const
    {
        return call<R, Args..., std::conditional_t<std::is_same_v<Values, f32>, f64, Values>...>(
            *this, static_cast<Args>(args)..., values...);
    }

    void run_body(zarn_context& caller) const override
    {
        for (u8 i = 0; i < 4; ++i) write(caller, u8(reg::stack + 4 * i), u32(caller.r[reg::a0 + i]));
        caller.r[reg::a0 + sizeof...(Args)] = caller.r[reg::sp] + 4 * sizeof...(Args);
        Routine<R(Args..., Ptr<u32>)>::run_body(caller);
    }
};

// The address of a routine that is called back.
template <class R, class... Args> struct Ptr<R(Args...)> {
    u32 address = 0;

    constexpr Ptr() = default;
    constexpr Ptr(std::nullptr_t) {}
    Ptr(const Routine<R(Args...)>& routine) : address(routine.address) {}
    explicit operator bool() const { return address != 0; }

    // Most callbacks are written here and need no registers.
    R operator()(Given<Args>... args) const
    {
        using Written = Routine<R(Args...)>;
        const RoutineBase& routine = routine_at(address);
        if (typeid(routine) == typeid(Written)) return static_cast<const Written&>(routine)(static_cast<Args>(args)...);
        return call<R, Args...>(routine, static_cast<Args>(args)...);
    }
};

// Routines outside the overlays; an overlay's namespace has a `section` of its own.
inline constexpr Section section = Section::Resident;

}

namespace game {
using namespace guest;
}

// Heads the body of a routine: GAME_ROUTINE(address, result, name)(parameters) { ... }
// Registers behind the name say where the arguments travel, if not where they usually do.
// `extern Routine<result(parameters)> name;` stands before it: in the header if others call it, else in its own file.
#define GAME_ROUTINE(address, result, ...) GUEST_ROUTINE(Written, address, result, __VA_ARGS__, 0)
#define GAME_STAND_IN(address, result, ...) GUEST_ROUTINE(StandIn, address, result, __VA_ARGS__, 0)
#define GUEST_ROUTINE(origin, address, result, name, ...)         \
    static decltype(name)::Body name##_body;                      \
    GUEST_ENTRY(origin, address, name##_body, name, __VA_ARGS__); \
    static result name##_body

// Complete before the program starts, so that tables of callbacks can be filled in any order.
#define GUEST_ENTRY(origin, address, body, name, ...)                                                            \
    constinit decltype(name) name{section, guest::Origin::origin, address, #name, body, guest::enter<name>, [] { \
                                      using namespace guest::reg;                                                \
                                      return guest::Places{__VA_ARGS__};                                         \
                                  }()};                                                                          \
    [[maybe_unused]] static const bool name##_listed = name.enlist()
