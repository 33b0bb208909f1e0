#include "services/diagnostics/system_resources.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json compact_system_resources(const Json&) { return missing<"diagnostics: resources of the machine", Json>(); }

}
