#pragma once
#include <string>
#include <string_view>
#include "services/sidecar/sidecar_core.hpp"

// What the sidecar keeps of the minimap is large and asked for often, so each answer has a bound and little time.
namespace tarnivel::sidecar {

struct MinimapRequest {
    std::string path;
    HttpHeaders headers;
    Duration longest_wait = 1500ms;
    std::size_t longest_answer = 0;
};
// Fails with one of these words after the prefix: "_transport", "_not_ready", "_size" or "_json".
Result<Json> request_minimap(const Scope& scope, const SidecarCore& core, const SidecarRun& run, MinimapRequest request,
                             std::string_view prefix);

}
