/*
 * Turns a participant of an official match detail into the entries that a payload shows.
 * player_entry makes the nested record of one player and fills gaps from the roster, while
 * focus_scoreboard makes a flat summary of the player under review, whom it finds with
 * participant_by_id. Both count through the same helpers, so a number such as creep score comes
 * out the same in either.
 */
#include "commands/postgame/payload/player_entries.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"
#include "commands/postgame/payload/review_timeline.hpp"

namespace tarnivel::commands {

namespace {

std::int64_t counter(const Json& participant, std::string_view key) {
    return timeline_json_int(stat_or_own(participant, key));
}

// Creep score is lane minions and neutral monsters together: 150 and 30 give 180.
std::int64_t minions_of(const Json& participant) {
    return counter(participant, "totalMinionsKilled") + counter(participant, "neutralMinionsKilled");
}

// The participant's own value is looked for under each of the names, but its statistics under the
// first name alone. With {"teamId", "team_id"} a stats.team_id would not be found, so the usual
// spelling goes first, and the list must not be empty.
const Json& own_or_stat(const Json& participant, Keys keys) {
    const Json* own = first_member(participant, keys);
    return own ? *own : participant["stats"][*keys.begin()];
}

}

const Json& participant_by_id(const Json& detail, std::int64_t participant) {
    // Static, so that a reference to it stays valid after the call. A found participant is a
    // reference into the detail, which must therefore outlive its use.
    static const Json nobody;
    const auto all = detail["participants"].items();
    const auto found =
        std::ranges::find(all, participant, [](const Json& each) { return timeline_json_int(each["participantId"]); });
    // An id of 0 or less gives nobody, whatever the list holds, so a focus without an id can't
    // match an entry that has none either. If two entries share an id, the first is taken.
    return participant > 0 && found != all.end() ? *found : nobody;
}

// Gives null for a participant without a positive id, since such an entry couldn't be tied to the
// roster or to the focus.
Json player_entry(const Json& participant, const MatchRoster& roster, std::int64_t focus) {
    const std::int64_t id = timeline_int_by_keys(participant, {"participantId", "participant_id"});
    if (id < 1) return {};
    const Json& known = roster.player(id);
    const auto count = [&](const char* key) { return counter(participant, key); };
    const Json* own_champion = first_member(participant, {"championId", "champion_id"});
    // The participant's own champion id goes before the roster's. If the key is there, the roster
    // isn't asked, even when the value is of no use.
    const Json champion = id_or_null(timeline_json_int(own_champion ? *own_champion : known["championId"]));
    // Here the order is the other way round: the roster's key comes first, and the participant's
    // champion name serves when it has none.
    const Json* key = first_member(known, {"championKey", "champion"});
    const Json* role = known.find("role");
    // The slot and the team come from the roster alone, so they're null for a player it doesn't
    // know. The role does too where the roster has one, although it stands beside raw positions
    // from the participant.
    return Json::object({
        {"champion", Json::object({{"id", champion}, {"key", key ? *key : participant["championName"]}})},
        {"champion_id", champion},
        {"combat", Json::object({
                       {"control", Json::object({{"cc_dealt_seconds", count("totalTimeCCDealt")},
                                                 {"cc_on_others_seconds", count("timeCCingOthers")}})},
                       {"damage", Json::object({{"dealt_to_champions", count("totalDamageDealtToChampions")},
                                                {"taken", count("totalDamageTaken")}})},
                   })},
        {"economy", Json::object({{"cs", minions_of(participant)}, {"gold_earned", count("goldEarned")}})},
        {"is_focus_player", id == focus},
        {"participant_id", id},
        {"role",
         Json::object({
             {"individual_position_raw", first_present_key(participant, {"individualPosition", "individual_position"})},
             {"lane_raw", participant_stat(participant, "lane")},
             {"role_raw", role ? *role : participant["role"]},
             {"team_position_raw", first_present_key(participant, {"teamPosition", "team_position"})},
         })},
        {"scoreboard", Json::object({{"assists", count("assists")},
                                     {"deaths", count("deaths")},
                                     {"kills", count("kills")},
                                     {"win", json_truthy(stat_or_own(participant, "win"))}})},
        {"slot", known["slot"]},
        {"team", known["team"]},
        {"team_id", id_or_null(timeline_json_int(own_or_stat(participant, {"teamId", "team_id"})))},
        {"vision", Json::object({{"vision_score", count("visionScore")},
                                 {"wards_killed", count("wardsKilled")},
                                 {"wards_placed", count("wardsPlaced")}})},
    });
}

Json focus_scoreboard(const Json& detail, const Json& focus) {
    const std::int64_t id = timeline_json_int(focus["participantId"]);
    // These five come from the focus itself, so they're there even if the detail doesn't list the
    // player.
    Json scoreboard = Json::object({
        {"champion", focus["championKey"]},
        {"championId", focus["championId"]},
        {"participantId", id_or_null(id)},
        {"role", focus["role"]},
        {"slot", focus["slot"]},
    });
    const Json& player = participant_by_id(detail, id);
    // The counters are then missing, not 0, which keeps an unknown score apart from a player who
    // really had no kills.
    if (player.is_null()) return scoreboard;
    for (const char* key : {"kills", "deaths", "assists", "visionScore"}) scoreboard.set(key, counter(player, key));
    scoreboard.set("cs", minions_of(player));
    scoreboard.set("damage", counter(player, "totalDamageDealtToChampions"));
    scoreboard.set("gold", counter(player, "goldEarned"));
    return scoreboard;
}

}
