#pragma once
#include <span>
#include <string>
#include <vector>
#include "coach/reminder_review/reviewed_match.hpp"

namespace tarnivel::coach {

// Rules as they would have been in force in a match
struct TriedRules {
    std::string_view density;
    Json rules;
    std::uint64_t epoch = 0;  // of the library that they come from
};

// When these rules would have spoken in the match: for each list {gameId, available, unavailableReason, rules,
// visualAvailable, legacyNarrowingUpperBound}, with {ruleId, name, text, gameTimes, inactiveAtDensity} for each rule.
// The times, in seconds, are null for a rule that the recording can't judge; `unavailableReason` says why. With
// `legacyNarrowingUpperBound` the calls to the jungler may be more than there were. Fails when the scope ends before.
Result<std::vector<Json>> replay_rules(const ReviewedMatch& match, std::span<const TriedRules> tried,
                                       const Scope& scope);

// The same for a match that can't be replayed
Json match_without_replay(std::string_view game_id, std::string_view reason);

}
