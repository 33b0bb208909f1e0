#include "coach/reminders/conditions/alive.hpp"
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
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

std::string identity(const Json& player) {
    for (const char* field : {"riotId", "summonerName"})
        if (const auto name = player[field].as_text(); name && !trim(*name).empty()) return to_lower(*name);
    return {};
}

// How far the player's side is ahead, once the enemies count who are back within this time
std::optional<int> alive_lead(const Json& snapshot, double within_seconds) {
    const auto alive = alive_counts(snapshot);
    if (!alive) return {};
    int lead = alive->mine - alive->theirs;
    if (within_seconds <= 0) return lead;
    const auto my_team = (*own_team_entry(snapshot))["team"].as_text();
    for (const Json& player : snapshot_all_players(snapshot)) {
        if (player["team"].as_text() == my_team || player["isDead"].as_bool() != true) continue;
        const auto seconds = respawn_seconds(player);
        if (!seconds) return missing<"reminders: estimate of a return to life">();
        if (*seconds <= within_seconds) --lead;
    }
    return lead;
}

Truth alive_diff(const Json& condition, const Json& snapshot) {
    const auto within = condition["withinSeconds"].as_f64();
    const auto value = condition["value"].as_i64();
    const auto compare = condition["compare"].as_text();
    const auto lead = within ? alive_lead(snapshot, *within) : std::nullopt;
    if (!lead || !value || (compare != "gte" && compare != "lte")) return Truth::unknown;
    return truth_of(compare == "gte" ? *lead >= *value : *lead <= *value);
}

// Ahead now, and no longer once the enemies are back
Truth alive_lead_ending(const Json& condition, const Json& snapshot) {
    const auto seconds = condition["seconds"].as_f64();
    const auto now = alive_lead(snapshot, 0);
    if (!now || !seconds) return Truth::unknown;
    if (*now < 1) return Truth::no;
    const auto later = alive_lead(snapshot, *seconds);
    return later ? truth_of(*later <= 0) : Truth::unknown;
}

Truth lives_of_players(const Json& condition, const Json& snapshot, const Json& evidence, const Json& own) {
    const bool is_ally = condition["team"].as_text() == "my";
    const auto position = condition["position"].as_text();
    const auto champion = condition["championKey"].as_text();
    const std::string champion_key = champion ? champion_key_from_alias(*champion) : "";
    const bool asks_state = condition["kind"].as_text() == "life_state";
    const auto needed = asks_state ? std::optional<std::uint64_t>(1) : condition["count"].as_u64();
    if (!needed || !position) return Truth::unknown;

    std::uint64_t subjects = 0, matched = 0, unknown = 0;
    for (const Json& player : snapshot_all_players(snapshot)) {
        if ((player["team"].as_text() == own["team"].as_text()) != is_ally) continue;
        if (position == "self" ? &player != &own
                               : position != "any" && assigned_lane_label(player, is_ally, evidence) != position)
            continue;
        if (champion && player_champion_key(player) != champion_key) continue;
        ++subjects;
        const auto dead = is_dead(player);
        if (!dead) {
            ++unknown;
        } else if (asks_state) {
            matched += dead == condition["dead"].as_bool();
        } else if (*dead) {
            const auto seconds = respawn_seconds(player);
            if (!seconds)
                ++unknown;
            else
                matched += *seconds <= condition["value"].as_f64().value_or(0);
        }
    }
    if (subjects == 0) return Truth::unknown;
    if (matched >= *needed) return Truth::yes;
    return matched + unknown >= *needed ? Truth::unknown : Truth::no;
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
        const std::string name = identity(player), champion = player_champion_key(player);
        if ((team != "ORDER" && team != "CHAOS") || !dead || name.empty() || champion.empty()) return {};
        if (!names.insert(name).second || !champions.insert(std::string(*team) + champion).second) return {};
        const bool is_ally = team == (*own)["team"].as_text();
        allies += is_ally;
        (is_ally ? alive.mine : alive.theirs) += !*dead;
    }
    return allies == team_size ? std::optional(alive) : std::nullopt;
}

Truth evaluate_alive_condition(const Json& condition, const Json& snapshot, const Json& evidence) {
    const Json* own = own_team_entry(snapshot);
    if (!own) return Truth::unknown;
    const auto kind = condition["kind"].as_text();
    if (kind == "alive_diff") return alive_diff(condition, snapshot);
    if (kind == "alive_lead_ending") return alive_lead_ending(condition, snapshot);
    if (kind == "life_state" || kind == "respawn_within") return lives_of_players(condition, snapshot, evidence, *own);
    if (kind != "alive_advantage") return Truth::unknown;
    const auto lead = alive_lead(snapshot, 0);
    const auto value = condition["value"].as_i64();
    return lead && value ? truth_of(*lead >= *value) : Truth::unknown;
}

}
