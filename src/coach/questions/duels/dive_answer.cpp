/*
 * Answers whether to dive an enemy under his tower, for the player himself and for a teammate.
 * answer_dive builds on a finished strength answer and adds health and the minion wave.
 * answer_dive_elsewhere returns an answer only if the target was just seen somewhere that makes
 * the question pointless, and nothing otherwise. answer_dive_of_others has no such strength answer
 * and compares the gathered strengths of the two champions instead.
 */
#include "coach/questions/duels/dive_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/duels/strength_factors.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

// The minions are seen, and none of them takes the tower's shots.
bool is_wave_elsewhere(const CoachLiveContext& context) {
    // A role without a lane has no wave to judge. Like an unreadable wave below, this gives false,
    // so that missing knowledge alone doesn't speak against the dive.
    const auto lane = role_lane_word(context.lcu_cycle.role);
    if (!lane) return false;
    const LaneWaveReading wave = QuestionScene(context).wave(*lane);
    return wave.is_available && wave.push != "unknown" && wave.at != LaneWaveReading::At::enemy_turret;
}

}

LiveAnswer answer_dive(const CoachLiveContext& context, const StrengthAnswer& strength, std::string_view locale) {
    constexpr double hurt = 0.5;
    constexpr std::int64_t clear = 2;
    // Unknown health counts as full and raises no objection, while an unknown score counts as even
    // and so never leads to a yes.
    const double health = context.match().own.health_share().value_or(1);
    const std::int64_t score = strength.evidence["vsYou"]["score"].as_i64().value_or(0);
    const HealthWords words = health_words(health);
    // The first objection wins. A score of 3 at 45 percent health gives "dive.hurt", a score of 1
    // at full health "dive.even". The wave is looked up only when the score is at least 2 and
    // health at least half, and it's the last thing that can prevent a yes.
    const std::string_view key = score <= -clear              ? "dive.no"
                                 : health < hurt              ? "dive.hurt"
                                 : score < clear              ? "dive.even"
                                 : is_wave_elsewhere(context) ? "dive.no_wave"
                                                              : "dive.yes";
    LiveAnswer answer = plain_answer(
        "fight_assessment", key,
        native_text(locale, key, fmt::arg("percent", words.percent), fmt::arg("tenths", words.tenths)), locale);
    // The verdict on the dive becomes the answer, and the spoken strength answer moves into the
    // situation behind it.
    answer.situation = strength.voice_line;
    answer.evidence = strength.evidence;
    return answer;
}

std::optional<LiveAnswer> answer_dive_elsewhere(const Json& facts, const Json& plan, std::string_view locale) {
    constexpr double fresh = 30;
    const Json& target = plan["targetRef"];
    // "Their jungler is top, can I dive her?" names another's lane, and "can I dive bot?" nobody.
    const Json& place = plan["lane"];
    // With a place in the question, the target counts only if it was named explicitly.
    if (place.is_text() && plan["assassinTargetExplicit"] != Json(true)) return {};
    const auto players = facts["players"].items();
    const auto player = std::ranges::find(players, target, [](const Json& each) { return each["id"]; });
    // A target that is unknown, dead or not an enemy gets no answer here.
    if (player == players.end() || (*player)["dead"] == Json(true) || (*player)["side"] != Json("enemy")) return {};
    const Json& seen = latest_sighting(*player);
    const auto lane = gank_lane(seen["region"]);
    // Without a place in the question, any lane but the jungle will do, as the lane is then
    // compared with itself. Seen top, he is in lane if no place was named, but not if the player
    // asked about bot.
    const bool is_in_lane = lane && lane != "jungle" && lane == place.as_text().value_or(*lane);
    // A sighting of unknown age is treated as 30 seconds old and thus as too old, so only a known,
    // recent one yields an answer.
    if (is_in_lane || seen["ageSec"].as_f64().value_or(fresh) >= fresh) return {};
    return plain_answer("fight_assessment", "dive.elsewhere",
                        native_text(locale, "dive.elsewhere",
                                    fmt::arg("place", answer_whereabouts(facts, text_of(target), locale).conclusion)),
                        locale);
}

LiveAnswer answer_dive_of_others(const LiveMatch& match, const LivePlayer& diver, const LivePlayer& target,
                                 std::string_view locale) {
    constexpr double makes_up_for_tower = 1000;  // in gold
    const std::vector<double> strengths = gathered_strengths({&diver, &target}, match);
    // The strengths come back in the order in which the players were passed, diver first. With
    // 9500 against 8500 the lead is exactly 1000 and the answer is yes.
    const bool can_dive = strengths[0] - strengths[1] >= makes_up_for_tower;
    return plain_answer("fight_assessment", can_dive ? "dive.others.yes" : "dive.others.no",
                        native_text(locale, can_dive ? "dive.others.yes" : "dive.others.no",
                                    fmt::arg("diver", everyday_champion_name(diver.champion_name, locale)),
                                    fmt::arg("target", everyday_champion_name(target.champion_name, locale))),
                        locale);
}

}
