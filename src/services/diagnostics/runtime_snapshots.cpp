/*
 * Answers both snapshot requests through one shared template, given a description of the topic and
 * the Json result type.
 */
#include "services/diagnostics/runtime_snapshots.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json runtime_diagnostics_snapshot() { return missing<"diagnostics: how the screen is captured", Json>(); }
Json ocr_timeline_snapshot() { return missing<"diagnostics: how texts on the screen are read", Json>(); }

}
