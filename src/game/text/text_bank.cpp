#include "game/text/text_bank.h"

#include "base/errors.h"
#include "game/core/data/resources.h"
#include "game/core/devices/scheduler.h"
#include "game/scene/upwards.h"
#include "game/text/text.h"

namespace game {

constexpr Global<u8> text_bank_default{0x8002E860};
const Live<u8> text_bank_ready{0x80118EE4};
const Live<u8> text_bank_loaded{0x80140A10};
const Live<s32> text_bank_resource{0x80140AF0};
constexpr s32 languages = 6;

// Behind the game's own memory, where nobody writes.
constexpr Text empty_text{0x80810010};

const Live<u16> text_count{0x8017A4E0}, text_group_count{0x8017A4E8}, grouped_text_count{0x8017A4EA};
const Live<u16> option_group_count{0x8017A4F4}, option_count{0x8017A4F6}, option_text_count{0x8017A4F8};

extern Routine<void()> bind_text_bank;
extern Routine<void(u8 old, u8 wanted)> swap_text_bank;

static Resource text_bank() { return {s16(text_bank_resource)}; }

namespace {

// Tables that follow each other, each behind its length.
class Tables {
    const Resource resource;
    const u32 start, end;
    u32 next;

    void check(bool sound) const
    {
        if (!sound) base::fail("The texts in resource %u are damaged", u32(resource->id));
    }

    template <class T> Ptr<T> take(const Global<u16>& count)
    {
        check(next + 4 <= end);
        count = *Ptr<u32>(next);  // whose upper half may hold anything
        const Ptr<T> first{next + 4};
        next = first.address + ((count * u32(sizeof(T)) + 3) & ~3u);
        check(next <= end);
        return first;
    }

public:
    explicit Tables(Resource resource)
        : resource(resource), start(resource->address().address), end(start + resource->size), next(start)
    {}

    void take_numbers(const Global<u16>& count, const Global<Ptr<u16>>& numbers) { numbers = take<u16>(count); }

    // The file names them by their distance from its start. Those that nobody uses may lie anywhere.
    void take_texts(const Global<u16>& count, const Global<Ptr<Text>>& texts)
    {
        texts = take<Text>(count);
        for (s32 i = 0; i < count; ++i) {
            Text& text = texts[i];
            if (text.address < memory_start) text.address += start;
            if (text.address < start || text.address >= end) text = empty_text;
        }
    }
};

}

GAME_ROUTINE(0x800A4E58, void, bind_text_bank)()
{
    debug_noop(text_bank(), 0, 0);
    Tables tables(text_bank());
    tables.take_texts(text_count, text_bank_strings);
    tables.take_numbers(text_group_count, text_group_first);
    tables.take_texts(grouped_text_count, grouped_texts);
    tables.take_numbers(option_group_count, option_group_first);
    tables.take_numbers(option_count, option_first_text);
    tables.take_texts(option_text_count, option_texts);
}

// The new texts take the place of the old ones.
GAME_ROUTINE(0x800A501C, void, swap_text_bank)(u8 old, u8 wanted)
{
    const Resource bank = resource_find(old, Storage::Any);
    if (!bank || resource_find(wanted, Storage::Any)) return;
    while (gfx_tasks_in_flight) yield_hook();
    debug_noop(bank, 0, 0);
    bank->ready = bank->mirrored = 0;
    bank->id = wanted;
    resource_set_bank_type(bank);
    resource_read_data(bank);
}

// The wish stands in a profile, which may come from another player's controller pak.
static bool can_be_loaded(s32 wanted) { return wanted >= 0 && wanted < languages && resource_fits(u8(wanted), text_bank()); }

GAME_ROUTINE(0x800A510C, void, update_text_bank)()
{
    if (text_bank_loaded == text_bank_request || !can_be_loaded(text_bank_request)) return;
    swap_text_bank(text_bank_loaded, u8(text_bank_request));
    text_bank_loaded = text_bank()->id;
    bind_text_bank();
}

GAME_ROUTINE(0x800A5158, void, init_text_bank)()
{
    if (text_bank_ready) return;
    text_bank_ready = 1;
    text_bank_request = 0;
    text_bank_loaded = text_bank_default;
    const Resource bank = resource_load(text_bank_default, false, false, Storage::Fixed, nullptr);
    text_bank_resource = bank.number;
    resource_retain(bank);
    bind_text_bank();
    update_text_bank();
}

}
