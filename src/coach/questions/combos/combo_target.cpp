#include "coach/questions/combos/combo_target.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/written_combos.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view identity_key = "targetIdentity";

// The only one of that champion in that team, as "p7"
std::optional<std::string> place_of(const Json& snapshot, std::string_view team, std::string_view champion) {
    std::optional<std::string> found;
    const auto players = snapshot_all_players(snapshot);
    for (std::size_t i = 0; i < players.size(); ++i) {
        if (text_of(players[i]["team"]) != team || player_champion_key(players[i]) != champion) continue;
        if (found) return {};
        found = fmt::format("p{}", i);
    }
    return found;
}

}

const Json& planned_enemy(const Json& plan, const Json& snapshot, const Json& player) {
    static const Json none;
    const std::string_view reference = text_of(plan["targetRef"]), own_team = text_of(player["team"]);
    const auto index = reference.starts_with('p') ? parse_u64(reference.substr(1)) : std::nullopt;
    const auto players = snapshot_all_players(snapshot);
    if (!index || *index >= players.size() || !is_side(own_team)) return none;
    const std::string_view team = text_of(players[*index]["team"]);
    return is_side(team) && team != own_team ? players[*index] : none;
}

void remember_combo_target(Json& plan, const Json& snapshot, const Json& player) {
    if (!std::as_const(plan)["_assassinIntent"].is_object() || !std::as_const(plan)["targetEvidence"].is_null()) return;
    const Json& target = planned_enemy(plan, snapshot, player);
    const std::string champion = player_champion_key(target);
    const std::string_view team = text_of(target["team"]);
    if (champion.empty() || !place_of(snapshot, team, champion)) return;
    plan.member("_assassinIntent").set(identity_key, Json::object({{"team", team}, {"champion", champion}}));
}

Json plan_with_combo_target(Json plan, const Json& snapshot) {
    const Json& intent = std::as_const(plan)["_assassinIntent"];
    if (!intent.is_object()) return plan;
    const Json& identity = intent[identity_key];
    const std::string_view champion = text_of(identity["champion"]);
    auto place = champion.empty() ? std::nullopt : place_of(snapshot, text_of(identity["team"]), champion);
    plan.set("targetRef", std::move(place));
    return plan;
}

bool can_reckon_combos(const Json& player) {
    const std::string champion = player_champion_key(player);
    return is_assassin(champion) || has_reference_combo(champion);
}

}
