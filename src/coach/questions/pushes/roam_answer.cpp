#include "coach/questions/pushes/roam_answer.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

LiveAnswer answer_roam(const CoachLiveContext& context, std::string_view locale) {
    constexpr std::string_view kind = "push_wave";
    constexpr double low = 0.4;
    const LiveMatch& match = context.match();
    if (auto waiting = self_respawn_answer(match, kind, locale)) return *std::move(waiting);
    const auto say = [&](std::string_view stance, std::string_view key) {
        return plain_answer(kind, stance, std::string(native_text(locale, key)), locale);
    };
    if (match.own.health_share().value_or(1) < low) return say("recall", "roam.low_health");

    using enum LaneWaveReading::At;
    const auto lane = role_lane_word(context.lcu_cycle.role);
    const LaneWaveReading wave = lane ? QuestionScene(context).wave(*lane) : LaneWaveReading();
    if (wave.at == ally_turret) return say("hold", "roam.wave_at_ours");
    if (wave.at == enemy_turret) return say("roam", "roam.wave_at_theirs");
    const LivePlayer* opponent = match.lane_opponent();
    const bool is_alone = opponent && opponent->dead == true;
    return is_alone ? say("push", "roam.opponent_dead") : say("push", "roam.push_first");
}

}
