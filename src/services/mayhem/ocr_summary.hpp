#pragma once
#include "base/core/json.hpp"

namespace tarnivel::mayhem {

// What support may see of the last offer that was read on the screen: which augments, how surely and how fast, but not
// the texts.
Json summarize_mayhem_ocr(const Json& panel);

}
