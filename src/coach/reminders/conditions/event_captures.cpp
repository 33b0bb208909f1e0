#include "coach/reminders/conditions/event_captures.hpp"
#include <string>
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

Json event_capture_params(const Json& event, std::string_view acting_team, std::string_view own_team,
                          std::span<const Json> roster) {
    Json params = Json::object();
    for (const auto& [field, part] : {std::pair{"KillerName", "killer"}, {"VictimName", "victim"}}) {
        const Json* player = find_player_by_name(event[field].as_text().value_or(""), roster);
        if (!player) continue;
        if ((*player)["championName"].is_text()) params.set(part, (*player)["championName"]);
        params.set(std::string(part) + "Key", player_champion_key(*player));
    }
    if (is_side(acting_team)) params.set("side", acting_team == own_team ? "my" : "enemy");
    if (event["DragonType"].is_text()) params.set("dragon", event["DragonType"]);
    return params;
}

std::optional<std::string_view> event_objective_key(const Json& event) {
    const std::string_view name = event["EventName"].as_text().value_or("");
    if (name == "BaronKill") return "baron";
    if (name == "HordeKill") return "voidgrubs";
    if (name == "HeraldKill") return "herald";
    if (name == "DragonKill") return event["DragonType"].as_text() == "Elder" ? "elder" : "dragon";
    return {};
}

}
