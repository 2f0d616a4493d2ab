/*
 * Unwinds from a signal's handler to the code that the signal interrupted, and keeps only the
 * frames from there on. Each thread's way_out points to the jump buffer of its innermost walk, so
 * a fault on the way can end it.
 */
#include "diagnostics/stack.h"

#include <setjmp.h>
#include <unwind.h>

namespace dravik {

namespace {

struct Walk {
    Stack& stack;
    bool has_left_handler = false;
};

}

static constinit thread_local sigjmp_buf* way_out = nullptr;

static _Unwind_Reason_Code note_frame(_Unwind_Context* frame, void* data)
{
    auto& [stack, has_left_handler] = *static_cast<Walk*>(data);
    const std::uintptr_t address = _Unwind_GetIP(frame);
    if (address == 0 || stack.depth == stack.addresses.size()) return _URC_END_OF_STACK;
    // The handler's own frames come first. They are skipped until one has the interrupted address,
    // already entry 0.
    if (has_left_handler) stack.addresses[stack.depth++] = address;
    else has_left_handler = address == stack.addresses[0];
    return _URC_NO_REASON;
}

[[gnu::noipa]] static void follow(Stack& stack)
{
    Walk walk{stack};
    sigjmp_buf here;
    sigjmp_buf* const before = way_out;  // a signal can interrupt another's handler
    way_out = &here;
    if (sigsetjmp(here, true) == 0) _Unwind_Backtrace(note_frame, &walk);
    way_out = before;
}

Stack interrupted_stack(const ucontext_t& context)
{
    Stack stack{{std::uintptr_t(context.uc_mcontext.gregs[REG_RIP])}, 1};
    follow(stack);
    return stack;
}

void leave_broken_stack()
{
    if (way_out) siglongjmp(*way_out, 1);
}

}
