#include "coach/guidance/enemy_skill_panel.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "enemy_skill_context_v1";

bool is_usual_match(const TickView& tick) {
    const Json& game = tick.snapshot["gameData"];
    return !tick.game_key.empty() && tick.role != MatchRole::unknown && game["mapNumber"].as_u64() == 11 &&
           game["gameMode"].as_text() == "CLASSIC" && game["gameTime"].as_f64().value_or(-1) >= 0;
}

// The one enemy with the player's role; null when there are several or none, or the match is of another kind.
const Json& lane_opponent(const TickView& tick) {
    static const Json none;
    if (!is_usual_match(tick)) return none;
    const Json* self = active_player_roster_entry_by(tick.snapshot, tick.client_context);
    if (!self || !one_of((*self)["team"], {"ORDER", "CHAOS"})) return none;
    const Json* found = nullptr;
    for (const Json& player : tick.snapshot["allPlayers"].items()) {
        const bool is_enemy = one_of(player["team"], {"ORDER", "CHAOS"}) && player["team"] != (*self)["team"];
        if (!is_enemy || assigned_role(player, false, tick.client_context) != tick.role) continue;
        if (found) return none;
        found = &player;
    }
    return found ? *found : none;
}

// Null when one of them can't be told.
Json items_of(const Json& player) {
    constexpr std::size_t most_items = 10;
    constexpr std::uint64_t most_of_one = 6;
    const Json& carried = player["items"];
    if (!carried.is_array() || carried.size() > most_items) return {};
    Json items = Json::array();
    for (const Json& item : carried.items()) {
        const auto id = first_present_key(item, {"itemID", "id"}).as_u64();
        const auto count = present_or(item, {"count"}, 1).as_u64();
        if (!id || !count || *count < 1 || *count > most_of_one) return {};
        if (*id != 0) items.push(Json::object({{"id", *id}, {"count", *count}}));
    }
    return items;
}

Json ability_haste_of(const Json& player) {
    constexpr double most = 500;
    const auto haste = player["championStats"]["abilityHaste"].as_f64();
    return haste >= 0.0 && haste <= most ? Json(*haste) : Json();
}

bool are_about_the_same(const Json& a, const Json& b) {
    return a["available"].as_bool() == true && b["available"].as_bool() == true && a["gameId"] == b["gameId"] &&
           a["role"] == b["role"] && a["championKey"] == b["championKey"];
}

}

Json build_enemy_skill_panel(const TickView& tick, std::optional<std::string_view> patch) {
    const Json& opponent = lane_opponent(tick);
    const std::string champion = champion_key_from_json(opponent);
    const std::uint64_t level = opponent["level"].as_u64().value_or(0);
    if (champion.empty() || level < 1 || level > 18) return build_enemy_skill_context(tick.now_ms);

    const Json& game = tick.snapshot["gameData"];
    return Json::object({{"schemaVersion", schema},
                         {"available", true},
                         {"gameId", tick.game_key},
                         {"role", match_role_label(tick.role)},
                         {"championKey", champion},
                         {"championName", opponent["championName"]},
                         {"level", level},
                         {"gameTime", game["gameTime"]},
                         {"patch", patch},
                         {"items", items_of(opponent)},
                         {"skillEstimates", player_skill_estimates(opponent, game, patch)},
                         {"observedAbilityHaste", ability_haste_of(opponent)},
                         {"observedAtMs", tick.now_ms},
                         {"grantsActionPermission", false},
                         {"source", "official_live_client"}});
}

Json build_enemy_skill_context(std::uint64_t now_ms) {
    return Json::object(
        {{"schemaVersion", schema}, {"available", false}, {"observedAtMs", now_ms}, {"grantsActionPermission", false}});
}

Json merge_enemy_skill_context(const Json& previous, Json next) {
    const auto before = previous["gameTime"].as_f64(), now = std::as_const(next)["gameTime"].as_f64();
    if (!before || !now || !are_about_the_same(previous, next)) return next;
    if (*before > *now) return previous;
    if (*before == *now) next.set("observedAtMs", previous["observedAtMs"]);
    return next;
}

}
