/*
 * Lists a match's players with team and lane, and finds the one in a lane. The entries are
 * pointers to the snapshot's players, so the roster mustn't be used after they are gone.
 */
#include "coach/reminders/conditions/metrics_roster.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

const Json* only_one(const std::vector<PlacedPlayer>& players, auto fits) {
    const auto found = std::ranges::find_if(players, fits);
    // A second fit makes the result null, just like none at all, so that nobody is picked by his
    // place in the list.
    return found == players.end() || std::any_of(found + 1, players.end(), fits) ? nullptr : found->entry;
}

}

MetricsRoster::MetricsRoster(const ReminderPass& pass, const Json& player) {
    const std::string_view own_team = text_of(player["team"]);
    for (const Json& entry : snapshot_all_players(pass.snapshot))
        players.push_back({.entry = &entry,
                           .is_ally = entry["team"] == player["team"],
                           .has_team = entry["team"].is_text(),
                           .lane = resolve_player_lane(entry, pass.evidence, own_team)});
    is_full = players.size() == 2 * team_size && std::ranges::all_of(players, [](const PlacedPlayer& each) {
                  return is_side(text_of((*each.entry)["team"]));
              });
}

const Json* MetricsRoster::enemy_in(std::string_view lane) const {
    // Someone without a team isn't an ally, yet can't be called an enemy either. `only_in` makes
    // no such exception: asked for non-allies, it counts him too.
    return only_one(players,
                    [&](const PlacedPlayer& each) { return !each.is_ally && each.has_team && each.lane == lane; });
}

const Json* MetricsRoster::only_in(std::string_view lane, bool is_ally) const {
    return only_one(players, [&](const PlacedPlayer& each) { return each.is_ally == is_ally && each.lane == lane; });
}

void set_number(Json& metrics, std::string_view name, const Json& number) {
    if (number.is_number()) metrics.set(name, number);
}

}
