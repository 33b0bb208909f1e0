/*
 * Builds one JSON document from a match's detail record and its timeline, copying listed fields
 * rather than whole records. coach_timeline first assembles the match part with teams,
 * participants and surrender, then walks the frames, where frame_record hands events to
 * event_record and champion kills go on to describe_kill. The focus number travels along, because
 * that participant gets extra statistics and lists of single hits. The frames share one event
 * allowance that is counted down by reference, and the amount used up is compared at the end with
 * the source's own count to judge completeness.
 */
#include "commands/postgame/payload/coach_timeline.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include "base/core/json_conversions.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/lcu_sgp_timeline.hpp"

namespace tarnivel::commands {

namespace {

// most_players is also the highest participant number that damage_by_player accepts, and its table
// has one place more. most_events holds for the whole timeline, not for a single frame, while
// most_hits holds for one list of hits.
constexpr std::size_t most_frames = 121, most_events = 4000, most_players = 10, most_hits = 64;
constexpr double longest_gap_ms = 90'000;

std::optional<std::int64_t> whole_within(const Json& value, std::int64_t least, std::int64_t most) {
    const auto number = json_whole(value);
    return number && *number >= least && *number <= most ? number : std::nullopt;
}

// The upper bound is 2^32 - 1, the largest unsigned 32-bit number. Negative or larger numbers come
// back empty, and callers then leave the key out.
std::optional<std::int64_t> counter(const Json& value) { return whole_within(value, 0, 4294967295); }

bool is_text(const Json& value, std::string_view text) { return value.as_text() == text; }

// --- Players and teams ---

std::optional<bool> has_won(const Json& participant) {
    // Tests whether a flag is present, not whether it is true: a false on the participant itself
    // is returned as it is, and stats is read only when the participant has no boolean of its own.
    const auto own = participant["win"].as_bool();
    return own ? own : participant["stats"]["win"].as_bool();
}

// What only the reviewed player's own record keeps
Json focus_statistics(const Json& participant) {
    Json stats = Json::object();
    for (const char* key : {"wardsPlaced", "wardsKilled", "visionScore", "enemyVisionPings", "item0", "item1", "item2",
                            "item3", "item4", "item5", "item6", "perk0", "perk1", "perk2", "perk3", "perk4", "perk5"})
        if (const auto value = counter(stat_or_own(participant, key))) stats.set(key, *value);
    if (const auto win = has_won(participant)) stats.set("win", *win);
    for (const char* key : {"teamPosition", "individualPosition", "role"}) {
        const std::string position = ascii_upper(text_of(stat_or_own(participant, key)));
        // The text is compared and stored in upper case, so "jungle" becomes "JUNGLE". Text that
        // is not on the list, empty text included, is dropped instead of passed on.
        if (one_of(position, {"TOP", "MID", "BOT", "ADC", "DUO", "SOLO", "NONE", "CARRY", "MIDDLE", "JUNGLE", "BOTTOM",
                              "UTILITY", "SUPPORT", "DUO_CARRY", "DUO_SUPPORT"}))
            stats.set(key, position);
    }
    // stats comes first, so its count wins over the participant's own; the contains check stops
    // the second round from replacing it.
    for (const Json* holder : {&participant["stats"], &participant})
        if (const auto pings = counter((*holder)["challenges"]["enemyVisionPings"]);
            pings && !stats.contains("challenges"))
            stats.set("challenges", Json::object({{"enemyVisionPings", *pings}}));
    return stats;
}

Json participant_record(const Json& participant, std::int64_t focus, std::span<const Json> players) {
    Json record = Json::object();
    copy_keys(
        record, participant,
        {"participantId", "championId", "championName", "teamId", "teamPosition", "spell1Id", "spell2Id", "perks"});
    if (const auto win = has_won(participant)) record.set("win", *win);
    // A number outside 0 to 10, or none, gives an empty optional, which never equals focus, so
    // such a participant gets no stats.
    if (whole_within(participant["participantId"], 0, most_players) == focus)
        if (Json stats = focus_statistics(participant); !stats.empty()) record.set("stats", std::move(stats));
    // The roster entry only fills gaps: it supplies a champion name or position when the record
    // has no such key yet, and leaves an existing one alone.
    const auto known = std::ranges::find_if(players, [&](const Json& player) {
        return json_values_equivalent(player["participant_id"], participant["participantId"]);
    });
    if (known != players.end()) {
        if (!record.contains("championName")) record.set("championName", (*known)["champion"]["key"]);
        if (!record.contains("teamPosition")) record.set("teamPosition", (*known)["role"]["role_raw"]);
    }
    const Json* stats = participant.find("stats");
    // Without a filled perks object, the flat perk keys in stats are gathered into one, so that a
    // reader looks under the same key either way, though the keys inside are then the flat ones.
    if (stats && (!record["perks"].is_object() || record["perks"].empty())) {
        Json perks = Json::object();
        copy_keys(perks, *stats,
                  {"perkPrimaryStyle", "perkSubStyle", "perk0", "perk1", "perk2", "perk3", "perk4", "perk5"});
        record.set("perks", std::move(perks));
    }
    return record;
}

Json team_records(const Json& detail) {
    constexpr std::size_t teams = 2;
    Json records = Json::array();
    for (const Json& team : detail["teams"].items()) {
        const auto id = team["teamId"].as_i64();
        const Json& win = team["win"];
        // win may be a boolean or one of three words. as_bool is tested for presence, so false
        // counts as an answer too, and the value is stored in the form it came in.
        const bool tells = win.as_bool() || one_of(ascii_lower(text_of(win)), {"win", "fail", "loss"});
        if (records.size() < teams && (id == 100 || id == 200) && tells)
            records.push(Json::object({{"teamId", *id}, {"win", win}}));
    }
    return records;
}

// Only when all that say it agree
std::optional<bool> ended_in_surrender(const Json& detail) {
    constexpr const char* key = "gameEndedInSurrender";
    std::optional<bool> told;
    bool do_agree = true;
    // The first flag is compared with itself and so agrees; each later one is compared with the
    // flag before it. After one mismatch do_agree stays false: true, true, false ends with no
    // answer, as does a match where nobody has the flag.
    const auto hear = [&](const Json& value) {
        const auto flag = value.as_bool();
        if (!flag) return;
        do_agree &= told.value_or(*flag) == *flag;
        told = flag;
    };
    hear(detail[key]);
    for (const Json& participant :
         detail["participants"].items().first(std::min(most_players, detail["participants"].items().size()))) {
        hear(participant[key]);
        hear(participant["stats"][key]);
    }
    return do_agree ? told : std::nullopt;
}

// --- Kills ---

double damage_of(const Json& hit) {
    // Negative and missing parts count as 0, so no part can lower the sum: 120 physical, -5 magic
    // and no true damage make 120. With 0.0 as its first argument, std::max would also turn a NaN
    // into 0.
    double damage = 0;
    for (const char* key : {"physicalDamage", "magicDamage", "trueDamage"})
        damage += std::max(0.0, hit[key].as_f64().value_or(0));
    return damage;
}

// The spell name alone is not enough: a SummonerDot entry without true damage does not count.
bool is_ignite(const Json& hit) {
    return ascii_equal(text_of(hit["spellName"]), "SummonerDot") && hit["trueDamage"].as_f64().value_or(0) > 0;
}

// An entry of type TOWER counts whatever its number. Otherwise it needs participantId 0 and a
// spell name of turretbasicattack with nothing or only digits after it: "TurretBasicAttack2"
// passes, "TurretBasicAttackX" does not. A missing number is not 0 and fails.
bool is_turret_hit(const Json& hit) {
    constexpr std::string_view attack = "turretbasicattack";
    if (ascii_equal(text_of(hit["type"]), "TOWER")) return true;
    const std::string spell = ascii_lower(text_of(hit["spellName"]));
    return hit["participantId"].as_f64() == 0 && spell.starts_with(attack) &&
           std::ranges::all_of(spell.substr(attack.size()), [](char c) { return c >= '0' && c <= '9'; });
}

// Adds up the hits of each player and lists the highest total first. Hits of 100 by player 3, 50
// by player 1 and 20 by player 3 give 3 with 120, then 1 with 50. Hits with a number outside 1 to
// 10, such as 0, are left out.
Json damage_by_player(std::span<const Json> received) {
    // Place 0 stays unused so that a number is its own index. An empty optional means no hit at
    // all, which keeps a player whose hits add up to 0 in the list.
    std::array<std::optional<double>, most_players + 1> totals;
    for (const Json& hit : received)
        if (const auto id = whole_within(hit["participantId"], 1, most_players))
            totals[static_cast<std::size_t>(*id)] = totals[static_cast<std::size_t>(*id)].value_or(0) + damage_of(hit);
    std::vector<std::pair<double, std::size_t>> ranked;
    for (std::size_t id = 1; id < totals.size(); ++id)
        if (totals[id]) ranked.emplace_back(*totals[id], id);
    // ranked is filled in rising order of numbers and the sort is stable, so on equal damage the
    // lower number comes first.
    std::ranges::stable_sort(ranked, std::greater{}, [](const auto& entry) { return entry.first; });
    Json list = Json::array();
    for (const auto& [damage, id] : ranked)
        list.push(Json::object({{"participantId", id}, {"damage", rounded_i64(damage)}}));
    return list;
}

Json first_hits(std::span<const Json> hits, bool with_spells) {
    Json list = Json::array();
    for (const Json& hit : hits.first(std::min(hits.size(), most_hits))) {
        Json& entry = list.push(Json::object());
        copy_keys(entry, hit, {"participantId", "physicalDamage", "magicDamage", "trueDamage"});
        const auto slot = whole_within(hit["spellSlot"], 0, 63);
        if (slot) entry.set("spellSlot", *slot);
        const std::string spell = ascii_lower(text_of(hit["spellName"]));
        // Only slots 4 and 5 may carry a name, and then just one of these two in a fixed spelling;
        // names that start with summonersmite are merged into SummonerSmite. A missing slot equals
        // neither number.
        if (with_spells && (slot == 4 || slot == 5)) {
            if (spell == "summonerdot") entry.set("spellName", "SummonerDot");
            if (spell.starts_with("summonersmite")) entry.set("spellName", "SummonerSmite");
        }
        if (const auto basic = hit["basic"].as_bool()) entry.set("basic", *basic);
    }
    return list;
}

// Whoever the victim is, a kill gets the totals by player, the ignite mark and the turret sum. The
// lists of single hits follow only when the victim is the focus player.
void describe_kill(Json& record, const Json& event, std::int64_t focus) {
    const Json &received = event["victimDamageReceived"], &dealt = event["victimDamageDealt"];
    if (received.is_array()) record.set("victimDamageBy", damage_by_player(received.items()));
    if (std::ranges::any_of(received.items(), is_ignite)) record.set("victimReceivedIgnite", true);
    double from_turrets = 0;
    for (const Json& hit : received.items())
        if (is_turret_hit(hit)) from_turrets += damage_of(hit);
    // A sum that overflowed to infinity has no whole number to round to, so it is left out.
    if (from_turrets > 0 && std::isfinite(from_turrets)) {
        record.set("victimTurretDamage", true);
        record.set("victimTurretDamageAmount", rounded_u64(from_turrets));
    }
    // A missing victimId is an empty optional, which differs from every number, so such a kill
    // leaves here as well.
    if (event["victimId"].as_f64() != static_cast<double>(focus)) return;
    if (received.is_array()) record.set("victimDamageReceived", first_hits(received.items(), true));
    if (dealt.is_array()) record.set("victimDamageDealt", first_hits(dealt.items(), false));
    if (dealt.size() > most_hits) record.set("victimDamageDealtTruncated", true);
}

// --- Frames ---

Json event_record(const Json& event, std::int64_t focus) {
    Json record = Json::object();
    copy_keys(record, event, {"type",           "timestamp",        "participantId",
                              "killerId",       "victimId",         "assistingParticipantIds",
                              "position",       "itemId",           "beforeId",
                              "afterId",        "goldGain",         "teamId",
                              "killerTeamId",   "monsterType",      "monsterSubType",
                              "buildingType",   "towerType",        "laneType",
                              "level",          "creatorId",        "wardType",
                              "skillSlot",      "levelUpType",      "bounty",
                              "shutdownBounty", "killStreakLength", "winningTeam"});
    if (is_text(event["type"], "CHAMPION_KILL")) describe_kill(record, event, focus);
    return record;
}

Json player_frame(const Json& player) {
    Json record = Json::object();
    copy_keys(
        record, player,
        {"participantId", "position", "level", "currentGold", "totalGold", "minionsKilled", "jungleMinionsKilled"});
    if (const auto xp = counter(player["xp"])) record.set("xp", *xp);
    if (const Json* stats = player.find("championStats")) {
        Json health = Json::object();
        copy_keys(health, *stats, {"health", "healthMax"});
        record.set("championStats", std::move(health));
    }
    return record;
}

// events_left belongs to the caller and runs on from frame to frame. Once it is 0, later frames
// still get their timestamp and players, but an empty list of events.
Json frame_record(const Json& frame, std::int64_t focus, std::size_t& events_left) {
    Json players = Json::object(), events = Json::array();
    for (const auto& [key, player] : frame["participantFrames"].members())
        if (players.size() < most_players) players.set(key, player_frame(player));
    for (const Json& event : frame["events"].items()) {
        if (!events_left) break;
        events.push(event_record(event, focus));
        --events_left;
    }
    return Json::object(
        {{"timestamp", frame["timestamp"]}, {"participantFrames", std::move(players)}, {"events", std::move(events)}});
}

// From the first second to the end, without a minute missing
bool are_frames_complete(std::span<const Json> frames, std::optional<double> duration) {
    constexpr double latest_start_ms = 1000;
    // More than 121 frames count as incomplete because coach_timeline copies only that many.
    if (frames.empty() || frames.size() > most_frames || !duration || *duration <= 0) return false;
    std::optional<double> before;
    for (const Json& frame : frames) {
        const auto time = frame["timestamp"].as_f64();
        // Times must rise strictly. The first may be at most 1000 ms, and a later one at most
        // 90,000 ms after the one before: 0, 60,000 and 120,000 pass, while 0, 60,000 and 180,000
        // fail.
        if (!time || (before ? *time <= *before || *time - *before > longest_gap_ms : *time > latest_start_ms))
            return false;
        before = time;
    }
    // The duration is in seconds and the frames are in milliseconds: a match of 1800 needs its
    // last frame at 1,710,000 or later. before holds a value here, since an empty list was turned
    // away above.
    return *before >= *duration * 1000 - longest_gap_ms;
}

bool has_event(std::span<const Json> frames, std::string_view type) {
    return std::ranges::any_of(frames, [&](const Json& frame) {
        return std::ranges::any_of(frame["events"].items(),
                                   [&](const Json& event) { return is_text(event["type"], type); });
    });
}

}

Json coach_timeline(std::int64_t game_id, const Json& detail, const Json& timeline, std::int64_t focus,
                    std::string_view source, std::span<const Json> players) {
    // Without an array of frames the caller gets just these two keys, so available has to be read
    // before the rest.
    Json document = Json::object({{"schema_version", "coach_timeline_v1"}, {"available", false}});
    if (!timeline["frames"].is_array()) return document;
    const auto frames = timeline["frames"].items();
    const auto duration = first_present_key(detail, {"gameDuration", "duration"}).as_f64();

    Json match = Json::object({{"gameId", game_id},
                               {"gameVersion", detail["gameVersion"]},
                               {"mapId", detail["mapId"]},
                               {"queueId", detail["queueId"]},
                               {"gameDuration", duration},
                               {"teams", team_records(detail)}});
    Json participants = Json::array();
    for (const Json& participant : detail["participants"].items())
        if (participants.size() < most_players) participants.push(participant_record(participant, focus, players));
    match.set("participants", std::move(participants));
    if (const auto surrendered = ended_in_surrender(detail)) match.set("gameEndedInSurrender", *surrendered);

    // Counted over the uncut source, so that events lost to either limit show up in the comparison
    // below.
    const std::size_t source_events = count_timeline_events(frames);
    std::size_t events_left = most_events;
    Json records = Json::array();
    // first() must not be asked for more than the span holds, hence the smaller of the two counts.
    for (const Json& frame : frames.first(std::min(frames.size(), most_frames)))
        records.push(frame_record(frame, focus, events_left));
    const bool frames_complete = are_frames_complete(frames, duration);
    // Besides whole frames this needs as many events copied as the source has, at least one
    // purchase and a game end. Of 4100 source events only 4000 are copied, so the comparison
    // fails.
    const bool events_complete = frames_complete && most_events - events_left == source_events &&
                                 has_event(frames, "ITEM_PURCHASED") && has_event(frames, "GAME_END");
    // True from one frame on, even when both completeness flags are false.
    document.set("available", !frames.empty());
    document.set("source", source);
    document.set("focus_participant_id", focus);
    document.set("match", std::move(match));
    document.set("timeline", Json::object({{"frames", std::move(records)}}));
    document.set("completeness", Json::object({{"frames_complete", frames_complete},
                                               {"events_complete", events_complete},
                                               {"source_frame_count", frames.size()},
                                               {"source_event_count", source_events}}));
    return document;
}

}
