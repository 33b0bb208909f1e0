#include "services/diagnostics/input_capture.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json compact_input_capture(const Json&) { return missing<"diagnostics: input captures", Json>(); }
Json compact_input_capture_section(std::string_view, const Json&) {
    return missing<"diagnostics: input captures", Json>();
}

}
