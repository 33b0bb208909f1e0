/*
 * Gathers the official detail and timeline of one match into a single JSON document centred on the
 * focus player. The player is found by participant id; then the list of players, the event index,
 * the coordinates, the challenges and the lane checkpoints are each built once and placed both in
 * the authority snapshot and, for most of them, again beside it. Fixed policy blocks tell the
 * reader which evidence goes before which. There is no error result: missing data shows as nulls,
 * empty lists and available flags that are false, so a reader has to look at those flags first.
 */
#include "commands/postgame/payload/authority.hpp"
#include <fmt/format.h>
#include "base/game/challenge_statistics.hpp"
#include "commands/postgame/payload/coach_timeline.hpp"
#include "commands/postgame/payload/player_entries.hpp"
#include "commands/postgame/payload/review_timeline.hpp"
#include "commands/postgame/payload/timeline_coordinates.hpp"
#include "commands/postgame/payload/timeline_metrics.hpp"

namespace tarnivel::commands {

namespace {

std::int64_t actor_of(const Json& event) { return timeline_int_by_keys(event, {"participantId", "participant_id"}); }

// The event's own members under the names that reviews use, each from the first of two spellings
struct Spelling {
    // name is the key that is written, and also the second one to be looked for; camel is looked
    // for first.
    std::string_view name, camel;
};
// An event with afterId 3031 gives an entry with after_id 3031 next to its time in seconds. Every
// listed member is set, whether or not the event has it, so the entries of one list have the same
// keys.
Json event_entry(const Json& event, const Json& frame, std::initializer_list<Spelling> members) {
    Json entry = Json::object({{"t_s", event_seconds(event, frame)}});
    for (const auto& [name, camel] : members) entry.set(name, first_present_key(event, {camel, name}));
    return entry;
}

struct EventIndex {
    Json items = Json::array(), skills = Json::array(), monsters = Json::array(), structures = Json::array();
};

// Goes through the timeline once and sorts events into four lists. Item and skill events count
// only when the focus player is the actor, while monsters and structures are taken from the whole
// match, with killer_id to tell whose they were. Other kinds of events are left out.
EventIndex index_events(const Json& timeline, std::int64_t focus) {
    constexpr std::size_t most_items = 80, most_others = 60;
    EventIndex index;
    const auto add = [](Json& list, std::size_t most, Json entry) {
        // Each list has its own limit. Once it is full, later events are dropped without a sign,
        // so the 61st monster kill is missing while structures may still be added. What stays is
        // the part that comes first in the timeline.
        if (list.size() < most) list.push(std::move(entry));
    };
    for (const Json& frame : timeline["frames"].items()) {
        for (const Json& event : frame["events"].items()) {
            const std::string_view type = event_kind(event);
            const bool is_own = actor_of(event) == focus;
            // Without a known focus player no item event is taken. An item event of somebody else
            // fits none of the branches below either, and so is dropped.
            if (is_own && focus > 0 && one_of(type, {"ITEM_PURCHASED", "ITEM_SOLD", "ITEM_UNDO", "ITEM_DESTROYED"})) {
                Json entry = event_entry(event, frame,
                                         {{"after_id", "afterId"},
                                          {"before_id", "beforeId"},
                                          {"gold_gain", "goldGain"},
                                          {"item_id", "itemId"}});
                // Purchases, sales, undos and destroyed items share one list, so each entry has to
                // say which it is. The same holds for buildings and plates below; the skill and
                // monster lists hold one kind each and need no type.
                entry.set("type", type);
                add(index.items, most_items, std::move(entry));
            } else if (is_own && type == "SKILL_LEVEL_UP") {
                add(index.skills, most_others,
                    event_entry(event, frame, {{"level_up_type", "levelUpType"}, {"skill_slot", "skillSlot"}}));
            } else if (type == "ELITE_MONSTER_KILL") {
                add(index.monsters, most_others,
                    event_entry(event, frame,
                                {{"killer_id", "killerId"},
                                 {"monster_sub_type", "monsterSubType"},
                                 {"monster_type", "monsterType"}}));
            } else if (one_of(type, {"BUILDING_KILL", "TURRET_PLATE_DESTROYED"})) {
                Json entry = event_entry(
                    event, frame,
                    {{"building_type", "buildingType"}, {"killer_id", "killerId"}, {"lane_type", "laneType"}});
                entry.set("type", type);
                add(index.structures, most_others, std::move(entry));
            }
        }
    }
    return index;
}

// Statistics come in two shapes. A perks object is passed on as it is; otherwise the same kind of
// object is put together from flat members such as perk0, perk0Var1 and perkPrimaryStyle.
Json runes_of(const Json& statistics) {
    constexpr int selections = 6;
    if (statistics["perks"].is_object()) return statistics["perks"];
    const auto id = [&](const std::string& key) { return timeline_json_int(statistics[key]); };
    Json chosen = Json::array();
    for (int i = 0; i < selections; ++i) {
        const std::string perk = fmt::format("perk{}", i);
        // An id below 1 means that there is no selection, so the list can be shorter than six and
        // a position in it need not match the number in the key.
        if (id(perk) < 1) continue;
        chosen.push(Json::object({{"perk", id(perk)},
                                  {"var1", id(perk + "Var1")},
                                  {"var2", id(perk + "Var2")},
                                  {"var3", id(perk + "Var3")}}));
    }
    return Json::object({{"primaryStyle", id_or_null(id("perkPrimaryStyle"))},
                         {"selections", std::move(chosen)},
                         {"subStyle", id_or_null(id("perkSubStyle"))}});
}

// Takes the item events by value, so that the caller can hand over its list for good.
Json focus_evidence(const Json& detail, const Json& focus, const Json& participant, Json items) {
    constexpr int slots = 7;
    const Json& statistics = statistics_of(participant);
    Json final_items = Json::array();
    // Empty slots are left out and the list closes up: item0 = 3031, item1 = 0 and item2 = 3006
    // give [3031, 3006]. A position therefore does not name a slot.
    for (int i = 0; i < slots; ++i)
        if (const auto item = timeline_json_int(statistics[fmt::format("item{}", i)]); item > 0) final_items.push(item);
    // Unlike the final items, the two summoner spells keep their places, because each goes through
    // id_or_null and is not skipped.
    return Json::object({
        {"champion_id", focus["championId"]},
        {"final_items", std::move(final_items)},
        {"item_timeline", std::move(items)},
        {"participant_id", id_or_null(timeline_json_int(focus["participantId"]))},
        {"runes", runes_of(statistics)},
        {"scoreboard", focus_scoreboard(detail, focus)},
        {"summoner_spells", Json::array({id_or_null(timeline_json_int(participant["spell1Id"])),
                                         id_or_null(timeline_json_int(participant["spell2Id"]))})},
    });
}

Json coordinate_evidence(Json official) {
    return Json::object({
        {"official_timeline", std::move(official)},
        {"policy", default_coordinate_policy()},
        // The recording's own comes later.
        {"user_perspective_minimap", Json::object({{"available", false},
                                                   {"reason", "attached_after_recording_lookup"},
                                                   {"source", "recording_minimap_perspective_v3"}})},
    });
}

// The GPI and postgame review coordinate policies repeat the values in default_coordinate_policy.
// Both blocks end up in the same document, so a change to one has to be made in the other too, or
// the document contradicts itself.
Json evidence_policy() {
    return Json::object({
        {"challenge_summary_policy", "official_aggregate_only_no_single_cast_or_live_progress_claims"},
        {"do_not_infer_from_recording",
         Json::array({"scoreboard", "runes", "summoner_spells", "final_items", "official_timeline_events"})},
        {"gpi_coordinate_policy", "combine_official_timeline_and_user_minimap_when_available"},
        {"official_coordinates_usage", "auxiliary_for_context_and_statistics_not_hidden_info_blame"},
        {"official_overrides_recording", true},
        {"official_sources_are_primary", true},
        {"postgame_review_coordinate_policy", "user_perspective_minimap_first"},
        {"primary_sources", Json::array({"SGP SUMMARY/DETAILS", "LCU match detail/timeline"})},
        {"recording_usage", "supplement_only_when_sgp_lcu_missing_or_for_visual_micro_review"},
        {"supplemental_sources", Json::array({"user_perspective_minimap", "recording scene index",
                                              "representative frames", "screen_evidence", "coach_notes"})},
    });
}

// A block without the flag, or with something other than a boolean in it, counts as not available.
bool is_available(const Json& block) { return block["available"].as_bool() == true; }

}

Json default_coordinate_policy() {
    return Json::object({
        {"gpi_coordinate_policy", "combine_official_timeline_and_user_minimap_when_available"},
        {"official_coordinates_usage", "auxiliary_for_context_not_hidden_info_blame"},
        {"postgame_review_coordinate_policy", "user_perspective_minimap_first"},
    });
}

// Builds the shared parts first, then the snapshot, and the outer document last. That order
// matters, because lists are moved out at their last use and must not be read afterwards.
Json postgame_authority(const OfficialMatch& match, const Json& context, const MatchRoster& roster,
                        std::size_t key_events, const Json& known_statistics) {
    constexpr std::size_t most_players = 10;
    const Json &detail = match.detail, &focus = context["focus"];
    const std::int64_t id = timeline_json_int(focus["participantId"]);
    const std::int64_t opponent = timeline_json_int(context["laneOpponent"]["participantId"]);
    const Json& participant = participant_by_id(detail, id);
    const std::size_t frames = frame_count(match.timeline);
    // Says that the focus player was found in the detail, not merely that there is a detail.
    // Without him this is false, although official_players can still be true for the others.
    const bool has_detail = !participant.is_null();

    Json players = Json::array(), own_entry;
    for (const Json& each : detail["participants"].items()) {
        Json entry = player_entry(each, roster, id);
        // An entry that comes out null takes no place, so ten usable players are kept even if some
        // before them are not usable.
        if (entry.is_null() || players.size() == most_players) continue;
        // Copied before the entry is moved into the list. Only the first match counts, and only
        // among the entries that are kept; an id of 0 or less matches nobody.
        if (id > 0 && own_entry.is_null() && entry["participant_id"].as_i64() == id) own_entry = entry;
        players.push(std::move(entry));
    }
    // Not const, because its lists are moved out below: monsters, skills and structures into the
    // snapshot, and the items only later into the focus evidence, since both places need them.
    EventIndex events = index_events(match.timeline, id);
    const Json coordinates =
        coordinate_evidence(official_timeline_coordinates(match.timeline, match.timeline_source, id));
    const Json challenges = challenge_summary(match.game_id, focus, participant, known_statistics);
    // The opponent is used for these checkpoints alone; the rest of the document is built from the
    // focus player's id.
    const Json segments = lane_economy_checkpoints(match.timeline, match.timeline_source, id, opponent);

    // Available as soon as there is either a timeline with frames or the player's detail. In
    // field_coverage, the entries for the recording scenes, the screen evidence and the minimap
    // are fixed words and not booleans, so a reader can't treat all of them as flags.
    Json snapshot = Json::object({
        {"available", frames > 0 || has_detail},
        {"challenge_summary_v1", challenges},
        {"coordinate_evidence", coordinates},
        {"event_index", Json::object({{"focus_item_events", events.items},
                                      {"monster_events", std::move(events.monsters)},
                                      {"skill_level_events", std::move(events.skills)},
                                      {"structure_events", std::move(events.structures)}})},
        {"field_coverage", Json::object({
                               {"official_challenge_summary", is_available(challenges)},
                               {"official_detail", has_detail},
                               {"official_players", !players.empty()},
                               {"official_segmented_metrics", is_available(segments)},
                               {"official_timeline", frames > 0},
                               {"official_timeline_coordinates", is_available(coordinates["official_timeline"])},
                               {"recording_scene_index", "supplemental_only"},
                               {"screen_evidence", "supplemental_only"},
                               {"user_perspective_minimap", "attached_when_recording_samples_available"},
                           })},
        {"focus", Json::object({{"champion_id", focus["championId"]},
                                {"participant_id", id_or_null(id)},
                                {"player", std::move(own_entry)},
                                {"role", focus["role"]}})},
        {"match", Json::object({{"detail_source", match.detail_source},
                                {"duration_s", first_present_key(detail, {"gameDuration", "duration"})},
                                {"end_of_game_result", detail["endOfGameResult"]},
                                {"game_id", match.game_id},
                                {"game_type", detail["gameType"]},
                                {"match_context_schema", context["schemaVersion"]},
                                {"queue_id", detail["queueId"]},
                                {"timeline_source", match.timeline_source}})},
        {"players", players},
        {"segmented_metrics_v1", segments},
        {"timeline_summary", Json::object({{"available", frames > 0}, {"events", key_events}, {"frames", frames}})},
    });
    // Looks for "sgp" in lower case anywhere in the source's name. One of the two sources is
    // enough, so a match with its detail from elsewhere and its timeline from "sgp" still counts.
    const auto names_service = [](std::string_view source) { return source.contains("sgp"); };
    // The players, coordinates, challenges and segments stand here and in the snapshot, so whoever
    // changes one of them later has two places to keep alike. The summary is available only with
    // the player's detail and the timeline only with frames, while the document as a whole needs
    // just one of them.
    return Json::object({
        {"authority_snapshot", std::move(snapshot)},
        {"available", frames > 0 || has_detail},
        {"challenge_summary_v1", challenges},
        {"coach_timeline_v1", coach_timeline(match.game_id, detail, match.timeline, id, match.timeline_source,
                                             std::as_const(players).items())},
        {"coordinate_evidence", coordinates},
        {"evidence_policy", evidence_policy()},
        {"focus_evidence", focus_evidence(detail, focus, participant, std::move(events.items))},
        {"focus_participant_id", id_or_null(id)},
        {"players", players},
        {"segmented_metrics_v1", segments},
        {"sgp_available", names_service(match.detail_source) || names_service(match.timeline_source)},
        {"source_priority", Json::array({"sgp_or_lcu_detail", "sgp_or_lcu_timeline", "coach_notes",
                                         "user_perspective_minimap", "recording_scene_index", "screen_evidence"})},
        {"summary", Json::object({{"available", has_detail},
                                  {"end_of_game_result", detail["endOfGameResult"]},
                                  {"focus_participant_id", id_or_null(id)},
                                  {"game_id", match.game_id},
                                  {"game_type", detail["gameType"]},
                                  {"source", match.detail_source}})},
        {"timeline", Json::object({{"available", frames > 0},
                                   {"events", key_events},
                                   {"frames", frames},
                                   {"source", match.timeline_source}})},
    });
}

}
