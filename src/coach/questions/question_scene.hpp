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

    std::string_view team() const { return team_label(context_.match().own_team); }
    std::string_view enemy_team() const { return team_label(other_team(context_.match().own_team)); }
    const LaneWaveReading& wave(std::string_view lane) const;  // of "top", "mid" and "bot"
    const std::optional<StandingTurrets>& turrets() const { return turrets_; }

    const LivePlayer* enemy_jungler() const { return enemy_jungler_; }
    bool is_enemy_jungler_dead() const { return enemy_jungler_ && enemy_jungler_->dead == true; }
    // Where he was seen last, if that was at most 20 seconds ago: "upper", "lower" or "mid"; else empty
    std::string_view enemy_jungler_half() const;

private:
    const CoachLiveContext& context_;
    const std::optional<StandingTurrets> turrets_;
    const LivePlayer* const enemy_jungler_;
    std::array<LaneWaveReading, 3> waves_;
};

}
