/*
 * Turns something judged from the state of the players into an event, and compares two players of
 * the same role. A Duel gives the leads, needed_creep_lead the bar for creeps, and duel_evidence
 * the facts that can go into build_runtime_event as evidence. No state is kept between calls.
 */
#include "coach/quests/runtime_events.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

// Both numbers become signed before the subtraction: 50 against 56 gives -6, where unsigned
// numbers would wrap round to a huge one. If either is unknown the result is empty, which is not
// the same as an even 0.
std::optional<std::int64_t> difference(std::optional<std::uint64_t> own, std::optional<std::uint64_t> theirs) {
    if (!own || !theirs) return {};
    return static_cast<std::int64_t>(*own) - static_cast<std::int64_t>(*theirs);
}

}

Json build_runtime_event(const RuntimeFinding& finding, Json evidence) {
    // Has to happen before the evidence is moved into the event below.
    set_both(evidence, "eventType", "event_type", finding.type);
    const std::string time = format_game_clock(finding.game_time);
    // The same method and number give the same id again: adc_cs_lead_minute with 600 becomes
    // adc_cs_lead_minute_600.
    Json event = Json::object({{"id", fmt::format("{}_{}", finding.method_id, finding.id)},
                               {"source", "runtime_state"},
                               {"time", time},
                               {"label", fmt::format("{} {}", time, finding.label)},
                               {"points", finding.points},
                               {"evidence", std::move(evidence)}});
    set_both(event, "eventType", "event_type", finding.type);
    set_both(event, "gameTimeSec", "game_time_sec", finding.game_time);
    set_both(event, "methodId", "method_id", finding.method_id);
    return event;
}

std::optional<std::int64_t> Duel::creep_lead() const { return difference(own.scores.creeps, opponent.scores.creeps); }

std::optional<std::int64_t> Duel::level_lead() const { return difference(own.level, opponent.level); }

Json duel_evidence(const Duel& duel, std::string_view condition) {
    Json evidence = Json::object({{"source", "liveclientdata.allgamedata.allPlayers"}, {"condition", condition}});
    set_both(evidence, "allyRole", "ally_role", match_role_label(duel.role));
    set_both(evidence, "enemyRole", "enemy_role", match_role_label(duel.role));
    set_both(evidence, "allyChampion", "ally_champion", duel.own.champion_name);
    set_both(evidence, "enemyChampion", "enemy_champion", duel.opponent.champion_name);
    set_both(evidence, "allyCreepScore", "ally_creep_score", duel.own.scores.creeps);
    set_both(evidence, "enemyCreepScore", "enemy_creep_score", duel.opponent.scores.creeps);
    return evidence;
}

std::int64_t needed_creep_lead(const Json& method) {
    constexpr std::int64_t usual = 6;  // a wave
    const auto own = json_first_integer(method, {"minCreepScoreLead", "min_creep_score_lead"});
    // A method's own 0 or -3 is raised to 1, so an even score is no lead. Its 10 stays 10, and
    // without a number the bar is 6.
    return own ? std::max<std::int64_t>(*own, 1) : usual;
}

}
