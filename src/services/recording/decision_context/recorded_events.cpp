/*
 * Turns the game's event list in a recorded sample into records without names: events are filtered
 * by time and kind, and killer, victim and assisters are replaced by references. Both public
 * queries take the player snapshot first, because its refs resolve those names. The query for
 * recent objectives also reads the snapshot's states to learn the player's own team, and then
 * marks each record with the side that took it.
 */
#include "services/recording/decision_context/recorded_events.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/structures.hpp"
#include "services/recording/decision_context/player_states.hpp"

namespace tarnivel::recording {

namespace {

Json event_record(const Json& event, std::int64_t time_ms, const ActorRefs& actors) {
    Json assisters = Json::array();
    // An assister whose name has no reference is left out, while such a killer or victim stays in
    // the record as null.
    for (const Json& name : event["Assisters"].items())
        if (Json reference = actor_ref(actors, name); !reference.is_null()) assisters.push(std::move(reference));
    return Json::object({{"event_id", rounded_integer(event["EventID"])},
                         {"event_name", event["EventName"]},
                         {"event_time_ms", time_ms},
                         {"actor_ref", actor_ref(actors, event["KillerName"])},
                         {"victim_ref", actor_ref(actors, event["VictimName"])},
                         {"assister_refs", std::move(assisters)},
                         {"dragon_type", event["DragonType"]},
                         {"turret_killed", event["TurretKilled"]},
                         {"inhibitor_killed", event["InhibKilled"]},
                         {"stolen", event["Stolen"]},
                         {"source", "live_client_event_feed"}});
}

template <class Wanted>
Json events_of(const Json& sample, const SnapshotPlayers& players, std::int64_t start_ms, std::int64_t end_ms,
               std::size_t most, Wanted is_wanted) {
    // Both ends of the time count. Records keep the order of the feed, so once the limit is
    // reached it is the later events that are dropped. An event without a readable time is passed
    // over.
    Json records = Json::array();
    for (const Json& event : sample["allGameData"]["events"]["Events"].items()) {
        const auto time = ms_of_seconds(event["EventTime"]);
        if (time && *time >= start_ms && *time <= end_ms && is_wanted(event) && std::as_const(records).size() < most)
            records.push(event_record(event, *time, players.refs));
    }
    return records;
}

std::string_view own_team(const Json& players) {
    for (const Json& player : players.items())
        if (player["scope"] == "self") return text_of(player["team"]);
    return {};
}

// Minions take buildings too, so those tell by their own name whose they were.
Json taker(const Json& event, std::string_view own) {
    // The owner of a fallen building decides first, whoever struck the last blow: if it was the
    // player's own team's, the opponent took it. While the own team is unknown, this gives null.
    for (const char* key : {"turret_killed", "inhibitor_killed"})
        if (const std::string_view loser = structure_team(text_of(event[key])); !loser.empty())
            return own.empty() ? Json() : Json(loser == own ? "opponent" : "team");
    // Reached only when no building tells its team; then the prefix of the killer's reference
    // decides.
    const std::string_view actor = text_of(event["actor_ref"]);
    if (actor.starts_with("self:") || actor.starts_with("team:")) return "team";
    return actor.starts_with("opponent:") ? Json("opponent") : Json();
}

}

std::optional<std::int64_t> ms_of_seconds(const Json& value) {
    const auto seconds = json_f64_or_text(value);
    // A time below zero becomes 0; 12.5 s gives 12500 ms.
    return seconds ? std::optional(rounded_i64(std::max(*seconds, 0.0) * 1000)) : std::nullopt;
}

Json recorded_events(const Json& sample, std::int64_t start_ms, std::int64_t end_ms, std::size_t most) {
    return events_of(sample, snapshot_player_states(sample), start_ms, end_ms, most, [](const Json&) { return true; });
}

Json recently_taken(const Json& sample, std::int64_t time_ms) {
    constexpr std::int64_t recently_ms = 30'000;
    constexpr std::size_t most = 16;
    const SnapshotPlayers players = snapshot_player_states(sample);
    const auto is_wanted = [](const Json& event) {
        return one_of(event["EventName"], {"DragonKill", "BaronKill", "HeraldKill", "HordeKill", "AtakhanKill",
                                           "TurretKilled", "InhibKilled"});
    };
    // A sample at 10'000 ms asks from -20'000 on, which finds the same as from 0, as event times
    // are never below that.
    Json taken = events_of(sample, players, time_ms - recently_ms, time_ms, most, is_wanted);
    const std::string_view own = own_team(players.states);
    for (Json& event : taken.items()) event.set("taken_by", taker(event, own));
    return taken;
}

}
