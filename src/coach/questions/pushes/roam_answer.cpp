/*
 * Decides whether the player may leave his lane, by the first check that applies: death, low
 * health, where his wave stands, and last his lane opponent. A wave at his own turret holds him,
 * one at the enemy's frees him, and otherwise he is told to push before he goes. The answers share
 * the kind "push_wave" and differ in stance and text.
 */
#include "coach/questions/pushes/roam_answer.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

LiveAnswer answer_roam(const CoachLiveContext& context, std::string_view locale) {
    constexpr std::string_view kind = "push_wave";
    constexpr double low = 0.4;
    const LiveMatch& match = context.match();
    if (match.own_dead() == true) {
        const std::string time = timing_phrase(match.me()->respawns_in.value_or(0), locale);
        // Until laning ends nobody is looked for, so `best` stays null and the lane text is used,
        // as it is later when no friend is found.
        const LivePlayer* best =
            context.game_time < laning_ends ? nullptr : best_company(friends_of_player(match), match);
        return plain_answer(
            kind, "wait_respawn",
            native_text(locale, best ? "roam.dead.team" : "roam.dead.lane", fmt::arg("time", time),
                        fmt::arg("name", best ? everyday_champion_name(best->champion_name, locale) : std::string())),
            locale);
    }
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
    // An unknown opponent counts as alive. The stance is "push" either way, only the text changes.
    const bool is_alone = opponent && opponent->dead == true;
    return is_alone ? say("push", "roam.opponent_dead") : say("push", "roam.push_first");
}

}
