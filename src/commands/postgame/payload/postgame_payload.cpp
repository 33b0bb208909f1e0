/*
 * Turns an official match and its context into the single JSON document that a review is made
 * from. A context of the known schema is used as given and any other is rebuilt from the detail,
 * but both must pass the same identity and roster checks before anything is assembled. From there
 * the order of calls matters: the roster gives names to the key events, the limited events give
 * the episodes, and the counts of both go into the quality block before they are moved into the
 * payload. The match block is built once, and the meta and outcome parts read from it, so that
 * they agree with it.
 */
#include "commands/postgame/payload/postgame_payload.hpp"
#include <fmt/format.h>
#include "base/core/json_conversions.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/payload/key_events.hpp"
#include "commands/postgame/payload/player_entries.hpp"
#include "commands/postgame/payload/review_labels.hpp"
#include "commands/postgame/payload/review_timeline.hpp"
#include "commands/postgame/payload/timeline_metrics.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view context_schema = "match_context_v1";
// Besides being the number of players a context must have, this is written to the meta as
// roster_version, so changing it changes the document too.
constexpr std::size_t roster_size = 10;

// Looks at the schema's name alone. Whether the content is good enough is left to check_context.
bool is_context(const Json& context) { return context["schemaVersion"].as_text() == context_schema; }

// The first check that fails names the error. A context that was built here from the detail goes
// through it as well, so a detail that doesn't tell who the focus is ends here and not in a
// half-filled document.
Result<> check_context(const Json& context, std::int64_t game_id) {
    if (!is_context(context)) return fail("match_context_v1_unavailable");
    // An id of zero or less counts as not told and passes. Only a positive id that differs from
    // the match's own is a mismatch.
    const std::int64_t told = timeline_json_int(context["match"]["gameId"]);
    if (told > 0 && told != game_id) return fail("match_context_game_id_mismatch");
    const Json& focus = context["focus"];
    // as_bool gives an optional, so comparing with true refuses a missing flag just like a false
    // one. identity_binding and quality_block write their bound flags as plain true and rely on
    // this check.
    if (context["quality"]["identityBound"].as_bool() != true ||
        json_trimmed_string(focus["bindingReason"]) != "puuid_exact" || json_trimmed_string(focus["puuid"]).empty())
        return fail("focus_identity_unresolved");
    return {};
}

// Changes the players in place. It has to run before match_block copies them, or the roster in the
// document would lack the spells.
void add_summoner_spells(Json::Items& players, const Json& detail) {
    for (Json& player : players) {
        const Json& participant = participant_by_id(detail, timeline_json_int(player["participantId"]));
        Json spells = Json::array();
        // A spell id that isn't positive is skipped, so the list can hold fewer than two.
        for (const char* key : {"spell1Id", "spell2Id"})
            if (const auto spell = positive(participant[key].as_i64())) spells.push(*spell);
        // A player without any spell gets no key at all, not an empty list.
        if (!spells.empty()) player.set("summoner_spells", std::move(spells));
    }
}

// An unknown result has a word of its own, so it is never told as a loss.
std::string_view result_of(std::optional<bool> won) { return !won ? "UNCLEAR" : *won ? "WIN" : "LOSS"; }

// The team's win can be a flag or a word. "Win" is lowered to "win" and gives true, "Fail" gives
// false, and another word gives nothing. The first team with the id decides, even when its result
// can't be read.
std::optional<bool> team_won(const Json& detail, const Json& team_id) {
    // Keeps a player without a team id from being matched with a team that has none either.
    if (!team_id.is_integer()) return {};
    for (const Json& team : detail["teams"].items()) {
        if (team["teamId"] != team_id) continue;
        if (const auto flag = team["win"].as_bool()) return flag;
        const std::string word = ascii_lower(text_of(team["win"]));
        if (word == "win") return true;
        return one_of(word, {"fail", "loss"}) ? std::optional(false) : std::nullopt;
    }
    return {};
}

// Goes from the nearest source to the farthest: the flag in the player's stats, the flag on the
// player, then the result of the team. A false flag is an answer too and ends the search; only a
// missing one leads on to the next source.
std::string_view match_result(const Json& detail, std::int64_t focus) {
    const Json& participant = participant_by_id(detail, focus);
    if (const auto won = participant["stats"]["win"].as_bool()) return result_of(won);
    if (const auto won = participant["win"].as_bool()) return result_of(won);
    return result_of(team_won(detail, participant["teamId"]));
}

// Gives a floating-point number in every case, so a confidence that is missing or written as text
// becomes 0.0 and not null.
Json number_or_zero(const Json& value) { return value.is_number() ? Json(*value.as_f64()) : Json(0.0); }

