#include "base/game/roster_details.hpp"
#include <algorithm>
#include <utility>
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

// What boots add, by their id
constexpr std::pair<std::int64_t, double> boots[] = {
    {1001, 25}, {2422, 25}, {3005, 45}, {3006, 45}, {3008, 45}, {3009, 55}, {3010, 40},
    {3013, 45}, {3020, 45}, {3047, 45}, {3111, 45}, {3117, 45}, {3158, 45}, {3168, 45},
    {3170, 65}, {3171, 45}, {3172, 45}, {3173, 45}, {3174, 45}, {3175, 45}, {3176, 55}};

double speed_of(const Json& item) {
    if (item["count"].as_i64() == 0) return 0;
    const auto id = json_first_integer(item, {"itemID", "itemId", "id"}).value_or(0);
    const auto* found = std::ranges::find(boots, id, &std::pair<std::int64_t, double>::first);
    return found == std::end(boots) ? 0 : found->second;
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
