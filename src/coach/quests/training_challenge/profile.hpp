#pragma once
#include <functional>
#include <map>
#include <optional>
#include "coach/quests/training_challenge/catalogue.hpp"
#include "coach/quests/training_challenge/weekly_history.hpp"

// What one player has trained: "training_challenge_profile_v1", and how his matches and choices change it. Times are
// Unix milliseconds, 0 for never.
namespace tarnivel::coach {

struct ChallengeSelection {
    std::string challenge_id, tier;
    std::string selection_mode = "system_auto", state = "active";  // "completed" once its last tier is done
    std::uint64_t selected_at_ms = 0;
};

struct TierProgress {
    std::uint64_t current_streak = 0, best_streak = 0, completed_matches = 0;
    std::optional<std::string> last_match_id, last_match_outcome;
    std::uint64_t last_match_attempts = 0, last_match_successes = 0, updated_at_ms = 0;
};

struct RecentChallengeMatch {
    std::optional<std::string> match_id;
    std::string tier, tier_label, outcome;
    std::uint64_t attempts = 0, successes = 0, attempt_limit = 0, success_target = 0;
    bool match_completed = false;
    std::uint64_t recorded_at_ms = 0;
    Json records = Json::array();
};

struct ChallengeProgress {
    std::map<std::string, TierProgress, std::less<>> tiers;
    std::vector<RecentChallengeMatch> recent_matches;  // the newest first
};

struct TrainingProfile {
    TrainingProfile();  // of somebody who hasn't trained yet

    const TierProgress& progress_of(std::string_view challenge_id, std::string_view tier) const;
    std::span<const RecentChallengeMatch> recent_matches_of(std::string_view challenge_id) const;

    ChallengeSelection active;
    std::map<std::string, ChallengeProgress, std::less<>> challenges;
    WeeklyChallengeHistory weekly_history;
};

// Strict about what it holds; what the catalogue doesn't know any more is left out.
Result<TrainingProfile> read_training_profile(const Json& document);
Json training_profile_json(const TrainingProfile& profile);

// What time alone brings: a new week, and the next tier after enough matches in a row
void refresh_training_profile(TrainingProfile& profile, std::uint64_t now_ms);

void select_training_challenge(TrainingProfile& profile, const TrainingChallenge& challenge, std::uint64_t now_ms);

// How a match went that was played for a challenge
struct ChallengeResult {
    std::string challenge_id, tier;
    std::string match_id;  // empty when unknown
    std::uint64_t attempts = 0, successes = 0;
    std::uint64_t unassessed = 0;  // what might have been one or the other
    Json records;                  // one of each attempt
};
// "completed", "missed", "unassessed" or "not_triggered"; only the first two change a streak.
std::string_view outcome_of(const ChallengeResult& result);
// Each match once
void settle_challenge_match(TrainingProfile& profile, const ChallengeResult& result, std::uint64_t now_ms);

}
