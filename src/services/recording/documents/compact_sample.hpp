#pragma once
#include "base/core/json_selection.hpp"

// Samples of the game are kept by the thousand. Those of a recording without a video keep only what is read later.
namespace tarnivel::recording {

Json build_telemetry_sample(const Json& sample);

// Most of it compressed: "recording-gzip-v1", or "telemetry-gzip-v1" for a compact one.
Result<Json> encode_recording_sample(const Json& sample, std::string_view encoding);
Result<Json> store_recording_sample(const Json& sample, bool telemetry_only);
// What isn't compressed comes back as it is. References to other lines stay:
// services/recording/replay/recorded_rows.hpp
Result<Json> decode_stored_sample_row(const Json& stored);
// The same, but of the compressed part only what is wanted.
Result<Json> decode_part_of_sample(const Json& stored, const JsonSelection& wanted);
// What reviews read of a stored line, as build_telemetry_sample gives it, but without the facts for a replay. All else
// is passed over, not built.
Result<Json> read_sample_line(std::string_view line);
// The game's own data, what was seen, and the player's role; for reviews of reminders
Result<Json> decode_sample_for_review(const Json& stored);

// How a place on the minimap was found, where that is one of the known ways
void telemetry_position_confidence(const Json& entry, Json& into);

}
