/*
 * Flattens a match timeline into a list of events worth telling and derives short episodes from
 * such a list. key_timeline_events filters by type and lets key_event translate participant
 * numbers into roster labels and slots; limited_key_events and review_episodes work on the
 * resulting entries, not on the timeline. review_episodes reads back keys that key_event wrote,
 * such as actor_slot, t and description, so renaming one means changing both.
 */
#include "commands/postgame/payload/key_events.hpp"
#include <fmt/format.h>
#include "base/core/json_conversions.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/payload/review_timeline.hpp"
#include "commands/postgame/scenes/timeline_scenes.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view champion_kill = "CHAMPION_KILL";

// A type without a case falls through to "Game ended". Only GAME_END gets that far, because
// key_timeline_events lets in just five types; a sixth added there needs a line here.
std::string describe(std::string_view type, const Json& event, std::string_view actor, std::string_view victim) {
    const auto named = [&](const char* key, const char* otherwise) {
        const std::string_view name = json_trimmed_string(event[key]);
        return name.empty() ? std::string_view(otherwise) : name;
    };
    if (type == champion_kill) return fmt::format("{} killed {}", actor, victim);
    if (type == "BUILDING_KILL") return fmt::format("{} destroyed {}", actor, named("buildingType", "building"));
    if (type == "ELITE_MONSTER_KILL") return fmt::format("{} secured {}", actor, named("monsterType", "objective"));
    if (type == "TURRET_PLATE_DESTROYED") return fmt::format("{} took a turret plate", actor);
    return "Game ended";
}

Json official_fields(const Json& event) {
    Json fields = Json::object({{"position", position_of(event["position"])}});
    for (const char* key :
         {"killerId", "victimId", "monsterType", "buildingType", "towerType", "shutdownBounty", "multiKillLength"})
        fields.set(key, event[key]);
    return fields;
}

Json victim_name(const Json& victim) {
    const auto champion = victim["championId"].as_i64();
    return champion ? Json(champion_localized_name(*champion, "zh-CN")) : Json();
}

Json key_event(const Json& event, double time, std::size_t number, const MatchRoster& roster) {
    const std::string_view type = event_kind(event);
    // A killerId below 1 is no player, so creatorId gets a try. If that is below 1 too, the label
    // is "unknown", and slot and team are read from the roster's null entry.
    std::int64_t actor = timeline_json_int(event["killerId"]);
    if (actor < 1) actor = timeline_json_int(event["creatorId"]);
    const std::int64_t victim = timeline_json_int(event["victimId"]);
    const std::string actor_label = roster.label(actor), victim_label = roster.label(victim);
    Json assists = Json::array(), assist_slots = Json::array();
    for (const Json& each : event["assistingParticipantIds"].items()) {
        const std::int64_t helper = timeline_json_int(each);
        if (std::string label = roster.label(helper); label != "Unknown") assists.push(label);
        // Only a helper with a slot gets in here, so this list can be shorter than assists and the
        // two must not be matched by index.
        if (const Json& slot = roster.player(helper)["slot"]; !text_of(slot).empty()) assist_slots.push(slot);
    }
    return Json::object({
        {"actor", actor_label},
        {"actor_slot", roster.player(actor)["slot"]},
        {"assist_slots", std::move(assist_slots)},
        {"assists", std::move(assists)},
        {"description", describe(type, event, actor_label, victim_label)},
        {"id", fmt::format("tl_{}", number)},
        {"raw", official_fields(event)},
        {"t", time},
        {"team", roster.player(actor)["team"]},
        {"time", format_game_clock(time)},
        {"type", type},
        {"victim", victim_label},
        {"victim_champion_zh", victim_name(roster.player(victim))},
        {"victim_slot", roster.player(victim)["slot"]},
    });
}

}

// An event's number is its place among those kept, counted from 1, not its place in the timeline:
// when an item purchase comes before the first kill, the kill is still tl_1.
Json::Items key_timeline_events(const Json& timeline, const MatchRoster& roster) {
    Json::Items events;
    for (const Json& frame : timeline["frames"].items())
        for (const Json& event : frame["events"].items())
            if (one_of(event_kind(event),
                       {champion_kill, "BUILDING_KILL", "ELITE_MONSTER_KILL", "TURRET_PLATE_DESTROYED", "GAME_END"}))
                events.push_back(key_event(event, event_seconds(event, frame), events.size() + 1, roster));
    return events;
}

Json::Items limited_key_events(Json::Items events, std::string_view focus_slot) {
    constexpr std::size_t most = 60;
    if (events.size() <= most) return events;
    Json::Items chosen;
    // events is the function's own parameter, so its entries can be moved out, but an index must
    // not come twice, since the second move would find an emptied value. Ids are not renumbered,
    // so the chosen ones may have gaps.
    for (const std::size_t index : spread_events(events, focus_slot, most)) chosen.push_back(std::move(events[index]));
    return chosen;
}

// Takes events in the order given and stops at 24, so later ones are lost. An event at 300 seconds
// becomes an episode from 300 to 312.
Json::Items review_episodes(std::span<const Json> events, std::string_view focus_slot, std::string_view opponent_slot) {
    constexpr std::size_t most = 24;
    constexpr double length = 12;
    Json::Items episodes;
    for (const Json& event : events) {
        if (episodes.size() == most) break;
        // An empty slot involves nobody. Without that check an unknown opponent would match events
        // whose actor or victim has no slot.
        const auto involves = [&](std::string_view slot) {
            return !slot.empty() && (json_trimmed_string(event["actor_slot"]) == slot ||
                                     json_trimmed_string(event["victim_slot"]) == slot);
        };
        const bool is_own = involves(focus_slot) || involves(opponent_slot);
        // Buildings and elite monsters get in whoever took them; a kill or a turret plate needs
        // one of the two slots.
        if (!is_own && !one_of(event["type"], {"BUILDING_KILL", "ELITE_MONSTER_KILL"})) continue;
        const double start = event["t"].as_f64().value_or(0);
        // Only champion kills are fights, so a turret plate taken by the focus player is an
        // objective. evidence_refs leads back to the event by its id.
        episodes.push_back(Json::object({
            {"id", fmt::format("episode_{}", episodes.size() + 1)},
            {"type", event["type"].as_text() == champion_kill ? "fight" : "objective"},
            {"start_s", start},
            {"end_s", start + length},
            {"title", event["description"]},
            {"summary", event["description"]},
            {"focus_involved", is_own},
            {"evidence_refs", Json::array({event["id"]})},
        }));
    }
    return episodes;
}

}
