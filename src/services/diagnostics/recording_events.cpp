#include "services/diagnostics/recording_events.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

void enqueue_recording_diagnostic(DiagnosticClass, const Json&) { missing<"diagnostics: recording events">(); }
Json recording_diagnostic_queue_snapshot() { return missing<"diagnostics: recording events", Json>(); }

}
