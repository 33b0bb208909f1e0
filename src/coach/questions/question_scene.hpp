#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/facts/arrivals.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/facts/lane_wave_reading.hpp"

namespace tarnivel::coach {

// What questions about monsters and lanes have in common: the waves, and the enemy jungler
class QuestionScene {
public:
    explicit QuestionScene(const CoachLiveContext& context);

    std::string_view team() const { return team_; }
    std::string_view enemy_team() const { return team_ == "ORDER" ? "CHAOS" : "ORDER"; }
    const LaneWaveReading& wave(std::string_view lane) const;  // of "top", "mid" and "bot"
    const std::optional<StandingTurrets>& turrets() const { return turrets_; }

    const Json* enemy_jungler() const { return enemy_jungler_; }
    bool is_enemy_jungler_dead() const { return enemy_jungler_ && (*enemy_jungler_)["isDead"].as_bool() == true; }
    // Where he was seen last, if that was at most 20 seconds ago: "upper", "lower" or "mid"; else empty
    std::string_view enemy_jungler_half() const;

private:
    const CoachLiveContext& context_;
    const std::string_view team_;
    const std::optional<StandingTurrets> turrets_;
    const Json* enemy_jungler_;
    std::array<LaneWaveReading, 3> waves_;
};

}
