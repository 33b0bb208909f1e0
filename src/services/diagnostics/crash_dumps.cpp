#include "services/diagnostics/crash_dumps.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

void register_crash_dumps() { missing<"diagnostics: crash dumps">(); }

}
