/*
 * Builds text ids for players and events from the best field at hand, falling back step by step
 * when one is missing.
 */
#include "coach/facts/match_ids.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

std::string participant_id(const LivePlayer& player) {
    if (!player.riot_id.empty()) return fmt::format("riot:{}", player.riot_id);
    if (!player.summoner_name.empty()) return "summoner:" + riot_id_game_name(player.summoner_name);
    return fmt::format("slot:{}:{}:{}", player.team, player.role, player.champion);
}

std::string event_id_of(const Json& event) {
    if (auto id = json_first_integer(event, {"EventID", "eventId", "event_id"})) return fmt::format("event_id_{}", *id);
    // Without a number the id is put together from name, time, killer and victim, so two events
    // alike in all four share it. A missing time counts as 0.
    return fmt::format("{}:{}:{}:{}", json_first_string(event, {"EventName", "eventName"}),
                       event_time_of(event).value_or(0), json_first_string(event, {"KillerName", "killerName"}),
                       json_first_string(event, {"VictimName", "victimName"}));
}

std::optional<double> event_time_of(const Json& event) {
    return json_first_number({event["EventTime"], event["eventTime"]});
}

}
