#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/match_store/canonical_matches.hpp"

// Finds the recordings of a match again, and nobody else's.
namespace tarnivel::recording {

struct RecordedMatch {
    std::int64_t game_id = 0;
    std::string account;     // who asks
    std::string user_scope;  // and who is signed in
    bool operator==(const RecordedMatch&) const = default;
};
RecordedMatch match_of_current_player(std::int64_t game_id);
bool is_current_player(const RecordedMatch& match);  // who asked is still there; never when nobody plays
bool is_bound_to_player(const Json& document, std::string_view account, std::string_view user_scope);

// One record for each recording, the oldest first: its entry in the index, or what its own documents say. Reads files.
std::vector<Json> load_recording_source_index(const RecordedMatch& match, std::span<const std::filesystem::path> roots);
std::vector<Json> find_recording_source_index(std::int64_t game_id);  // of who is there now, in all folders

// Whether the document belongs to that match of that player. One that names no account needs another proof.
enum class RecordingScope { recorded_account, needs_proof, other };
RecordingScope check_recording_scope(const Json& document, const RecordedMatch& match);

// The match of a recording whose manifest says that it is this player's; 0 for any other. Whom a recording doesn't name
// isn't asked of its samples here.
std::int64_t own_recorded_game(const Json& manifest, std::string_view account, std::string_view user_scope);

// What a recording has kept of the official data: its "detail" or its "timeline"
std::optional<match_store::CanonicalRecord> read_official_evidence_for_game(std::int64_t game_id,
                                                                            std::string_view account,
                                                                            std::string_view kind);

std::int64_t recorded_runtime_decision_event_count(std::int64_t game_id);

}
