#pragma once
#include "services/sidecar/sidecar_core.hpp"

// What the sidecar gives recordings of the minimap besides the frames that everybody sees. Each answer is of this very
// match, and of the run of the sidecar that was asked; the errors are codes.
namespace tarnivel::sidecar {

// The latest picture of the minimap: "minimap_recording_v1"
Result<Json> minimap_recording_document(const Scope& scope, SidecarCore& core, std::int64_t game_id);

// What it took for icons on the minimap, in the frames after that one. Only while the user agrees to reports of it.
Result<Json> minimap_candidates(const Scope& scope, SidecarCore& core, std::int64_t game_id, std::uint64_t after);

}
