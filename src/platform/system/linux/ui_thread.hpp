#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

struct UiWork {
    std::function<void(std::function<void()> finished)> begin;  // returns at once; `finished` may be called later
    std::function<void()> cancel;                               // when the scope ends first; may be empty
};

// Runs toolkit calls on the program's main thread, where its windows live, and waits until they have finished. On that
// thread itself the other windows are served meanwhile. Fails with "no_display" when there is none.
Result<> run_on_ui_thread(const Scope& scope, UiWork work);

}
