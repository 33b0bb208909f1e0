#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The games of this week and the last in which the player was on a training challenge. Weeks begin on Monday, in UTC+8.
namespace tarnivel::coach {

using ChallengeIds = std::span<const std::string_view>;  // all that there are

struct WeeklyChallengeEntry {
    std::string challenge_id, match_id;
    std::string outcome;  // "missed", "completed", "unassessed" or "not_triggered"
    std::uint64_t recorded_at_ms = 0;
    bool operator==(const WeeklyChallengeEntry&) const = default;
};

struct WeeklyChallengeHistory {
    std::vector<WeeklyChallengeEntry> entries;  // the newest first
    std::uint64_t coverage_started_at_ms = 0;   // from then on nothing is missing; 0: not begun
    bool truncated = false;                     // a game since the beginning is missing
    bool operator==(const WeeklyChallengeHistory&) const = default;
};

// From "training_challenge_weekly_history_v1"
WeeklyChallengeHistory read_weekly_challenge_history(const Json& document, ChallengeIds known);
Json weekly_challenge_history_json(const WeeklyChallengeHistory& history);

// Each game of a challenge once, and no more of them than are kept
void normalize_weekly_challenge_history(WeeklyChallengeHistory& history);

// Drops what lies before last week. A history that hasn't begun takes over the candidates.
void roll_weekly_history(WeeklyChallengeHistory& history, std::uint64_t now_ms, std::span<const Json> candidates,
                         ChallengeIds known);

// A game that can't be named isn't listed, but its gap is noted.
void record_weekly_challenge_match(WeeklyChallengeHistory& history, WeeklyChallengeEntry entry, ChallengeIds known);

}
