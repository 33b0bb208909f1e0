/*
 * Assembles JSON records about the match from a tick and the client's context: the two sides, an
 * opening record and a record of a detected fight. Each of the three builders makes a short-lived
 * MatchKnowledge, which settles the game id and the player's champion once. Its fight_context
 * describes the moment, match_up the sides, and record joins them with the line-ups. The fight has
 * to be filled in completely before it is handed to record, which embeds it.
 */
#include "coach/quests/knowledge_context.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/objective_evidence.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "coach/quests/task_events.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view opening_source = "tarnivel_runtime_opening_context",
                           window_source = "tarnivel_teamfight_window_detector_v1";

// Keeps references to the tick and to its context, so it must not outlive the tick.
class MatchKnowledge {
public:
    MatchKnowledge(const TickView& tick, std::optional<std::int64_t> game_id)
        : tick_(tick),
          context_(tick.client_context),
          game_id_(match_context_game_id(tick.snapshot, tick.client_context, game_id)),
          own_champion_(champion_in("myLaneAssignments", "my_lane_assignments", "myHero")) {
        // The context goes first: the champion assigned to the player's role, then "myHero". Only
        // when both are empty does the live match tell it.
        if (own_champion_.empty()) own_champion_ = tick.match.own_champion();
    }

    const std::string& game_id() const { return game_id_; }

    // The time and the power lead come from the caller, as a detected window has its own. The
    // living players and the local state are those of the tick.
    Json fight_context(std::string_view source, double game_time, double power_lead) const {
        const LivingPlayers living = count_living_players(tick_.match);
        Json fight = Json::object({{"source", source},
                                   {"champion", own_champion_},
                                   {"userChampion", own_champion_},
                                   {"role", match_role_label(tick_.role)}});
        set_both(fight, "gameTimeSec", "game_time_sec", game_time);
        set_both(fight, "localState", "local_state", self_resource_frame(tick_.match));
        set_both(fight, "teamState", "team_state",
                 Json::object(
                     {{"allyAlive", living.own}, {"enemyAlive", living.enemy}, {"goldDiff", rounded_i64(power_lead)}}));
        return fight;
    }

    Json match_up() const {
        return Json::object(
            {{"gameId", game_id_},
             {"role", match_role_label(tick_.role)},
             {"champion", own_champion_},
             {"assignments",
              Json::object(
                  {{"ally", first_present_key(context_, {"myLaneAssignments", "my_lane_assignments"})},
                   {"enemy", first_present_key(context_, {"enemyLaneAssignments", "enemy_lane_assignments"})}})}});
    }

    Json record(const Json& fight_context) const {
        // Whatever isn't an array becomes an empty one, so "ally" and "enemy" can be gone through
        // without a check.
        auto line_up = [&](Keys keys) {
            const Json& team = first_present_key(context_, keys);
            return team.is_array() ? team : Json::array();
        };
        Json record = match_up();
        record.set("lineup",
                   Json::object({{"ally", line_up({"myTeam"})}, {"enemy", line_up({"enemyTeam", "theirTeam"})}}));
        // The role and the champion are repeated under each name by which a reader may ask for
        // them, beside "role" and "champion" from match_up.
        for (const char* key : {"userRole", "user_role"}) record.set(key, match_role_label(tick_.role));
        for (const char* key : {"userChampion", "user_champion", "myHero", "my_hero"}) record.set(key, own_champion_);
        record.set("game_id", game_id_);
        set_both(record, "enemyHero", "enemy_hero",
                 champion_in("enemyLaneAssignments", "enemy_lane_assignments", "enemyHero"));
        set_both(record, "teamfightContext", "teamfight_context", fight_context);
        add_match(record);
        return record;
    }

    // Apart from record, because the fight of a detected window carries these fields too.
    void add_match(Json& record) const {
        set_both(record, "matchContext", "match_context",
                 first_present_key(context_, {"matchContext", "match_context"}));
        set_both(record, "laneAuthority", "lane_authority", context_["laneAuthority"]);
    }

private:
    // Looks under the player's role in either spelling of the lanes, then at the plain hero key.
    // For "enemyHero" that makes the result the champion opposite the player, as the same role is
    // used.
    std::string champion_in(std::string_view lanes, std::string_view lanes_too, std::string_view hero) const {
        std::string name =
            payload_champion_name(first_present_key(context_, {lanes, lanes_too})[match_role_label(tick_.role)]);
        return name.empty() ? payload_champion_name(context_[hero]) : name;
    }

