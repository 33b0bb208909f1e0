#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include "services/match_store/canonical_matches.hpp"

namespace tarnivel::match_history {

// What a recording of the match has kept of the official data: its "detail" or its "timeline". Only of a recording that
// was made for the same account.
std::optional<match_store::CanonicalRecord> read_official_evidence_for_game(std::int64_t game_id,
                                                                            std::string_view account_key,
                                                                            std::string_view kind);

// Recordings lie above this library: set-up says who reads them. Until then nothing is found.
using RecordedEvidenceReader =
    std::function<std::optional<match_store::CanonicalRecord>(std::int64_t, std::string_view, std::string_view)>;
void set_recorded_evidence_reader(RecordedEvidenceReader reader);

}
