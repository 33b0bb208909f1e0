#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The goals that a player can train (resources/training/catalog.json). Ids are taken with blanks around them.
namespace tarnivel::coach {

struct ChallengeTier {
    std::string tier, label;
    std::uint64_t success_target = 0;  // in one match
    std::uint64_t streak_target = 0;   // such matches in a row
};

struct TrainingChallenge {
    std::string id, title, role, kind, category, champion_key, match_window, progress_noun, success_verb, summary,
        action, validation;
    std::uint64_t attempt_limit = 0;  // of those that count in one match
    std::vector<std::string> rules;
    std::vector<ChallengeTier> tiers;  // the easiest first

    const ChallengeTier* find_tier(std::string_view tier) const;
    const ChallengeTier& tier_or_first(std::string_view tier) const;
    const ChallengeTier* tier_after(std::string_view tier) const;  // none after the last one, or an unknown one
};

const TrainingChallenge* find_training_challenge(std::string_view id);
const TrainingChallenge& training_challenge_or_default(std::string_view id);
std::span<const std::string_view> training_challenge_ids();

Result<std::vector<TrainingChallenge>> read_training_catalogue(const Json& document);

}