Json roster_summary(const Json::Items& players) {
    Json ally = Json::array(), enemy = Json::array();
    for (const Json& player : players) {
        Json entry = Json::object();
        for (const char* key : {"slot", "champion", "championId", "role", "is_focus_player"})
            entry.set(key, player[key]);
        (player["team"].as_text() == "ALLY" ? ally : enemy).push(std::move(entry));
    }
    return Json::object({{"ally", std::move(ally)}, {"enemy", std::move(enemy)}});
}

// The names are trimmed and become null when nothing is left, while the binding reason and the
// champion id are passed on as they are.
Json opponent_block(const Json& opponent) {
    return Json::object({
        {"binding_reason", opponent["bindingReason"]},
        {"champion", text_or_null(json_trimmed_string(opponent["championKey"]))},
        {"championId", opponent["championId"]},
        {"role", text_or_null(json_trimmed_string(opponent["role"]))},
        {"slot", text_or_null(json_trimmed_string(opponent["slot"]))},
    });
}

// Facts of the match come from the official detail, and those of the reviewed player from the
// context, which is also put in whole. The match_id joins the game id and the client's name, so
// game 123 becomes "123_tarnivel". index_record and outcome_factors read this block by its keys,
// so a key renamed here must be renamed there.
Json match_block(const OfficialMatch& match, const Json& context, const Json::Items& players) {
    const Json &detail = match.detail, &focus = context["focus"];
    const Json* reason = focus.find("bindingReason");
    return Json::object({
        {"duration_s", timeline_int_by_keys(detail, {"gameDuration", "duration"})},
        {"end_of_game_result", detail["endOfGameResult"]},
        {"focus_player_binding_reason", reason ? *reason : Json("match_context_focus")},
        {"focus_player_champion", text_or_null(json_trimmed_string(focus["championKey"]))},
        {"focus_player_champion_id", focus["championId"]},
        {"focus_player_puuid", focus["puuid"]},
        {"focus_player_slot", json_trimmed_string(focus["slot"])},
        {"focus_role", text_or_null(json_trimmed_string(focus["role"]))},
        {"focus_role_authority", focus["roleAuthority"]},
        {"focus_role_confidence", number_or_zero(focus["roleConfidence"])},
        {"focus_role_field", focus["roleField"]},
        {"focus_role_usable", focus_role_usable(context)},
        {"game_creation", id_or_null(timeline_json_int(detail["gameCreation"]))},
        {"game_id", match.game_id},
        {"game_type", detail["gameType"]},
        {"lane_opponent", opponent_block(context["laneOpponent"])},
        {"map_id", detail["mapId"]},
        {"matchContext", context},
        {"match_id", fmt::format("{}_{}", match.game_id, review_labels::client)},
        {"patch", detail["gameVersion"]},
        {"queue_id", id_or_null(timeline_json_int(detail["queueId"]))},
        {"result", match_result(detail, timeline_json_int(focus["participantId"]))},
        {"roster", Json::object({{"players", players}})},
        {"roster_summary", roster_summary(players)},
    });
}

// bound and the confidence of 1.0 are constants because check_context has let through nothing but
// an exact puuid match. They speak of who the player is, not of his role: the role is null unless
// both quality flags allow it, though its confidence and source are still told.
Json identity_binding(const Json& context) {
    const Json& focus = context["focus"];
    const bool is_usable = focus_role_usable(context);
    const std::string_view puuid = json_trimmed_string(focus["puuid"]);
    return Json::object({
        {"accountKey", fmt::format("riot:{}", puuid)},
        {"bindingReason", json_trimmed_string(focus["bindingReason"])},
        {"bound", true},
        {"confidence", 1.0},
        {"participantId", timeline_json_int(focus["participantId"])},
        {"puuid", puuid},
        {"role", is_usable ? Json(json_trimmed_string(focus["role"])) : Json()},
        {"roleAuthority", focus["roleAuthority"]},
        {"roleConfidence", number_or_zero(focus["roleConfidence"])},
        {"roleField", focus["roleField"]},
        {"roleUsable", is_usable},
        {"schemaVersion", "focus_identity_binding_v1"},
        {"slot", json_trimmed_string(focus["slot"])},
    });
}

Json index_record(const Json& match) {
    // The lane opponent's nested block is flattened into keys with a prefix.
    Json meta = Json::object({
        {"lane_opponent_champion", match["lane_opponent"]["champion"]},
        {"lane_opponent_role", match["lane_opponent"]["role"]},
        {"lane_opponent_slot", match["lane_opponent"]["slot"]},
        {"roster_version", roster_size},
        {"source", review_labels::on_demand},
    });
    // These keys have the same name in both places, so each must be one that match_block sets.
    for (const char* key : {"duration_s", "end_of_game_result", "focus_player_champion", "focus_player_slot",
                            "focus_role", "game_id", "game_type", "match_id", "queue_id", "result"})
        meta.set(key, match[key]);
    return meta;
}

