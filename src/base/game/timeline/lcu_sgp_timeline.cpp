/*
 * Brings a timeline that comes wrapped in a "json" member into the plain shape with "frames" at
 * the top. normalize_sgp_timeline chooses between passing a document through and rebuilding it; a
 * rebuild goes down from frames to events and participant frames, and from events to damage
 * entries, with each_of running the right function over each list. Objects are built anew from a
 * fixed set of members, so a member that isn't named here is dropped. Whoever needs another field
 * later must add it here first.
 */
#include "base/game/timeline/lcu_sgp_timeline.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"

namespace tarnivel {

namespace {

// Every member is there afterwards: null, empty or 0 where the source has nothing to read.
Json number(const Json& object, std::string_view key) { return json_finite_f64(object[key]); }
Json integer(const Json& object, std::string_view key) { return json_i64_rounded(object[key]); }
Json text(const Json& object, std::string_view key) { return lenient_text(object[key]); }

// For members that come in several spellings: the first one present is read, and the result is
// stored under a single name.
Json integer(const Json& object, Keys keys) { return json_i64_rounded(first_present_key(object, keys)); }

// Takes the value over as it stands, without converting it; the fallback serves only when none of
// the keys is found. It is passed by value so that it can be moved out.
Json copied(const Json& object, Keys keys, Json otherwise) {
    const Json* found = first_member(object, keys);
    return found ? *found : std::move(otherwise);
}
// A missing position turns into the point (0, 0) and not into null, so readers can't tell the two
// apart afterwards.
Json position_of(const Json& object) { return copied(object, {"position"}, Json::object({{"x", 0}, {"y", 0}})); }

// One result for each element, in the same order, so the number of frames and events stays the
// same.
Json each_of(const Json& list, Json (*normalize)(const Json&)) {
    Json::Items items;
    items.reserve(list.items().size());
    for (const Json& item : list.items()) items.push_back(normalize(item));
    return items;
}

Json normalize_damage_entry(const Json& entry) {
    return Json::object({
        {"basic", json_bool_lenient(entry["basic"])},
        {"magicDamage", number(entry, "magicDamage")},
        {"name", text(entry, "name")},
        {"participantId", integer(entry, "participantId")},
        {"physicalDamage", number(entry, "physicalDamage")},
        {"spellName", text(entry, "spellName")},
        {"spellSlot", integer(entry, "spellSlot")},
        {"trueDamage", number(entry, "trueDamage")},
    });
}

// Events of whatever type get the same full set of members, so a reader has to go by "type" to
// know which of them mean something. Alternative spellings of the ids are folded into one name
// here.
Json normalize_sgp_timeline_event(const Json& event) {
    return Json::object({
        {"afterId", integer(event, "afterId")},
        {"assistingParticipantIds", copied(event, assist_keys, Json::array())},
        {"beforeId", integer(event, "beforeId")},
        {"bounty", number(event, "bounty")},
        {"buildingType", text(event, "buildingType")},
        {"creatorId", integer(event, "creatorId")},
        {"goldGain", number(event, "goldGain")},
        {"itemId", integer(event, "itemId")},
        {"killStreakLength", integer(event, "killStreakLength")},
        {"killType", text(event, "killType")},
        {"killerId", integer(event, killer_keys)},
        {"killerTeamId", integer(event, {"killerTeamId", "killerTeamID", "killer_team_id"})},
        {"laneType", text(event, "laneType")},
        {"level", integer(event, "level")},
        {"levelUpType", text(event, "levelUpType")},
        {"monsterSubType", text(event, "monsterSubType")},
        {"monsterType", text(event, "monsterType")},
        {"multiKillLength", integer(event, "multiKillLength")},
        {"participantId", integer(event, {"participantId", "participantID", "participant_id"})},
        {"position", position_of(event)},
        {"realTimestamp", event["realTimestamp"]},
        {"shutdownBounty", number(event, "shutdownBounty")},
        {"skillSlot", integer(event, "skillSlot")},
        {"teamId", integer(event, team_keys)},
        {"timestamp", number(event, "timestamp")},
        {"towerType", text(event, "towerType")},
        {"type", lenient_text(first_present_key(event, event_type_keys))},
        {"victimDamageDealt", each_of(event["victimDamageDealt"], normalize_damage_entry)},
        {"victimDamageReceived", each_of(event["victimDamageReceived"], normalize_damage_entry)},
        {"victimId", integer(event, victim_keys)},
        {"wardType", text(event, "wardType")},
        {"winningTeam", number(event, "winningTeam")},
    });
}

// The two stats objects are copied whole, so what is inside them is as unchecked as it came.
Json normalize_participant_frame(const Json& frame) {
    return Json::object({
        {"championStats", copied(frame, {"championStats"}, Json::object())},
        {"currentGold", number(frame, "currentGold")},
        {"damageStats", copied(frame, {"damageStats"}, Json::object())},
        {"goldPerSecond", number(frame, "goldPerSecond")},
        {"jungleMinionsKilled", number(frame, "jungleMinionsKilled")},
        {"level", integer(frame, "level")},
        {"minionsKilled", number(frame, "minionsKilled")},
        {"participantId", integer(frame, "participantId")},
        {"position", position_of(frame)},
        {"timeEnemySpentControlled", number(frame, "timeEnemySpentControlled")},
        {"totalGold", number(frame, "totalGold")},
        {"xp", number(frame, "xp")},
    });
}

Json normalize_sgp_timeline_frame(const Json& frame) {
    Json players = Json::object();
    for (const auto& [key, player] : frame["participantFrames"].members()) {
        // The player's own id takes the place of the key he came under: a player with
        // "participantId" 3 is filed as "3", whatever the source used. Only without a positive id
        // does the source's key remain.
        const auto id = positive(json_i64_rounded(player["participantId"]));
        players.set(id ? std::to_string(*id) : key, normalize_participant_frame(player));
    }
    return Json::object({
        {"events", each_of(frame["events"], normalize_sgp_timeline_event)},
        {"participantFrames", std::move(players)},
        {"timestamp", number(frame, "timestamp")},
    });
}

}

// A document that already has a list of frames at the top is returned unchanged, without passing
// through the functions above. Otherwise the frames are looked for under "json".
Json normalize_sgp_timeline(const Json& document) {
    if (document["frames"].is_array()) return document;
    return Json::object({{"frames", each_of(document["json"]["frames"], normalize_sgp_timeline_frame)}});
}

// Adds up the lengths of the lists without looking at types, so it counts events that no analysis
// uses too.
std::size_t count_timeline_events(std::span<const Json> frames) {
    std::size_t count = 0;
    for (const Json& frame : frames) count += frame["events"].items().size();
    return count;
}

}
