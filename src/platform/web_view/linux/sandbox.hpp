#pragma once
#include <webkit2/webkit2.h>
#include "base/core/result.hpp"

namespace tarnivel {

// Whether web processes can be locked in here. The engine ends the whole program when one can't start in its sandbox,
// so it must be known before.
Result<> try_sandbox();

// Gives pages the folder of the sound server's socket, where that is its own. The engine lets them have the socket
// alone, and when the server starts again there is another one, so that they would be silent for good.
void share_sound_server(WebKitWebContext* context);

// The desktop may still name an accessibility bus whose socket somebody has tidied away. Its folder would be missed in
// every sandbox, so the pages then start without that bus.
void do_without_lost_accessibility_bus();

}
