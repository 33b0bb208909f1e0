#include "services/match_history/match_list_record.hpp"
#include "base/core/numbers.hpp"
#include "base/game/challenge_statistics.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_impact.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "base/game/roles.hpp"
#include "base/game/timeline/gpi_timeline_analysis.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/match_store/match_index.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_history {

namespace {

constexpr std::size_t item_slots = 7;
constexpr const char* opponent_keys[] = {"opponentChampionId", "opponentChampion"};

std::int64_t team_of(const Json& participant) { return lenient_i64(participant_stat(participant, "teamId")); }

// The one enemy in the player's role; else the only one whose position the match calls by the same name.
const Json& lane_opponent_from_detail(const Json& detail, std::string_view puuid) {
    static const Json none;
    const Json* player = find_match_participant(detail, puuid);
    const std::int64_t team = player ? team_of(*player) : 0;
    if (team < 1) return none;
    const auto role = participant_role_key(*player);
    const std::string position = participant_role_from_match_detail(*player);
    const Json* candidate = nullptr;
    for (const Json& other : detail["participants"].items()) {
        if (const std::int64_t its_team = team_of(other); its_team < 1 || its_team == team) continue;
        if (role && participant_role_key(other) == role) return other;
        if (position.empty() || participant_role_from_match_detail(other) != position) continue;
        if (candidate) return none;
        candidate = &other;
    }
    return candidate ? *candidate : none;
}

void set_lane_opponent(Json& record, const Json& detail, const Json& context, std::string_view puuid) {
    if (!has_lanes(detail)) {
        for (const char* key : opponent_keys) record.set(key, nullptr);
        return;
    }
    std::optional<std::int64_t> id = positive(lenient_i64(context["laneOpponent"]["championId"]));
    std::string_view name = json_trimmed_string(context["laneOpponent"]["championKey"]);
    if (!id || name.empty()) {
        const Json& opponent = lane_opponent_from_detail(detail, puuid);
        if (!id) id = positive(lenient_i64(participant_stat(opponent, "championId")));
        if (name.empty()) name = json_trimmed_string(participant_stat(opponent, "championName"));
    }
    record.set("opponentChampionId", id);
    record.set("opponentChampion", name.empty() ? Json() : Json(name));
}

Json ratio(const Json& value) {
    const auto number = json_finite_f64(value);
    return number && *number > 1 ? *number / 100 : Json(number);  // some sources tell it in percent
}

Json items_of(const Json& player) {
    Json items = Json::array();
    for (std::size_t slot = 0; slot < item_slots; ++slot)
        if (const auto item = positive(lenient_i64(player["item" + std::to_string(slot)]))) items.push(*item);
    return items;
}

// What the details tell better than a row that was made without them
void merge_detail_identity(Json& entry, const Json& record, const Json& detail, std::string_view source) {
    for (std::string_view key : {"participantId", "role", "lane", "opponentChampionId", "opponentChampion", "itemIds",
                                 "matchContextSummary"}) {
        const Json& value = record[key];
        const bool is_empty = value.is_null() || value == "" || (value.is_array() && value.empty());
        if (!is_empty) entry.set(key, value);
    }
    if (!has_lanes(detail))  // an earlier release gave him an opponent all the same
        for (const char* key : opponent_keys) entry.erase(key);
    entry.set("matchContextSummarySource", source);
}

// All but the scores, which take longer than everything else
Json unscored_record(const Json& detail, std::string_view puuid) {
    const Json context = build_match_context_from_detail(detail, puuid, "get_local_matches");
    const Json player = build_participant_record(detail, puuid);
    const auto whole = [&](std::string_view key) { return lenient_i64(player[key]); };
    const auto number = [&](std::string_view key) { return json_finite_f64(player[key]); };
    const auto metric = [&](Keys keys) { return first_participant_metric(player, keys); };
    const auto position = [&](std::string_view key) {
        const Json* role = context["focus"].find("role");
        return json_trimmed_string(role ? *role : player[key]);
    };

    Json record = Json::object({
        {"gameId", lenient_i64(detail["gameId"])},
        {"gameCreation", lenient_i64(detail["gameCreation"])},
        {"gameDuration", lenient_i64(detail["gameDuration"])},
        {"queueId", lenient_i64(detail["queueId"])},
        {"gameMode", json_trimmed_string(detail["gameMode"])},
        {"gameType", json_trimmed_string(detail["gameType"])},
        {"augmentIds", player["augmentIds"].is_array() ? player["augmentIds"] : Json::array()},
        {"championId", whole("championId")},
        {"participantId", whole("participantId")},
        {"championName", json_trimmed_string(player["championName"])},
        {"win", json_bool_lenient(player["win"])},
        {"kills", whole("kills")},
        {"deaths", whole("deaths")},
        {"assists", whole("assists")},
        {"cs", saturating_add(whole("totalMinionsKilled"), whole("neutralMinionsKilled"))},
        {"damage", number("totalDamageDealtToChampions")},
        {"damageTaken", json_finite_f64(first_present_key(player, {"totalDamageTaken", "damageTaken"}))},
        {"teamKills", number("teamKills")},
        {"teamDamage", number("teamDamage")},
        {"damageShare", ratio(player["damageShare"])},
        {"killParticipation", ratio(player["killParticipation"])},
        {"firstBloodParticipation", player["firstBloodParticipation"]},
        {"gold", whole("goldEarned")},
        {"visionScore", whole("visionScore")},
        {"challengeStats",
         player["challengeStats"].is_object() ? player["challengeStats"] : build_challenge_stats(player)},
        {"controlWardsBought",
         metric({"controlWardsBought", "visionWardsBoughtInGame", "visionWardsBought", "controlWardsPlaced"})},
        {"wardsPlaced", metric({"wardsPlaced", "stealthWardsPlaced"})},
        {"wardsKilled", metric({"wardsKilled", "wardTakedowns"})},
        {"dragonsParticipated", metric({"dragonsParticipated", "dragonTakedowns", "dragonKills"})},
        {"baronsParticipated", metric({"baronsParticipated", "baronTakedowns", "baronKills"})},
        {"heraldsParticipated", metric({"heraldsParticipated", "riftHeraldTakedowns", "riftHeraldKills"})},
        {"towersParticipated", metric({"towersParticipated", "turretTakedowns", "turretKills", "towersKilled"})},
        {"teamObjectives", number("teamObjectives")},
        {"objectiveParticipation", ratio(player["objectiveParticipation"])},
        {"lane", position("lane")},
        {"role", position("role")},
        {"spell1Id", whole("spell1Id")},
        {"spell2Id", whole("spell2Id")},
        {"teamId", whole("teamId")},
        {"matchContextSummary", match_context_to_json(context)},
    });
    set_lane_opponent(record, detail, context, puuid);
    if (Json items = items_of(player); !items.empty()) record.set("itemIds", std::move(items));
    return record;
}

Json complete_entry(Json entry, const CanonicalRecord& match, std::int64_t game_id, std::string_view puuid) {
    if (!entry.is_object()) return entry;
    const Json record = unscored_record(match.document, puuid);
    if (record["challengeStats"].is_object()) {
        entry.set("gpiDetailChallengeStats", record["challengeStats"]);
        entry.set("gpiDetailChallengeSource", match.source);
    }
    merge_detail_identity(entry, record, match.document, match.source);
    const auto timeline = load_stored_timeline(game_id, puuid);
    if (!timeline) return entry;
    return build_gpi_timeline_analysis(entry, match.document, timeline->document, timeline->source, puuid);
}

}

