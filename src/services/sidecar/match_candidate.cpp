/*
 * Checks a snapshot of the running game and shapes it into a match context, or gives null as soon
 * as something doesn't fit. The mode, time and number of players are checked first, then the
 * player's own entry is looked up, because its side decides who is an ally. With that side the
 * roster is split into teams, and the player's health becomes a ratio. Nothing is kept between
 * calls: comparing candidates and giving them an id is left to update_sidecar_match_context.
 */
#include "services/sidecar/match_candidate.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::sidecar {

namespace {

// One day in seconds, 24 * 60 * 60. A game time beyond it is taken as a bad reading.
constexpr double longest_match_sec = 86'400;
constexpr std::size_t longest_key = 32;

// Null for a name that no champion's key can be.
Json normalized_champion_key(const Json& player) {
    const std::string key = ascii_lower(champion_name_of_player(player));
    const bool fits = !key.empty() && key.size() <= longest_key && is_ascii_letter(key.front()) &&
                      std::ranges::all_of(key, [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); });
    return fits ? Json(key) : Json();
}

struct Roster {
    Json champions = Json::array();  // allies first, each team by its keys
    Json levels = Json::array();     // as the game tells them
    Json dead_allies = Json::array();
};

// A missing value or one of another type counts as alive.
bool is_dead_for_sure(const Json& player) { return player["isDead"].as_bool() == true; }

void sort_champion_entries(Json& champions) {
    // Sorts by texts such as "ally:ahri" and "enemy:zed". Later readings are compared by the whole
    // list, so players told in another order must not look like another match.
    std::ranges::stable_sort(champions.items(), {}, [](const Json& entry) {
        return entry["team"].to_text() + ":" + entry["championKey"].to_text();
    });
}

// Two of the same champion can't be told apart.
Json unambiguous_keys(std::vector<std::string> keys, const Json& champions) {
    // Counts over both teams: a dead ally whose champion an enemy plays as well is dropped, since
    // the key alone wouldn't say which of them died.
    std::erase_if(keys, [&](const std::string& key) {
        return std::ranges::count(champions.items(), Json(key),
                                  [](const Json& entry) -> const Json& { return entry["championKey"]; }) != 1;
    });
    std::ranges::sort(keys);
    return keys;
}

std::optional<Roster> read_roster(std::span<const Json> players, std::string_view own_side) {
    Roster roster;
    std::vector<std::string> dead_allies;
    std::size_t allies = 0;
    for (const Json& player : players) {
        const std::string_view side = text_of(player["team"]);
        // One player without a known side spoils the whole roster, as the teams could no longer be
        // told apart.
        if (!is_side(side)) return {};
        const bool is_ally = side == own_side;
        const Json key = normalized_champion_key(player), team = is_ally ? "ally" : "enemy";
        if (is_ally) ++allies;
        // A dead ally whose name gives no valid key is left out here but keeps its place in the
        // two lists below, with a null key.
        if (is_ally && key.is_text() && is_dead_for_sure(player)) dead_allies.emplace_back(text_of(key));
        roster.champions.push(Json::object({{"championKey", key}, {"team", team}}));
        roster.levels.push(Json::object(
            {{"championKey", key}, {"team", team}, {"level", player["level"]}, {"isDead", player["isDead"]}}));
    }
    // The caller has checked that there are twice team_size players, so the right number of allies
    // also means the right number of enemies.
    if (allies != team_size) return {};
    sort_champion_entries(roster.champions);
    roster.dead_allies = unambiguous_keys(std::move(dead_allies), roster.champions);
    return roster;
}

std::optional<double> own_health_ratio(const Json& active_player) {
    const Json& stats = active_player["championStats"];
    const auto health = stats["currentHealth"].as_f64(), most = stats["maxHealth"].as_f64();
    // A moment's difference between the two is no reason to doubt them.
    if (!health || !most || *health < 0 || *most <= 0 || *health > *most * 1.05 + 1) return {};
    // With a maximum of 1000, a current health of 1040 passes the check above and is cut to 1.0,
    // while 1100 is refused.
    return std::min(*health / *most, 1.0);
}

}

Json build_match_context_candidate(const MatchReading& reading, bool minimap_diagnostics) {
    const Json& snapshot = reading.snapshot;
    const auto game_time = snapshot_game_time(snapshot);
    const auto players = snapshot_all_players(snapshot);
    if (reading.game_id == 0 || snapshot["gameData"]["gameMode"].as_text() != "CLASSIC" || !game_time ||
        *game_time < 0 || *game_time > longest_match_sec || players.size() != 2 * team_size)
        return {};

    const Json* self = find_player_entry(snapshot["activePlayer"], players);
    const std::string_view own_side = self ? text_of((*self)["team"]) : "";
    // Without the player's own entry and its side nobody can be called ally or enemy, and self is
    // dereferenced further down.
    if (!is_side(own_side)) return {};
    auto roster = read_roster(players, own_side);
    const auto health = own_health_ratio(snapshot["activePlayer"]);
    if (!roster || !health) return {};

    // A champion without a valid key doesn't refuse the match: its key is null, and
    // has_full_champion_roster then calls the roster partial.
    return Json::object({{"schemaVersion", "hp_match_context_v1"},
                         {"contextId", "pending"},
                         {"gameId", std::to_string(reading.game_id)},
                         {"active", true},
                         {"observedAtMs", reading.taken_at_ms},
                         {"gameTime", snapshot["gameData"]["gameTime"]},
                         {"selfChampionKey", normalized_champion_key(*self)},
                         {"selfHealthRatio", *health},
                         {"champions", std::move(roster->champions)},
                         {"levelRoster", std::move(roster->levels)},
                         {"deadAllyChampionKeys", std::move(roster->dead_allies)},
                         {"minimapDiagnosticsEnabled", minimap_diagnostics}});
}

}
