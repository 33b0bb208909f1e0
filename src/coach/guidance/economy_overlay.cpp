/*
 * Builds the rows and totals of the economy overlay from the worth of the players' items. Each
 * player on a known side becomes an entry and is sorted into the TeamRows of the allies or of the
 * enemies, by lane or into a list without lanes. rows_of then sets the two teams side by side,
 * while the totals are worked out from the match and not from the rows. A worth that isn't known
 * stays null all the way, so that it can't be taken for 0.
 */
#include "coach/guidance/economy_overlay.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

namespace {

// The order here is the order of the rows in the overlay.
constexpr std::pair<MatchRole, std::string_view> slots[] = {{MatchRole::top, "TOP"},
                                                            {MatchRole::jungle, "JUG"},
                                                            {MatchRole::mid, "MID"},
                                                            {MatchRole::adc, "ADC"},
                                                            {MatchRole::support, "SUP"}};

using Gold = std::optional<std::int64_t>;

// Positive when the ally is ahead: 8000 against 7200 gives 800. With one side unknown there is no
// difference, rather than one against 0.
Gold difference(Gold ally, Gold enemy) { return ally && enemy ? Gold(*ally - *enemy) : std::nullopt; }

// One team's entries until they are paired. A lane holds one player: the first to be added keeps
// it, and a later one for the same lane is not taken in. Both lookups give null for an empty
// place, which becomes the empty side of a row.
struct TeamRows {
    std::map<MatchRole, Json> by_lane;
    std::vector<Json> without_lane;

    void add(Json player, MatchRole lane) {
        if (lane == MatchRole::unknown)
            without_lane.push_back(std::move(player));
        else
            by_lane.try_emplace(lane, std::move(player));
    }
    Json in_lane(MatchRole lane) const {
        const auto found = by_lane.find(lane);
        return found == by_lane.end() ? Json() : found->second;
    }
    Json other(std::size_t index) const { return index < without_lane.size() ? without_lane[index] : Json(); }
};

std::string_view label_of(RoleSource source) {
    switch (source) {
        case RoleSource::user:
            return "manual";
        case RoleSource::game:
            return "official_live";
        case RoleSource::draft:
            return "assignment_fallback";
        case RoleSource::contradictions:
            return "ambiguous";
        case RoleSource::nobody:
            break;
    }
    return "unknown";
}

// Nobody is put beside an opponent by a guess.
MatchRole lane_of(const LivePlayer& player) {
    // A role that no source vouches for is treated as unknown, so the player goes into the list
    // without lanes.
    return player.role_source == RoleSource::nobody ? MatchRole::unknown : player.role;
}

// The player must have a record, as it is read without a check. The same worth goes under both
// gold fields; it is the value of the items, not the gold in hand.
Json player_entry(const LivePlayer& player, Gold value) {
    const MatchRole lane = lane_of(player);
    const Json& record = *player.record;
    Json entry = Json::object({{"team", team_label(player.team)},
                               {"netWorth", value},
                               {"totalGold", value},
                               {"officialPosition", record["position"]},
                               {"position", lane == MatchRole::unknown ? Json() : match_role_label(lane)},
                               {"positionSource", label_of(player.role_source)}});
    append_nonempty(entry, "summonerName", player.name());
    append_nonempty(entry, "championName", player.champion_name);
    append_nonempty(entry, "rawChampionName", text_of(record["rawChampionName"]));
    append_nonempty(entry, "championKey", champion_name_of_player(record));
    // These are left out when unknown, whereas the worth and the position are present as null.
    if (player.champion_id) entry.set("championId", *player.champion_id);
    if (player.level) entry.set("level", *player.level);
    if (const auto has_flash = player.has_spell(SummonerSpell::flash)) entry.set("hasFlash", *has_flash);
    return entry;
}

Json economy_row(std::string_view label, Json ally, Json enemy) {
    // Read before the entries are moved into the row. A missing side has no worth, so the
    // difference is null as well.
    const Gold diff = difference(std::as_const(ally)["netWorth"].as_i64(), std::as_const(enemy)["netWorth"].as_i64());
    return Json::object({{"slotLabel", label}, {"ally", std::move(ally)}, {"enemy", std::move(enemy)}, {"diff", diff}});
}

Json rows_of(const TeamRows& ally, const TeamRows& enemy) {
    Json rows = Json::array();
    // One team is enough for a row; the other side is then null.
    for (const auto& [lane, label] : slots)
        if (ally.by_lane.contains(lane) || enemy.by_lane.contains(lane))
            rows.push(economy_row(label, ally.in_lane(lane), enemy.in_lane(lane)));
    // Players without a lane are paired by their place in the list, which says nothing about who
    // faces whom, so the rows have numbers for labels. With two allies and one enemy there are
    // rows "1" and "2", the second without an enemy.
    for (std::size_t i = 0; i < std::max(ally.without_lane.size(), enemy.without_lane.size()); ++i)
        rows.push(economy_row(std::to_string(i + 1), ally.other(i), enemy.other(i)));
    return rows;
}

}

Json build_economy_overlay(const LiveMatch& match, std::uint64_t now_ms) {
    if (match.own_team == Team::unknown || match.players.empty()) return {};
    const ItemPrices prices = item_prices_of(match);

    TeamRows ally, enemy;
    for (const LivePlayer& player : match.players) {
        // Without this, a player whose side isn't known would land among the enemies, since
        // everyone who isn't an ally goes there.
        if (player.team == Team::unknown) continue;
        (match.is_ally(player) ? ally : enemy).add(player_entry(player, items_worth(prices, player)), lane_of(player));
    }
    const Gold own = team_items_worth(prices, match, match.own_team),
               other = team_items_worth(prices, match, other_team(match.own_team));
    // The prices may be missing: the version is then null and the patch is marked as not verified,
    // but the overlay is still built.
    return Json::object({{"schemaVersion", "economy_overlay_v1"},
                         {"source", "liveclientdata.allgamedata.allPlayers"},
                         {"estimation", "inventory_item_total_gold"},
                         {"priceSourceVersion", prices ? Json(prices->version) : Json()},
                         {"observedPatch", played_patch(match)},
                         {"pricePatchVerified", prices != nullptr},
                         {"updatedAt", now_ms},
                         {"totals", Json::object({{"ally", own}, {"enemy", other}, {"diff", difference(own, other)}})},
                         {"rows", rows_of(ally, enemy)}});
}

}
