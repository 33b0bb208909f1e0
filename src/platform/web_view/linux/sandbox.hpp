#pragma once
#include "base/core/result.hpp"

namespace tarnivel {

// Whether web processes can be locked in here. The engine ends the whole program when one can't start in its sandbox,
// so it must be known before.
Result<> try_sandbox();

// The desktop may still name an accessibility bus whose socket somebody has tidied away. Its folder would be missed in
// every sandbox, so the pages then start without that bus.
void do_without_lost_accessibility_bus();

}
