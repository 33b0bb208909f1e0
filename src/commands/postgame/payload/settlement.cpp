/*
 * Rebuilds a match detail from the stats block the client shows when a match ends. The block must
 * first belong to the wanted match; then each team is checked and its players are numbered, and
 * their stats are brought under one set of names. The match context is built from the finished
 * detail, and its answer decides whether the settlement is handed out. A failed check at any of
 * these steps gives nothing, so a half-filled detail doesn't leave here.
 */
#include "commands/postgame/payload/settlement.hpp"
#include <fmt/format.h>
#include <set>
#include <utility>
#include "base/core/json_spellings.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view source = "lcu-eog-stats-block";

// The first name is the one kept in the detail, the second the block's other spelling. Both are
// looked for in the input, so a block that already uses the first names works too.
constexpr std::pair<const char*, const char*> stat_names[] = {
    {"kills", "CHAMPIONS_KILLED"},
    {"deaths", "NUM_DEATHS"},
    {"assists", "ASSISTS"},
    {"goldEarned", "GOLD_EARNED"},
    {"goldSpent", "GOLD_SPENT"},
    {"totalMinionsKilled", "MINIONS_KILLED"},
    {"neutralMinionsKilled", "NEUTRAL_MINIONS_KILLED"},
    {"totalDamageDealtToChampions", "TOTAL_DAMAGE_DEALT_TO_CHAMPIONS"},
    {"totalDamageTaken", "TOTAL_DAMAGE_TAKEN"},
    {"visionScore", "VISION_SCORE"},
    {"wardsPlaced", "WARD_PLACED"},
    {"wardsKilled", "WARD_KILLED"},
    {"damageDealtToObjectives", "TOTAL_DAMAGE_DEALT_TO_OBJECTIVES"},
    {"damageDealtToTurrets", "TOTAL_DAMAGE_DEALT_TO_TURRETS"},
    {"turretKills", "TURRETS_KILLED"},
    {"inhibitorKills", "BARRACKS_KILLED"},
    {"totalHeal", "TOTAL_HEAL"},
    {"timeCCingOthers", "TIME_CCING_OTHERS"},
    {"champLevel", "LEVEL"},
};

// Three answers are possible: won, lost and not known. A "LOSE" of 1 counts only when neither
// spelling of "win" is there. Otherwise a boolean is taken as it is and a number only if it is 0
// or 1, so a 2 gives no answer, and normalized_stats then refuses the player.
std::optional<bool> win_of(const Json& stats) {
    // Who lost has a "LOSE" instead.
    if (!stats.contains("win") && !stats.contains("WIN") && stats["LOSE"].as_i64() == 1) return false;
    const Json& win = first_present_key(stats, {"win", "WIN"});
    if (const auto flag = win.as_bool()) return flag;
    const auto number = win.as_i64();
    return number == 0 || number == 1 ? std::optional(number == 1) : std::nullopt;
}

std::optional<Json> normalized_stats(const Json& player) {
    constexpr std::size_t item_slots = 7;
    const Json& told = player["stats"];
    const auto win = win_of(told);
    if (!told.is_object() || !win) return {};
    Json stats = Json::object({{"win", *win}});
    // Only numbers and booleans are taken over. as_bool() is asked whether there is a boolean at
    // all, so a false is kept as well. A missing stat stays missing instead of becoming 0.
    for (const auto& [name, other] : stat_names)
        if (const Json& value = first_present_key(told, {name, other}); value.is_number() || value.as_bool())
            stats.set(name, value);
    // The same count under a second name. It is copied first because the pointer leads into the
    // very object that set() changes.
    if (const Json* minions = stats.find("totalMinionsKilled")) stats.set("minionsKilled", Json(*minions));
    // Slots 0 to 6 become "item0" to "item6". A 0 is kept, while a missing or negative number
    // leaves its key out.
    for (std::size_t i = 0; i < item_slots; ++i)
        if (const auto item = player["items"][i].as_i64(); item && *item >= 0)
            stats.set(fmt::format("item{}", i), *item);
    return stats;
}

