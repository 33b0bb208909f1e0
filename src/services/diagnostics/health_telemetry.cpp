#include "services/diagnostics/health_telemetry.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

void start_health_telemetry_session(std::string_view) { missing<"diagnostics: health session">(); }
void start_health_telemetry_report(Application&, TaskPool&) { missing<"diagnostics: health report at start">(); }
void mark_session_clean_exit() { missing<"diagnostics: clean exit mark">(); }

}
