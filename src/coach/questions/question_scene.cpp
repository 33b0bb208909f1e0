/*
 * Reads the three lane waves and the turrets once, on construction, so that several checks of one
 * question can share them. It keeps a reference to the context, which has to outlive it.
 */
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

QuestionScene::QuestionScene(const CoachLiveContext& context)
    : context_(context),
      turrets_(standing_turrets(context.match())),
      enemy_jungler_(context.match().jungler(other_team(context.match().own_team))) {
    const auto read = [&](std::string_view lane) {
        return lane_wave_reading(context.map_position_evidence, {lane, team()}, turrets_);
    };
    // The order is the one by which wave() picks its index; there any other lane name falls to
    // "bot".
    waves_ = {read("top"), read("mid"), read("bot")};
}

const LaneWaveReading& QuestionScene::wave(std::string_view lane) const {
    return waves_[lane == "top" ? 0 : lane == "mid" ? 1 : 2];
}

std::string_view QuestionScene::enemy_jungler_half() const {
    constexpr double longest_age = 20;
    const auto& last = context_.sightings.jungler.last;
    // -1 means never seen. A sighting dated after the current game time also turns out negative
    // and is refused.
    const double age = last ? context_.game_time - last->game_time : -1;
    return age >= 0 && age <= longest_age && !is_enemy_jungler_dead() ? last->side : std::string_view();
}

}
