// What the library knows from its start to its end. Each start makes all of it anew, so that no subject can be forgotten
// there. What outlives the library, such as its lock and the ring that the console plays, stands in ordinary variables.
#pragma once

namespace game::synth {

class RunStateBase {
    RunStateBase* const next;

protected:
    RunStateBase();
    virtual void renew() = 0;

public:
    RunStateBase(const RunStateBase&) = delete;
    static void renew_all();
};

// For static variables.
template <class State> class RunState : RunStateBase {
    State state{};

    void renew() override { state = State{}; }

public:
    State& operator*() { return state; }
    State* operator->() { return &state; }
};

}
