#include "services/match_history/recorded_evidence.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::match_history {

// Recordings lie above this library: their reader will be registered here.
std::optional<match_store::CanonicalRecord> read_official_evidence_for_game(std::int64_t, std::string_view,
                                                                            std::string_view) {
    return missing<"match history: evidence from recordings">();
}

}
