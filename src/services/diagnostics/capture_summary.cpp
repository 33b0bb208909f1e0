#include "services/diagnostics/capture_summary.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json sanitize_capture_diagnostics(const Json&) { return missing<"diagnostics: how the screen is captured", Json>(); }

}
