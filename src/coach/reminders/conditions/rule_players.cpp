#include "coach/reminders/conditions/rule_players.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/lane_assignment.hpp"

namespace tarnivel::coach {
namespace {

bool has_name(const Json& player, std::string_view name) {
    const bool has_tag = name.contains('#');
    for (std::string_view key : {"summonerName", "riotId", "riotIdGameName"}) {
        const std::string_view text = text_of(player[key]);
        if (ascii_equal(text, name) || (!has_tag && ascii_equal(text.substr(0, text.rfind('#')), name))) return true;
    }
    if (!has_tag) return false;
    const std::string_view game_name = text_of(player["riotIdGameName"]), tag = text_of(player["riotIdTagLine"]);
    return !game_name.empty() && !tag.empty() && name.size() == game_name.size() + 1 + tag.size() &&
           name[game_name.size()] == '#' && ascii_equal(name.substr(0, game_name.size()), game_name) &&
           ascii_equal(name.substr(game_name.size() + 1), tag);
}

std::optional<double> travel_seconds(std::string_view lane) {
    if (lane == "TOP" || lane == "ADC" || lane == "SUPPORT") return 22;
    if (lane == "MID") return 17;
    if (lane == "JUNGLE") return 19;
    return {};
}

}

const Json* find_player_by_name(std::string_view name, std::span<const Json> roster) {
    if (trim(name).empty()) return nullptr;
    const auto fits = [name](const Json& player) { return has_name(player, name); };
    const auto found = std::ranges::find_if(roster, fits);
    if (found == roster.end() || std::any_of(found + 1, roster.end(), fits)) return nullptr;
    return &*found;
}

bool denotes_player(std::string_view name, const Json& player, std::span<const Json> roster) {
    return has_name(player, name) && find_player_by_name(name, roster);
}

std::optional<std::string_view> resolve_player_lane(const Json& player, const Json& lane_context,
                                                    std::string_view own_team) {
    const std::string_view team = player["team"].as_text().value_or("");
    if (!is_side(team) || !is_side(own_team)) return resolve_lane_assignment(player, {}, {}).lane;
    return assigned_lane_label(player, team == own_team, lane_context);
}

std::optional<double> lane_return_seconds(const Json& player, const Json& lane_context, std::string_view own_team) {
    if (player["isDead"].as_bool() != true || player["observed"]["isDead"].as_bool() == false) return {};
    const auto lane = resolve_player_lane(player, lane_context, own_team);
    const bool unplaced = !lane && player["position"].as_text() == "";
    const auto travel = lane ? travel_seconds(*lane) : unplaced ? std::optional(22.0) : std::nullopt;
    const auto respawn = player["respawnTimer"].as_f64();
    if (!travel || !respawn) return {};
    return std::max(*respawn, 0.0) + *travel;
}

}
