#pragma once
#include <string>
#include "base/core/async.hpp"
#include "platform/web_view/schemes.hpp"

namespace tarnivel::overlays {

// Pages get the sound of a line from "/speech/LOCALE?text=...", beside the overlays' files.
bool is_spoken_line(const SchemeRequest& request);
void serve_spoken_line(TaskPool& tasks, SchemeRequest request, SchemeResponder responder);

}
