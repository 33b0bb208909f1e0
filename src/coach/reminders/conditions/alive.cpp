#include "coach/reminders/conditions/alive.hpp"
#include <cmath>
#include <limits>
#include <set>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/life_history.hpp"

namespace tarnivel::coach {

namespace {

// False there marks a field that nobody has really seen.
bool is_observed(const Json& player, std::string_view field) { return player["observed"][field].as_bool() != false; }

std::optional<double> respawn_seconds(const Json& player) {
    const auto seconds = player["respawnTimer"].as_f64();
    if (!is_observed(player, "respawnTimer") || !seconds || !std::isfinite(*seconds) || *seconds < 0) return {};
    return seconds;
}

struct Match {
    const ConditionContext& context;
    const LifeHistory& history;
};

// How far the player's side is ahead, once the enemies count who are back within this time
std::optional<int> alive_lead(const Match& match, double within_seconds) {
    const ReminderPass& pass = match.context.pass;
    const std::string_view own_team = match.context.player.team;
    const auto& alive = match.context.player.alive;
    if (!alive) return {};
    int lead = alive->mine - alive->theirs;
    if (within_seconds <= 0) return lead;
    for (const Json& player : snapshot_all_players(pass.snapshot)) {
        if (text_of(player["team"]) == own_team || player["isDead"].as_bool() != true) continue;
        auto seconds = respawn_seconds(player);
        if (!seconds) seconds = estimated_respawn_seconds(pass.snapshot, pass.evidence, player, match.history);
        if (!seconds) return {};
        if (*seconds <= within_seconds) --lead;
    }
    return lead;
}

Truth alive_diff(const Json& condition, const Match& match) {
    const auto within = condition["withinSeconds"].as_f64();
    const auto value = condition["value"].as_i64();
    const auto compare = condition["compare"].as_text();
    const auto lead = within ? alive_lead(match, *within) : std::nullopt;
    if (!lead || !value || (compare != "gte" && compare != "lte")) return Truth::unknown;
    return truth_of(compare == "gte" ? *lead >= *value : *lead <= *value);
}

// Ahead now, and no longer once the enemies are back
Truth alive_lead_ending(const Json& condition, const Match& match) {
    const auto seconds = condition["seconds"].as_f64();
    const auto now = alive_lead(match, 0);
    if (!now || !seconds) return Truth::unknown;
    if (*now < 1) return Truth::no;
    const auto later = alive_lead(match, *seconds);
    return later ? truth_of(*later <= 0) : Truth::unknown;
}

// Whom a condition on lives speaks of
std::vector<const Json*> subjects_of(const Json& condition, const ConditionContext& context) {
    const bool is_ally = text_of(condition["team"]) == "my";
    const std::string_view position = text_of(condition["position"]);
    const auto champion = condition["championKey"].as_text();
    const std::string champion_key = champion ? champion_key_from_alias(*champion) : "";
    std::vector<const Json*> subjects;
    for (const Json& player : snapshot_all_players(context.pass.snapshot)) {
        if ((text_of(player["team"]) == context.player.team) != is_ally) continue;
        const bool is_meant =
            position == "self"
                ? &player == &context.player.entry
                : position == "any" || assigned_lane_label(player, is_ally, context.pass.evidence) == position;
        if (is_meant && (!champion || player_champion_key(player) == champion_key)) subjects.push_back(&player);
    }
    return subjects;
}

Truth state_is(const Json& player, const Json& wanted) {
    const auto dead = is_dead(player);
    return dead ? truth_of(dead == wanted.as_bool()) : Truth::unknown;
}

Truth returns_within(const Json& player, const Json& wanted) {
    const auto dead = is_dead(player);
    if (dead == false) return Truth::no;
    const auto seconds = dead ? respawn_seconds(player) : std::nullopt;
    return seconds ? truth_of(*seconds <= wanted.as_f64().value_or(0)) : Truth::unknown;
}

ConditionAnswer lives_of_players(const Json& condition, const ConditionContext& context) {
    const bool asks_state = text_of(condition["kind"]) == "life_state";
    const auto needed = asks_state ? std::optional<std::uint64_t>(1) : condition["count"].as_u64();
    const auto subjects = subjects_of(condition, context);
    if (!needed || subjects.empty()) return {};

    std::uint64_t matched = 0, unknown = 0;
    ConditionAnswer answer{Truth::no};
    for (const Json* player : subjects) {
        const Truth truth =
            asks_state ? state_is(*player, condition["dead"]) : returns_within(*player, condition["value"]);
        unknown += truth == Truth::unknown;
        if (truth != Truth::yes) continue;
        ++matched;
        constexpr double never = std::numeric_limits<double>::infinity();
        if (!answer.player ||
            respawn_seconds(*player).value_or(never) < respawn_seconds(*answer.player).value_or(never))
            answer.player = player;
    }
    if (matched >= *needed)
        answer.truth = Truth::yes;
    else if (matched + unknown >= *needed)
        answer.truth = Truth::unknown;
    return answer;
}

}

std::optional<bool> is_dead(const Json& player) {
    return is_observed(player, "isDead") ? player["isDead"].as_bool() : std::nullopt;
}

std::optional<AliveCounts> alive_counts(const Json& snapshot, std::string_view own_team) {
    const auto players = snapshot_all_players(snapshot);
    if (players.size() != 2 * team_size) return {};
    std::set<std::string> names, champions;
    std::size_t allies = 0;
    AliveCounts alive;
    for (const Json& player : players) {
        const std::string_view team = text_of(player["team"]);
        const auto dead = is_dead(player);
        const std::string name = player_identity(player), champion = player_champion_key(player);
        if (!is_side(team) || !dead || name.empty() || champion.empty()) return {};
        if (!names.insert(name).second || !champions.insert(std::string(team) + champion).second) return {};
        const bool is_ally = team == own_team;
        allies += is_ally;
        (is_ally ? alive.mine : alive.theirs) += !*dead;
    }
    return allies == team_size ? std::optional(alive) : std::nullopt;
}

ConditionAnswer evaluate_alive_condition(const Json& condition, const ConditionContext& context, LifeHistory& history) {
    const std::string_view kind = text_of(condition["kind"]);
    if (kind == "life_state" || kind == "respawn_within") return lives_of_players(condition, context);
    const Match match{context, history};
    if (kind == "alive_advantage") {
        const auto lead = alive_lead(match, 0);
        const auto value = condition["value"].as_i64();
        return {lead && value ? truth_of(*lead >= *value) : Truth::unknown};
    }
    update_life_history(history, context);
    return {kind == "alive_diff" ? alive_diff(condition, match) : alive_lead_ending(condition, match)};
}

}
