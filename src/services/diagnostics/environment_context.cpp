#include "services/diagnostics/environment_context.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json compact_environment_section(std::string_view, const Json&) {
    return missing<"diagnostics: proxies and phases of the game", Json>();
}

}
