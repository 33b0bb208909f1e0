/*
 * Gathers the positions that a timeline holds, in one pass over its frames: where the players
 * stood in each frame, and where events happened. Helpers answer null for a frame or an event
 * without a position, and the pass leaves those out. The focus number only marks what concerns the
 * player; it doesn't filter anything. Both lists have an upper limit, and the block says why it is
 * empty when neither got an entry.
 */
#include "commands/postgame/payload/timeline_coordinates.hpp"
#include <algorithm>
#include "commands/postgame/payload/review_timeline.hpp"

namespace tarnivel::commands {

namespace {

// The limits cut off the end of the match, as the frames are read from the first one on. Only
// entries with a position count: a frame where nobody has one doesn't use up a sample.
constexpr std::size_t most_frames = 90, most_players = 10, most_events = 120;

// Null when nobody in the frame has a usable position, so that no empty sample is kept.
Json frame_sample(const Json& frame, std::int64_t focus) {
    Json players = Json::array();
    for (const auto& [id, player] : players_in_frame(frame)) {
        Json position = position_of((*player)["position"]);
        if (position.is_null() || players.size() == most_players) continue;
        players.push(Json::object({
            {"participant_id", id_or_null(id)},
            {"focus_player", focus > 0 && id == focus},
            {"position", std::move(position)},
        }));
    }
    return players.empty() ? Json()
                           : Json::object({{"t_s", frame_seconds(frame)}, {"participants", std::move(players)}});
}

// Null for an event without a position, whatever else it tells. Keys are looked for in both
// spellings, and ids that aren't positive are written as null.
Json positioned_event(const Json& event, const Json& frame, std::int64_t focus) {
    Json position = position_of(event["position"]);
    if (position.is_null()) return {};
    const std::int64_t killer = timeline_int_by_keys(event, {"killerId", "killer_id"});
    const std::int64_t victim = timeline_int_by_keys(event, {"victimId", "victim_id"});
    const std::int64_t who = timeline_int_by_keys(event, {"participantId", "participant_id", "creatorId", "killerId"});
    Json assists = Json::array();
    // A focus of 0 stands for an unknown player. Without the first test it would match the 0 of an
    // event without a killer or victim.
    bool is_own = focus > 0 && (who == focus || killer == focus || victim == focus);
    for (const Json& each : first_present_key(event, {"assistingParticipantIds", "assisting_participant_ids"}).items())
        if (const auto helper = positive(each.as_i64())) {
            // Helping makes an event the player's own too: with focus 4, killer 2, victim 7 and
            // assists 4 and 5, it is marked here.
            is_own |= *helper == focus;
            assists.push(*helper);
        }
    return Json::object({
        {"assisting_participant_ids", std::move(assists)},
        {"building_type", first_present_key(event, {"buildingType", "building_type"})},
        {"focus_related", is_own},
        {"killer_id", id_or_null(killer)},
        {"lane_type", first_present_key(event, {"laneType", "lane_type"})},
        {"monster_sub_type", first_present_key(event, {"monsterSubType", "monster_sub_type"})},
        {"monster_type", first_present_key(event, {"monsterType", "monster_type"})},
        {"participant_id", id_or_null(who)},
        {"position", std::move(position)},
        {"t_s", event_seconds(event, frame)},
        {"tower_type", first_present_key(event, {"towerType", "tower_type"})},
        {"type", event_kind(event)},
        {"victim_id", id_or_null(victim)},
    });
}

}

Json official_timeline_coordinates(const Json& timeline, std::string_view source, std::int64_t focus) {
    Json block = Json::object({{"visibility", "official_hidden_full_map_auxiliary"}});
    // No list of frames at all is told apart from frames without positions, which get their own
    // reason further down.
    if (!timeline["frames"].is_array()) {
        block.set("available", false);
        block.set("reason", "official_timeline_unavailable");
        block.set("source", source.empty() ? "unavailable" : source);
        return block;
    }
    Json samples = Json::array(), events = Json::array();
    for (const Json& frame : timeline["frames"].items()) {
        if (samples.size() < most_frames)
            if (Json sample = frame_sample(frame, focus); !sample.is_null()) samples.push(std::move(sample));
        for (const Json& event : frame["events"].items()) {
            // This leaves only the loop over the events. Later frames are still read, since they
            // may add samples.
            if (events.size() == most_events) break;
            if (Json found = positioned_event(event, frame, focus); !found.is_null()) events.push(std::move(found));
        }
    }
    // One list with something in it is enough. It has to be worked out here, before both lists are
    // moved into the block.
    const bool is_available = !samples.empty() || !events.empty();
    block.set("available", is_available);
    block.set("reason", is_available ? Json() : Json("official_timeline_has_no_positions"));
    block.set("source", source.empty() ? "unknown" : source);
    block.set("coordinate_system", "riot_map_0_14820");
    block.set("event_positions", std::move(events));
    block.set("participant_position_samples", std::move(samples));
    block.set("policy", Json::object({{"official_all_player_coordinates_are_auxiliary_for_review", true},
                                      {"use_for_gpi_statistics", true},
                                      {"use_for_postgame_execution_claims", false}}));
    return block;
}

}
