#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// The areas that a checkpoint tells of. What doesn't fit is taken from them in this order.
inline constexpr std::string_view checkpoint_sections[] = {"webviewProcessFailures",
                                                           "rendererDiagnosticLimiter",
                                                           "mayhemOcrTimeline",
                                                           "mayhemDeliveryTimeline",
                                                           "smoothModeTimeline",
                                                           "lcuConnectionTimeline",
                                                           "postgameGenerationTimeline",
                                                           "gameWindowProcessTimeline",
                                                           "processPerformance",
                                                           "systemResources",
                                                           "gameDisplayObservations",
                                                           "rawMouseInput",
                                                           "mouseKeySampler",
                                                           "hpCapture",
                                                           "passiveMouseHook",
                                                           "keyboardHook",
                                                           "proxyContext",
                                                           "gameflowObservations",
                                                           "mayhemCaptureDiagnostics"};

// What of them may lie on the disk: counts, codes, times and short words that the program itself made, never texts,
// paths or names. What was reduced once stays as it is.
Json project_archive_diagnostics(const Json& diagnostics);

// For most sections, and for whatever else is stored there: members with known names, words without spaces, the ends
// of lists.
Json project_metadata_value(const Json& value, int depth = 0);

}