Json build_local_match_record(const Json& detail, std::string_view puuid) {
    Json record = unscored_record(detail, puuid);
    const auto id = [&](std::string_view key) { return *record[key].as_i64(); };
    const auto timeline = names_one_player(detail) ? std::nullopt : load_stored_timeline(id("gameId"), puuid);
    const Json scorecard = score_match_impact(detail, timeline ? &timeline->document : nullptr);
    record.set("matchImpact", derive_match_impact_badges(scorecard, id("participantId"), id("championId"), id("teamId"),
                                                         match_impact_badges_enabled()));
    return record;
}

Json enrich_local_match_entry(const Json& entry, std::string_view puuid) {
    const std::int64_t game_id = listed_game_id(entry);
    const auto match = lookup_match_detail_cache(game_id, puuid);
    return match ? complete_entry(entry, *match, game_id, puuid) : entry;
}

std::optional<Json> local_match_record_for_game(std::string_view account_key, std::int64_t game_id) {
    const std::string_view puuid = settings::puuid_of_account(account_key);
    if (puuid.empty() || account_key == settings::unbound_account) return {};
    const auto match = lookup_match_detail_cache(game_id, puuid);
    const auto stored = match_store::read_match_summary(account_key, game_id);
    if (stored && *stored) return match ? complete_entry(**stored, *match, game_id, puuid) : **stored;
    if (!match || !find_match_participant(match->document, puuid)) return {};  // other people's are looked at too
    return complete_entry(build_local_match_record(match->document, puuid), *match, game_id, puuid);
}

}
