#include "coach/notices/opponents_items.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roles.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

std::optional<std::uint64_t> item_id(const Json& item) {
    const Json* id = first_member(item, {"itemID", "id"});
    if (!id) return {};
    const auto text = id->as_text();
    if (!text) return id->as_u64();
    return parse_u64(text->starts_with('+') ? text->substr(1) : *text);
}

std::uint64_t item_count(const Json& item) {
    constexpr double most = 100;
    const Json& count = item["count"];
    const auto number = count.is_text() ? parse_f64(text_of(count)) : count.as_f64();
    return static_cast<std::uint64_t>(number && std::isfinite(*number) ? std::clamp(std::floor(*number), 1.0, most)
                                                                       : 1);
}

}

std::optional<ItemCounts> enemy_item_counts(const Json& player) {
    if (!player["items"].is_array()) return {};
    ItemCounts counts;
    for (const Json& item : player["items"].items()) {
        const auto id = item_id(item);
        if (!id) return {};
        if (*id != 0) counts[*id] += item_count(item);
    }
    return counts;
}

std::optional<std::vector<OpponentItems>> opponents_with_items(const TickView& tick) {
    const auto players = snapshot_all_players(tick.snapshot);
    const Json* own = find_player_entry(tick.snapshot["activePlayer"], players, tick.client_context);
    const std::string_view own_team = own ? text_of((*own)["team"]) : std::string_view();
    if (!is_side(own_team)) return {};

    std::vector<OpponentItems> opponents;
    std::map<std::string, int> playing;
    for (const Json& player : players) {
        const std::string_view team = text_of(player["team"]);
        if (!is_side(team) || team == own_team) continue;
        std::string champion = player_champion_key(player);
        if (champion.empty() || ++playing[champion] > 1) continue;
        if (auto items = enemy_item_counts(player))
            opponents.push_back({std::move(champion),
                                 assigned_lane_label(player, false, tick.client_context).value_or(""),
                                 std::move(*items)});
    }
    std::erase_if(opponents, [&](const OpponentItems& each) { return playing[each.champion] > 1; });
    return opponents;
}

bool opponents_can_be_followed(const TickView& tick) {
    const auto time = snapshot_game_time(tick.snapshot);
    const std::string_view mode = text_of(tick.snapshot["gameData"]["gameMode"]);
    return time && std::isfinite(*time) && *time >= 0 && !tick.game_key.empty() && tick.role != MatchRole::unknown &&
           !mode.empty() && !one_of(mode, {"ARAM", "KIWI", "TFT"});
}

}