// The participants and the identities are filled side by side: the same participantId in both ties
// a player's stats to his account.
struct Rosters {
    Json participants = Json::array(), identities = Json::array(), teams = Json::array();
};

// On false the rosters may already hold part of the team, so the caller has to throw them away, as
// rosters_of does.
bool add_team(Rosters& rosters, const Json& team, std::int64_t id) {
    constexpr std::size_t team_size = 5;
    if (team["players"].items().size() != team_size) return false;
    Json& entry = rosters.teams.push(Json::object({{"teamId", id}}));
    if (const auto won = team["isWinningTeam"].as_bool()) entry.set("win", *won);
    for (const Json& player : team["players"].items()) {
        const auto champion = positive(player["championId"].as_i64());
        auto stats = normalized_stats(player);
        if (!champion || !stats) return false;
        // The numbers run on through both teams in the order of the block. The third player of the
        // second team finds seven participants before him and gets 8.
        const std::size_t number = rosters.participants.size() + 1;
        Json& participant = rosters.participants.push(Json::object(
            {{"participantId", number}, {"teamId", id}, {"championId", *champion}, {"stats", std::move(*stats)}}));
        copy_keys(participant, player,
                  {"championName", "spell1Id", "spell2Id", "selectedPosition", "detectedTeamPosition"});
        rosters.identities.push(
            Json::object({{"participantId", number}, {"player", Json::object({{"puuid", text_of(player["puuid"])}})}}));
    }
    return true;
}

// A missing team id becomes 0 and is refused like any other that isn't 100 or 200. The set refuses
// an id that comes twice, and the count at the end refuses a block with fewer than two teams.
std::optional<Rosters> rosters_of(const Json& stats) {
    Rosters rosters;
    std::set<std::int64_t> seen;
    for (const Json& team : stats["teams"].items()) {
        const std::int64_t id = team["teamId"].as_i64().value_or(0);
        if ((id != 100 && id != 200) || !seen.insert(id).second || !add_team(rosters, team, id)) return {};
    }
    return seen.size() == 2 ? std::optional(std::move(rosters)) : std::nullopt;
}

// A queue id in the block wins over the queue's type. For a type other than the two ranked ones
// the result is null, and the caller then leaves "queueId" out.
Json queue_of(const Json& stats) {
    if (const Json* queue = stats.find("queueId")) return *queue;
    const std::string_view type = text_of(stats["queueType"]);
    if (type == "RANKED_SOLO_5x5") return 420;
    return type == "RANKED_FLEX_SR" ? Json(440) : Json();
}

}

std::optional<Json> postgame_settlement(const Json& stats, std::int64_t game_id, std::string_view puuid) {
    // The block may still be that of another match, so its own game id has to agree with the one
    // asked for.
    if (game_id < 1 || end_of_game_stats_game_id(stats) != game_id || trim(puuid).empty()) return {};
    auto duration = positive(stats["gameDuration"].as_i64());
    if (!duration) duration = positive(stats["gameLength"].as_i64());
    auto rosters = rosters_of(stats);
    if (!duration || !rosters) return {};
    Json detail = Json::object({
        {"gameDuration", *duration},
        {"participants", std::move(rosters->participants)},
        {"participantIdentities", std::move(rosters->identities)},
        {"teams", std::move(rosters->teams)},
    });
    copy_keys(detail, stats, {"gameMode", "gameType", "gameVersion", "mapId", "endOfGameResult"});
    if (Json queue = queue_of(stats); !queue.is_null()) detail.set("queueId", std::move(queue));
    detail.set("gameId", game_id);
    // The context reads the detail, so this has to come after the queue and the game id are set
    // and before the detail is moved into the result.
    Json context = build_match_context_from_detail(detail, puuid, source);
    // It isn't enough that the context found some player to focus on: he must have been found by
    // his exact puuid, or the score could be told from somebody else's side.
    if (context["quality"]["identityBound"].as_bool() != true ||
        context["focus"]["bindingReason"].as_text() != "puuid_exact")
        return {};
    return Json::object({
        {"cached", true},
        {"data", std::move(detail)},
        {"matchContext", std::move(context)},
        {"settlementOnly", true},
        {"source", source},
        {"success", true},
    });
}

}
