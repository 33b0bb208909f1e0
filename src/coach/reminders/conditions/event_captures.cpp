/*
 * Turns a match event into named values for a reminder's text and into the key of the objective it
 * was about. What can't be found out is left out of the object, not filled with a placeholder.
 */
#include "coach/reminders/conditions/event_captures.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"

namespace tarnivel::coach {

Json event_capture_params(const LiveEvent& event, const LiveMatch& match) {
    Json params = Json::object();
    for (const auto& [place, part] : {std::pair{event.killer, "killer"}, {event.victim, "victim"}}) {
        const LivePlayer* player = match.at(place);
        if (!player) continue;
        if (!player->champion_name.empty()) params.set(part, player->champion_name);
        // The key is set even when the display name is empty.
        params.set(std::string(part) + "Key", player->champion);
    }
    // An unknown team sets no side, since the comparison below would call it "enemy".
    if (const Team team = acting_team(event, match); team != Team::unknown)
        params.set("side", team == match.own_team ? "my" : "enemy");
    if (const Json& dragon = (*event.record)["DragonType"]; dragon.is_text()) params.set("dragon", dragon);
    return params;
}

std::optional<std::string_view> event_objective_key(const LiveEvent& event) {
    switch (event.kind) {
        case LiveEvent::Kind::baron_killed:
            return "baron";
        case LiveEvent::Kind::grub_killed:
            return "voidgrubs";
        case LiveEvent::Kind::herald_killed:
            return "herald";
        case LiveEvent::Kind::dragon_killed:
            // Where it isn't known whether it was an elder, it passes for an ordinary dragon.
            return event.is_elder == true ? "elder" : "dragon";
        default:
            return {};
    }
}

}