    // These two have to stay before own_champion_: its initializer calls champion_in, which reads
    // them.
    const TickView& tick_;
    const Json& context_;
    std::string game_id_, own_champion_;
};

// The kills are asked about first. A "teamfight_window" with 3 kills and an objective is
// "fight_started"; with 2 kills the objective makes it "prefight_objective", and without one it is
// "multi_member_convergence".
std::string_view trigger_type(const TeamfightWindow& window) {
    constexpr std::int64_t kills_of_a_fight = 3;
    if (window.kind == "teamfight_window" && window.kill_count >= kills_of_a_fight) return "fight_started";
    return window.target_objective.empty() ? "multi_member_convergence" : "prefight_objective";
}

// Whether a great monster appears in a moment, if each comes at its earliest
bool appears_soon(double game_time, const great_monsters::Coming& monster) {
    constexpr double soon = 30;
    const auto [first, every, leaves] = monster;
    if (game_time < first - soon) return false;
    // Rounds up to the next appearance. With a first one at 300 and others every 300 seconds, 560
    // gives 600, which is 40 seconds off and too far; 575 is near enough. At 601 the next is 900,
    // so a monster that has just come no longer counts.
    const double next = game_time <= first ? first : first + every * std::ceil((game_time - first) / every);
    return next - game_time <= soon;
}

// An objective that the window names, or a great monster about to appear, goes before the clock.
// Without those, the baron's first appearance divides "skirmish" from "river_fight".
std::string_view fight_type(const TeamfightWindow& window) {
    using namespace great_monsters;
    if (!window.target_objective.empty() || appears_soon(window.game_time, baron) ||
        appears_soon(window.game_time, dragon))
        return "objective_fight";
    return window.game_time >= baron.appears ? "river_fight" : "skirmish";
}

// Rises with the kills: 0.65 for up to 2, 0.78 for 3, 0.84 for 4 and 0.9 from 5 on.
double confidence(std::int64_t kills) { return kills >= 5 ? 0.9 : kills == 4 ? 0.84 : kills == 3 ? 0.78 : 0.65; }

}

Json build_quest_match_up(const TickView& tick, std::optional<std::int64_t> game_id) {
    return MatchKnowledge(tick, game_id).match_up();
}

Json build_quest_knowledge_context(const TickView& tick, std::optional<std::int64_t> game_id) {
    const MatchKnowledge match(tick, game_id);
    Json record = match.record(match.fight_context(opening_source, tick.game_time, team_power_diff(tick.match)));
    // The fight inside names its source already; this puts it on the record itself as well.
    record.set("source", opening_source);
    return record;
}

Json detect_teamfight_windows(const TickView& tick, const TeamfightWindow& window, const Json& teamfight_profile,
                              std::optional<std::int64_t> game_id) {
    const MatchKnowledge match(tick, game_id);
    // Without a key of its own, a window goes by its kind and its time to the second, such as
    // "teamfight_window:900". Two of one kind that round to the same second then share a key.
    const std::string key =
        window.dedupe_key.empty() ? fmt::format("{}:{:.0f}", window.kind, window.game_time) : window.dedupe_key;
    // No objective is written as null, not as an empty text.
    const Json objective = window.target_objective.empty() ? Json() : Json(window.target_objective);
    Json fight = match.fight_context(window_source, window.game_time, window.power_lead);
    fight.set("confidence", confidence(window.kill_count));
    fight.set("objective", objective);
    // Made from just the game id and the key, so windows with the same key in one game belong to
    // the same episode.
    set_both(fight, "episodeId", "episode_id",
             fmt::format("tf_{}_{}", ascii_lower(match.game_id()), task_event_hash(key)));
    set_both(fight, "triggerType", "trigger_type", trigger_type(window));
    set_both(fight, "fightType", "fight_type", fight_type(window));
    set_both(fight, "dedupeKey", "dedupe_key", key);
    set_both(fight, "killCount", "kill_count", window.kill_count);
    set_both(fight, "goldDiff", "gold_diff", rounded_i64(window.power_lead));
    set_both(
        fight, "objectiveState", "objective_state",
        build_objective_evidence_snapshot(
            {.kind = window.kind, .id = key, .objective_name = window.target_objective, .game_time = window.game_time},
            monster_kills(tick.match).counters(tick.match.own_team)));
    // Has to come before the record is made, so that the embedded fight has the match fields too.
    match.add_match(fight);

    Json record = match.record(fight);
    set_both(record, "teamfightProfile", "teamfight_profile", teamfight_profile);
    return record;
}

}
