#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Two players of the match's facts, and what is known of their duel
struct DuelSides {
    const Json &own, &target;
    const Json& context;  // build_duel_context
    const Json& facts;
    std::string_view mode;  // "trade" in lane, "kill" later
    double game_time = 0;
    std::optional<double> health;  // the player's, as a part of a full bar

    std::int64_t own_level() const { return own["level"].as_i64().value_or(0); }
    std::int64_t target_level() const { return target["level"].as_i64().value_or(0); }
};

// One thing that speaks for the player (above 0) or for the enemy, or that is merely worth saying (0)
struct StrengthFactor {
    int score = 0;
    std::string_view kind;  // "level", "equipment", …
    std::string zh, en;
    Json source;

    const std::string& text(std::string_view locale) const { return locale == "en-US" ? en : zh; }
    Json to_json() const;
};
std::vector<StrengthFactor> strength_factors(const DuelSides& sides);

std::optional<bool> has_ignite(const Json& player);  // nothing while not both of his spells are known

// "三成", "30%": of a full bar, and never nothing
struct HealthWords {
    std::uint64_t percent;
    std::string tenths;
};
HealthWords health_words(double health);

}
