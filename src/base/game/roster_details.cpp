#include "base/game/roster_details.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel {

namespace {

bool is_smite(const Json& spell) {
    constexpr std::int64_t smite = 11;
    const bool is_named = std::ranges::any_of(Keys{"rawDisplayName", "displayName", "name"}, [&](std::string_view key) {
        const std::string name = to_lower(text_of(spell[key]));
        return name.contains("smite") || name.contains("惩戒");
    });
    return is_named || json_first_integer(spell, {"id", "spellId"}) == smite;
}

double speed_of(const Json& item) {
    constexpr double swift = 55, plain = 25, usual = 45;
    if (item["count"].as_i64() == 0) return 0;
    switch (json_first_integer(item, {"itemID", "itemId", "id"}).value_or(0)) {
        case 3009:
            return swift;
        case 1001:
            return plain;
        case 3006:
        case 3020:
        case 3047:
        case 3111:
        case 3117:
        case 3158:
            return usual;
        default:
            return 0;
    }
}

}

bool player_has_smite(const Json& player) {
    const Json& spells = player["summonerSpells"];
    const auto is_named = [](const Json::Member& slot) { return is_smite(slot.value); };
    return std::ranges::any_of(spells.items(), is_smite) || std::ranges::any_of(spells.members(), is_named);
}

const Json* find_jungler(const Json& snapshot, std::string_view team, OfTeam of) {
    const auto only = [&](const auto& test) {
        const Json* found = nullptr;
        for (const Json& player : snapshot_all_players(snapshot)) {
            const std::string_view side = text_of(player["team"]);
            if (!is_side(side) || (side == team) != (of == OfTeam::same) || !test(player)) continue;
            if (std::exchange(found, &player)) return static_cast<const Json*>(nullptr);
        }
        return found;
    };
    const Json* with_smite = only(player_has_smite);
    return with_smite ? with_smite : only([](const Json& player) { return player_role(player) == "JUNGLE"; });
}

std::string_view player_role(const Json& player) {
    if (player_has_smite(player)) return "JUNGLE";
    return normalize_role(json_first_string(player, {"position", "role"})).value_or("");
}

std::optional<double> player_respawn_seconds(const Json& player) {
    constexpr double longest = 120;
    const auto seconds = player["respawnTimer"].as_f64();
    return seconds && *seconds >= 0 && *seconds <= longest ? seconds : std::nullopt;
}

double assumed_move_speed(const Json& player) {
    constexpr double barefoot = 345;
    double fastest = 0;
    for (const Json& item : player["items"].items()) fastest = std::max(fastest, speed_of(item));
    return barefoot + fastest;
}

}
