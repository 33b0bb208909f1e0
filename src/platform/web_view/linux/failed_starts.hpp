#pragma once
#include <functional>

namespace tarnivel {

// Where the process of a page ends before it has said who it is, the web engine would end the whole program. It doesn't
// hear of that any more, and so waits for good: this function, called on the user-interface thread, gives up on the
// process for it.
void survive_failed_starts(std::function<void()> give_up);

}
