#pragma once
#include "base/core/async.hpp"

namespace tarnivel::test {

// How long a test waits for what should happen. It goes on as soon as that has happened: only a fault takes so long, or
// a machine that is busy with other tests. It is for one step, never for all that a test does.
inline constexpr Duration patience = 120s;

// Each step tells that it begins. Where none does for many times as long, the tests hang, and end.
void begin_step();

// For what nobody tells of. False when it doesn't come true.
template <class Test>
bool eventually(Test test, Duration most = patience) {
    begin_step();
    const Scope limit = Scope().within(most);
    while (!test())
        if (!limit.sleep(10ms)) return false;
    return true;
}

}
