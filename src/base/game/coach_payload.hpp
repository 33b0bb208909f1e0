#pragma once
#include <string_view>
#include "base/core/json_fields.hpp"

// Bounds for documents that lane evaluations, status lights and coach notes pass on: without pictures and raw game
// data, with texts and lists of a sensible length.
namespace tarnivel {

// What the top lane's status names as its source.
inline constexpr std::string_view top_status_source = "local_top_status";

// Members that the caller has no use for are dropped at every depth.
Json compact_coach_payload(const Json& value, Keys dropped = {});

// What a note keeps of a status bubble. Only decisions that can be followed up keep their details.
Json build_coach_note_fields(const Json& status, Keys dropped = {});

}
