#pragma once
#include "base/core/json.hpp"

// What the parts that see the screen report about themselves at this moment. Null while there is nothing to tell.
namespace tarnivel::diagnostics {

Json runtime_diagnostics_snapshot();  // how the screen is captured, and what that costs
Json ocr_timeline_snapshot();         // what the reading of texts on the screen met lately

}
