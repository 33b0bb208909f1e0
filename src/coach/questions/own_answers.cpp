/*
 * Answers two kinds of question without judging a fight: when a great monster appears, and what a
 * dead player should do about pushing or ganks. answer_objective_timer looks up the monster and
 * puts its state into one line, which serves as conclusion and within the situation.
 * self_respawn_answer gives nothing unless the player is known to be dead and the kind fits, so a
 * caller can go on to another answer.
 */
#include "coach/questions/own_answers.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

// Below 90 whole seconds the number is said in seconds, from 90 on timing_phrase words it: 89 is
// still in full, 90 isn't.
std::string until_spawn(double seconds, std::string_view locale) {
    constexpr std::int64_t said_in_full = 90;
    const std::int64_t whole = whole_seconds(seconds);
    return whole < said_in_full ? native_text(locale, "answer.seconds_in_full", fmt::arg("seconds", whole))
                                : timing_phrase(seconds, locale);
}

// Gone is checked before the time, since a monster that is gone may have a spawn time in the past
// and would otherwise be called there.
std::string timer_line(const ObjectiveTimer& timer, double eta, std::string_view locale) {
    const std::string_view monster = monster_phrase(timer.objective, locale);
    if (timer.is_gone) return native_text(locale, "answer.timer.gone", fmt::arg("monster", monster));
    if (eta <= 0) return native_text(locale, "answer.timer.there", fmt::arg("monster", monster));
    return native_text(locale, "answer.timer.soon", fmt::arg("monster", monster),
                       fmt::arg("time", until_spawn(eta, locale)));
}

}

LiveAnswer answer_objective_timer(const CoachLiveContext& context, std::string_view objective,
                                  std::string_view locale) {
    constexpr std::string_view kind = "objective_timer";
    const ObjectiveTimerSet set = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* timer = set.find(objective, context.game_time);
    if (!timer) return unsupported_question_answer(locale);
    const auto say = [&](std::string_view key) { return std::string(native_text(locale, key)); };
    // Checks the objective found, because "next" may lead to a dragon. Baron, Herald and grubs can
    // be answered though the dragon's type is unclear.
    if (set.is_dragon_uncertain && one_of(timer->objective, {"dragon", "elder"}))
        return cannot_judge(kind, "live_question.timer.unknown", say("answer.timer.uncertain"), {"dragon_type_unknown"},
                            locale);

    // Zero or less once it has appeared. The evidence keeps the spawn time as it is, but its etaS
    // stops at 0.
    const double eta = timer->spawns_at - context.game_time;
    std::string line = timer_line(*timer, eta, locale);
    // Must be built before line is moved into the conclusion below.
    std::string situation = native_text(locale, "answer.short", fmt::arg("conclusion", line));
    return answer_with_detail(
        {.kind = kind,
         .copy_id = "live_question.timer",
         .stance = "timer",
         .locale = locale,
         .conclusion = std::move(line),
         .situation = std::move(situation),
         .spoken = {},
         .options = {{say("answer.timer.lanes"), say("answer.timer.lanes_why")},
                     {say("answer.timer.vision"), say("answer.timer.vision_why")}},
         .evidence = Json::object(
             {{"objective", timer->objective}, {"spawnAt", timer->spawns_at}, {"etaS", std::max(eta, 0.0)}})},
        say("answer.timer.detail"));
}

// The kind decides the wording alone; both answers have the same stance, wait_respawn, and the
// same evidence.
std::optional<LiveAnswer> self_respawn_answer(const LiveMatch& match, std::string_view kind, std::string_view locale) {
    const bool is_push = kind == "push_wave";
    // Unknown is treated like alive: the comparison with true fails for both. It also stands
    // before me() is dereferenced.
    if (match.own_dead() != true || (!is_push && kind != "gank_risk")) return {};
    const auto respawn = match.me()->respawns_in;
    // Less than a second left counts as no time known: 0.6 leads to the "unknown" text and an
    // empty respawnS, 12 to the text with seconds.
    const auto seconds = respawn && *respawn >= 1 ? std::optional(whole_seconds(*respawn)) : std::nullopt;
    std::string conclusion(native_text(locale, is_push ? "answer.dead.push_wave" : "answer.dead.gank_risk"));
    // Formats from conclusion, so it has to come before the move below.
    std::string spoken = native_text(locale, "answer.short", fmt::arg("conclusion", conclusion));
    return LiveAnswer{
        .kind = is_push ? "push_wave" : "gank_risk",
        .copy_id = is_push ? "live_question.push.respawn" : "live_question.gank.respawn",
        .stance = "wait_respawn",
        .locale = locale,
        .conclusion = std::move(conclusion),
        .situation = seconds ? native_text(locale, "answer.dead.soon", fmt::arg("seconds", *seconds))
                             : std::string(native_text(locale, "answer.dead.unknown")),
        .spoken = std::move(spoken),
        .evidence = Json::object({{"source", "self_respawn"}, {"selfDead", true}, {"respawnS", seconds}})};
}

}