// The counts are those of the events and episodes that the document really holds, after the limit.
// A timeline without frames both clears timeline_available and adds a warning.
Json quality_block(const OfficialMatch& match, bool role_usable, std::size_t events, std::size_t episodes) {
    const std::size_t frames = frame_count(match.timeline);
    Json warnings = Json::array();
    if (!frames) warnings.push("timeline_unavailable");
    if (!role_usable) warnings.push("focus_role_below_quality_gate");
    return Json::object({
        {"detail_source", match.detail_source},
        {"episode_count", episodes},
        {"focus_role_usable", role_usable},
        {"identity_bound", true},
        {"source", review_labels::on_demand},
        {"timeline_available", frames > 0},
        {"timeline_events", events},
        {"timeline_frames", frames},
        {"timeline_source", match.timeline_source},
        {"warnings", std::move(warnings)},
    });
}

// The same for each match: a fixed order in which to go through the topics, not something worked
// out from the events.
Json causal_model() {
    return Json::object({
        {"review_order",
         Json::array({"lane_phase", "jungle_tempo", "roam_gank", "economy_map", "objectives", "teamfights"})},
        {"source", review_labels::timeline_summary},
    });
}

Json outcome_factors(const OfficialMatch& match, const Json& block) {
    return Json::object({
        {"global_summary", Json::object({{"duration_s", block["duration_s"]},
                                         {"result", block["result"]},
                                         {"timeline_events", frame_count(match.timeline)}})},
        {"objective_sequence", Json::array()},
        {"tower_sequence", Json::array()},
    });
}

// The validation can say ok without a test of its own, because the payload is put together only
// after the context and the roster have passed.
Json appendix(const OfficialMatch& match) {
    return Json::object({
        {"audit", Json::object({{"validation", Json::object({{"generated_by", review_labels::generator},
                                                             {"ok", true},
                                                             {"schema", context_schema}})}})},
        {"frontend_view", Json::object({{"detail_source", match.detail_source},
                                        {"source", review_labels::on_demand},
                                        {"timeline_source", match.timeline_source}})},
    });
}

}

// Both flags must be there and true; with one true and the other missing the role isn't usable.
// Takes the match context itself, not the finished payload.
bool focus_role_usable(const Json& match_context) {
    return match_context["focus"]["roleUsable"].as_bool() == true &&
           match_context["quality"]["focusRoleUsable"].as_bool() == true;
}

Result<Json> postgame_payload(const OfficialMatch& match, const Json& match_context, const Json& known_statistics) {
    const Json context = is_context(match_context)
                             ? match_context
                             : build_match_context_from_detail(match.detail, "", review_labels::own_context);
    // From here on the focus has an exact puuid, which the blocks below count on.
    if (auto checked = check_context(context, match.game_id); !checked) return std::unexpected(checked.error());
    Json::Items players = match_context_roster(context);
    // Exactly ten, so both a missing and a surplus player stop the review.
    if (players.size() != roster_size) return fail("match_context_roster_incomplete");
    add_summoner_spells(players, match.detail);
    const MatchRoster roster(players);

    const Json& focus = context["focus"];
    const std::int64_t participant = timeline_json_int(focus["participantId"]);
    const std::string_view slot = json_trimmed_string(focus["slot"]);
    // The limit comes before the episodes are made, so they are built from the same events that
    // the document lists.
    Json::Items events = limited_key_events(key_timeline_events(match.timeline, roster), slot);
    Json::Items episodes = review_episodes(events, slot, json_trimmed_string(context["laneOpponent"]["slot"]));
    enrich_review_episodes(episodes, match.timeline, events, participant, roster);

    Json block = match_block(match, context, players);
    Json authority = postgame_authority(match, context, roster, events.size(), known_statistics);
    // The sizes must be read here, since both lists are moved into the core below.
    Json quality = quality_block(match, focus_role_usable(context), events.size(), episodes.size());
    Json binding = identity_binding(context);
    // The entries of a braced list are evaluated from first to last, so accountKey is copied out
    // of the binding before the binding is moved. Swapping the two would read a moved-from value.
    Json payload = Json::object({
        {"accountKey", binding["accountKey"]},
        {"appendix", appendix(match)},
        {"focusIdentityBindingV1", std::move(binding)},
        {"meta", index_record(block)},
        {"postgame_authority", std::move(authority)},
        {"postgame_gold_trend", Json(gold_trend(match.timeline, roster))},
        {"schema_version", "3.0"},
    });
    // The match goes in as a copy, because outcome_factors and match_info still need the block.
    payload.set("core", Json::object({
                            {"causal_model", causal_model()},
                            {"episodes", Json(std::move(episodes))},
                            {"focus_player", focus_scoreboard(match.detail, focus)},
                            {"map_pressure", Json::object()},
                            {"match", block},
                            {"outcome_factors", outcome_factors(match, block)},
                            {"quality", std::move(quality)},
                            {"timeline", Json(std::move(events))},
                        }));
    payload.set("match_info", std::move(block));
    return payload;
}

}
