#pragma once
#include "base/core/json.hpp"

// Events from places that must never wait: capture callbacks, the window tracker, a recording that fails.
namespace tarnivel::diagnostics {

enum class DiagnosticClass { observation, failure, process_exit };
void enqueue_recording_diagnostic(DiagnosticClass kind, const Json& event);
Json recording_diagnostic_queue_snapshot();

}
