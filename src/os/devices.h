// The console's other devices: the signal processor, sound, controllers and their rumble paks.
#pragma once

#include "os/messages.h"

namespace miravon {

// Devices answer with the message that the game chose for their event. Software and Reset never happen here.
enum class OSEvent : s32 { Software = 0, SignalProcessor = 4, Controllers = 5, Audio = 6, DisplayProcessor = 9, Reset = 14 };
extern Routine<void(OSEvent event, Ptr<MessageQueue> queue, Message message)> osSetEventMesg;

constexpr u32 graphics_task = 1, audio_task = 2;

struct OSTask {
    u32 type;
    u32 flags;
    Ptr<void> boot_code;
    u32 boot_code_size;
    Ptr<void> microcode;
    u32 microcode_size;
    Ptr<void> microcode_data;
    u32 microcode_data_size;
    Ptr<void> stack;
    u32 stack_size;
    Ptr<void> output;
    Ptr<void> output_size;
    Ptr<void> data;
    u32 data_size;
    Ptr<void> yield_data;
    u32 yield_data_size;
};
static_assert(sizeof(OSTask) == 64);
extern Routine<void(Ptr<OSTask> task)> osSpTaskStartGo;

extern Routine<s32(Ptr<void> samples, u32 size)> osAiSetNextBuffer;
extern Routine<s32(u32 frequency)> osAiSetFrequency;

struct OSContStatus {
    Small<u16> type;
    Small<u8> status, error;
};
struct OSContPad {
    Small<u16> buttons;
    Small<s8> stick_x, stick_y;
    Small<u8> error;
    GAP(0x05, 0x06)
};
static_assert(sizeof(OSContPad) == 6);

extern Routine<s32(Ptr<MessageQueue> queue, Ptr<u8> pattern, Ptr<OSContStatus> status)> osContInit;
extern Routine<s32(Ptr<MessageQueue> queue)> osContStartQuery, osContStartReadData;
extern Routine<void(Ptr<OSContStatus> status)> osContGetQuery;
extern Routine<void(Ptr<OSContPad> pads)> osContGetReadData;

struct OSPfs;
extern Routine<s32(Ptr<MessageQueue> queue, Ptr<OSPfs> pak, s32 channel)> osMotorInit;
extern Routine<s32(Ptr<OSPfs> pak, s32 on)> osMotorAccess;

}
