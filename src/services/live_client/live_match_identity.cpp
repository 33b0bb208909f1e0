/*
 * Works out what tells one match from another, and whether something important has just happened
 * in it. The identity is put together from the account settings and the bridge's state, while the
 * signature of the players and the look at recent events use nothing but the JSON passed in.
 */
#include "services/live_client/live_match_identity.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::live_client {

namespace {

constexpr std::size_t most_players = 20;
constexpr double recent_seconds = 12;
constexpr std::array<std::string_view, 7> significant{"BaronKill",   "HordeKill",    "DragonKill",  "HeraldKill",
                                                      "InhibKilled", "ChampionKill", "TurretKilled"};

// The full id goes first, then name and tag if both are there, then the summoner name. The result
// may be empty, which roster_signature takes as a player without a name.
std::string player_name(const Json& player) {
    auto text = [&](const char* key) { return std::string(trim(player[key].as_text().value_or(""))); };
    if (std::string id = text("riotId"); !id.empty()) return id;
    const std::string name = text("riotIdGameName"), tag = text("riotIdTagLine");
    return name.empty() || tag.empty() ? text("summonerName") : name + "#" + tag;
}

}

LiveMatchIdentity live_match_identity_key(const bridge::BridgeState& state) {
    LiveMatchIdentity identity{settings::current_user_scope_key(), settings::current_account_key(), "",
                               settings::account_binding_generation()};
    identity.game = bridge::current_game_id_text(state);
    const std::uint64_t instance = state.area<GameInstanceMarker>().lock()->instance;
    // Instance 3 gives "unidentified:3", which keeps two games without an id apart. With instance
    // 0 the text stays empty, and callers can see that the match has no name.
    if (identity.game.empty() && instance > 0) identity.game = fmt::format("unidentified:{}", instance);
    return identity;
}

std::optional<std::string> roster_signature(const Json& snapshot) {
    const auto players = snapshot["allPlayers"].items();
    if (players.empty() || players.size() > most_players) return {};
    std::vector<std::string> names;
    for (const Json& player : players) names.push_back(player_name(player));
    std::ranges::sort(names);
    // Sorting puts an empty name at the front and equal names side by side, so these two looks
    // cover the whole list.
    if (names.front().empty() || std::ranges::adjacent_find(names) != names.end()) return {};
    // The control character keeps the borders between names: "a" and "bc" don't give the same text
    // as "ab" and "c".
    return join(names, "\x1f");
}

bool has_recent_significant_event(const Json& events, double game_time) {
    return std::ranges::any_of(events.items(), [&](const Json& event) {
        const auto name = event["EventName"].as_text();
        const auto time = event["EventTime"].as_f64();
        // At 100 seconds an event of 88 still counts, one of 87.9 doesn't, nor does one that lies
        // ahead of the given time.
        return name && time && std::ranges::find(significant, *name) != significant.end() && game_time >= *time &&
               game_time - *time <= recent_seconds;
    });
}

}
