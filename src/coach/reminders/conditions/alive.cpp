#include "coach/reminders/conditions/alive.hpp"
#include <cmath>
#include <limits>
#include <set>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/team_difference.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t team_size = 5;

// False there marks a field that nobody has really seen.
bool is_observed(const Json& player, std::string_view field) { return player["observed"][field].as_bool() != false; }

std::optional<double> respawn_seconds(const Json& player) {
    const auto seconds = player["respawnTimer"].as_f64();
    if (!is_observed(player, "respawnTimer") || !seconds || !std::isfinite(*seconds) || *seconds < 0) return {};
    return seconds;
}

struct Match {
    const Json &snapshot, &evidence;
    const LifeHistory& history;
};

// How far the player's side is ahead, once the enemies count who are back within this time
std::optional<int> alive_lead(const Match& match, double within_seconds) {
    const Json& snapshot = match.snapshot;
    const auto alive = alive_counts(snapshot);
    if (!alive) return {};
    int lead = alive->mine - alive->theirs;
    if (within_seconds <= 0) return lead;
    const auto my_team = (*own_team_entry(snapshot))["team"].as_text();
    for (const Json& player : snapshot_all_players(snapshot)) {
        if (player["team"].as_text() == my_team || player["isDead"].as_bool() != true) continue;
        auto seconds = respawn_seconds(player);
        if (!seconds) seconds = estimated_respawn_seconds(snapshot, match.evidence, player, match.history);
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
std::vector<const Json*> subjects_of(const Json& condition, const Match& match, const Json& own) {
    const bool is_ally = condition["team"].as_text() == "my";
    const std::string_view position = text_of(condition["position"]);
    const auto champion = condition["championKey"].as_text();
    const std::string champion_key = champion ? champion_key_from_alias(*champion) : "";
    std::vector<const Json*> subjects;
    for (const Json& player : snapshot_all_players(match.snapshot)) {
        const bool is_meant =
            position == "self" ? &player == &own
                               : position == "any" || assigned_lane_label(player, is_ally, match.evidence) == position;
        if ((player["team"] == own["team"]) == is_ally && is_meant &&
            (!champion || player_champion_key(player) == champion_key))
            subjects.push_back(&player);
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

AliveAnswer lives_of_players(const Json& condition, const Match& match, const Json& own) {
    const bool asks_state = condition["kind"].as_text() == "life_state";
    const auto needed = asks_state ? std::optional<std::uint64_t>(1) : condition["count"].as_u64();
    const auto subjects = subjects_of(condition, match, own);
    if (!needed || subjects.empty()) return {};

    std::uint64_t matched = 0, unknown = 0;
    AliveAnswer answer{Truth::no};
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

const Json* own_team_entry(const Json& snapshot) {
    const Json* own = active_player_roster_entry_by(snapshot, {});
    return own && is_side(text_of((*own)["team"])) ? own : nullptr;
}

std::optional<AliveCounts> alive_counts(const Json& snapshot) {
    const Json* own = own_team_entry(snapshot);
    const auto players = snapshot_all_players(snapshot);
    if (!own || players.size() != 2 * team_size) return {};
    std::set<std::string> names, champions;
    std::size_t allies = 0;
    AliveCounts alive;
    for (const Json& player : players) {
        const auto team = player["team"].as_text();
        const auto dead = is_dead(player);
        const std::string name = player_identity(player), champion = player_champion_key(player);
        if ((team != "ORDER" && team != "CHAOS") || !dead || name.empty() || champion.empty()) return {};
        if (!names.insert(name).second || !champions.insert(std::string(*team) + champion).second) return {};
        const bool is_ally = team == (*own)["team"].as_text();
        allies += is_ally;
        (is_ally ? alive.mine : alive.theirs) += !*dead;
    }
    return allies == team_size ? std::optional(alive) : std::nullopt;
}

AliveAnswer evaluate_alive_condition(const Json& condition, const Json& snapshot, const Json& evidence,
                                     const LifeHistory& history) {
    const Json* own = own_team_entry(snapshot);
    if (!own) return {};
    const Match match{snapshot, evidence, history};
    const auto kind = condition["kind"].as_text();
    if (kind == "alive_diff") return {alive_diff(condition, match)};
    if (kind == "alive_lead_ending") return {alive_lead_ending(condition, match)};
    if (kind == "life_state" || kind == "respawn_within") return lives_of_players(condition, match, *own);
    if (kind != "alive_advantage") return {};
    const auto lead = alive_lead(match, 0);
    const auto value = condition["value"].as_i64();
    return {lead && value ? truth_of(*lead >= *value) : Truth::unknown};
}

}
