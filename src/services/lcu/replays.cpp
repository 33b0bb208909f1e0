/*
 * Asks the client about the replay of one match, has it fetch or show that replay, and turns its
 * answers into a state for pages. The operations work on the ReplayOf from find_replay, which
 * fixes the connection and the match id. Configuration and metadata are read separately and meet
 * in build_replay_state, whose canDownload and canWatch decide whether download_replay and
 * watch_replay go on to send their order. The caller runs verify_replay_match_owned itself; the
 * match it returns has the details that download_replay describes to the client.
 */
#include "services/lcu/replays.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::replay"};
constexpr std::string_view configuration_path = "/lol-replays/v1/configuration";

std::string metadata_path(const ReplayOf& replay) { return fmt::format("/lol-replays/v1/metadata/{}", replay.game_id); }

// The page gets the code, the log what happened.
template <class T>
Result<T> told_as(Result<T> result, std::string_view code, std::string_view message, std::int64_t game_id) {
    if (result) return result;
    log::debug(target, message, {{"error", result.error().text()}, {"game_id", game_id}});
    return fail(std::string(code));
}

Result<Json> configuration_of(Result<Json> answer, const ReplayOf& replay) {
    return told_as(std::move(answer), "replay_configuration_unavailable", "LCU replay configuration unavailable",
                   replay.game_id);
}

// Nothing where the client has never heard of the replay.
Result<std::optional<Json>> metadata_of(Result<Json> answer, const ReplayOf& replay) {
    // Has to come before told_as, which replaces the error by a bare code and so loses the status.
    // Other failures stay failures.
    if (!answer && status_of(answer.error()) == 404) return std::optional<Json>();
    return TRY(
        told_as(std::move(answer), "replay_metadata_unavailable", "LCU replay metadata unavailable", replay.game_id));
}

Result<std::optional<Json>> fetch_replay_metadata(const Scope& scope, const ReplayOf& replay) {
    return metadata_of(lcu_get_json(scope, *replay.link.http, replay.connection, metadata_path(replay)), replay);
}

// Walks the whole document to whatever depth it has. Only a text under one of the two keys counts,
// so the same text under another key is no match.
bool mentions_player(const Json& value, std::string_view puuid) {
    for (const Json& item : value.items())
        if (mentions_player(item, puuid)) return true;
    for (const auto& [key, member] : value.members()) {
        const auto text = member.as_text();
        if (one_of(key, {"puuid", "playerPuuid"}) && text && ascii_equal(*text, puuid)) return true;
        if (mentions_player(member, puuid)) return true;
    }
    return false;
}

// What the client needs to know of a match before it can look for its replay
Json replay_description(const Json& match, const Json& configuration) {
    Json description = Json::object();
    // Both may name the version; the configuration comes second, so its value wins.
    for (const Json* known : {&match, &configuration})
        if ((*known)["gameVersion"].is_text()) description.set("gameVersion", (*known)["gameVersion"]);
    if (match["gameType"].is_text()) description.set("gameType", match["gameType"]);
    if (const auto queue = json_i64_or_text(match["queueId"])) description.set("queueId", *queue);
    const auto begun = json_i64_or_text(match["gameCreation"]), lasted = json_i64_or_text(match["gameDuration"]);
    // The end is the start in milliseconds plus the length in seconds times 1000: 1700000000000
    // and 1800 give 1700001800000. A length too big to multiply leaves gameEnd out, and a sum too
    // big stops at the limit.
    std::int64_t lasted_ms = 0;
    if (begun && lasted && !__builtin_mul_overflow(*lasted, 1000, &lasted_ms))
        description.set("gameEnd", saturating_add(*begun, lasted_ms));
    return description;
}

Result<Json> order(const Scope& scope, const ReplayOf& replay, std::string_view what) {
    const Json body = Json::object({{"componentType", "replay-button_match-history"}});
    return lcu_request_json(scope, *replay.link.http, replay.connection, "POST",
                            fmt::format("/lol-replays/v1/rofls/{}/{}", replay.game_id, what), &body);
}

// The client looks for the replay; how it stands after some seconds at most.
Result<std::optional<Json>> prepare_metadata(const Scope& scope, const ReplayOf& replay, const Json& description) {
    constexpr int most_looks = 20;
    constexpr auto pause = 150ms;
    TRY(told_as(lcu_request_json(scope, *replay.link.http, replay.connection, "POST",
                                 fmt::format("/lol-replays/v2/metadata/{}/create", replay.game_id), &description),
                "replay_prepare_failed", "LCU replay metadata creation failed", replay.game_id));
    // Twenty looks with 150 ms after each make 3 s of waiting, besides the requests. Metadata that
    // is still missing or in another state means looking again; a failed request or sleep ends the
    // wait with its error.
    for (int look = 0; look < most_looks; ++look) {
        auto metadata = TRY(fetch_replay_metadata(scope, replay));
        if (metadata && one_of((*metadata)["state"], {"download", "watch", "incompatible"})) return metadata;
        TRY(scope.sleep(pause));
    }
    // One more look after the last pause; what it finds is returned even if that is nothing or an
    // unsettled state.
    return fetch_replay_metadata(scope, replay);
}

}

Result<ReplayOf> find_replay(ClientLink& link, std::int64_t game_id) {
    if (game_id < 1) return fail("invalid_game_id");
    auto connection = bridge::current_lcu_connection(link.bridge);
    if (!connection) return fail("lcu_unavailable");
    // The link is kept by reference and must outlive the ReplayOf. The connection is held by
    // value, so the later requests of one operation go to the same client.
    return ReplayOf{link, *std::move(connection), game_id};
}

Result<OwnMatch> verify_replay_match_owned(const Scope& scope, const ReplayOf& replay) {
    // Both are asked for in one call, and the answers are read in the order of the list. When both
    // fail, the account's code is the one returned.
    auto answers = lcu_get_all(replay.link, scope, replay.connection,
                               {resource::current_summoner, resource::game_detail(replay.game_id)});
    const Json player = TRY(told_as(std::move(answers[0]), "replay_account_unavailable",
                                    "replay current summoner lookup failed", replay.game_id));
    Json match = TRY(told_as(std::move(answers[1]), "replay_match_unavailable", "replay match detail lookup failed",
                             replay.game_id));
    std::string puuid(json_trimmed_string(player["puuid"]));
    if (puuid.empty()) return fail("replay_account_unavailable");
    if (!mentions_player(match, puuid)) return fail("replay_match_not_owned");
    return OwnMatch{std::move(puuid), std::move(match)};
}

Result<Json> fetch_replay_configuration(const Scope& scope, const ReplayOf& replay) {
    return configuration_of(lcu_get_json(scope, *replay.link.http, replay.connection, configuration_path), replay);
}

Json build_replay_state(const Json& configuration, std::int64_t game_id, const std::optional<Json>& metadata) {
    // A missing or non-boolean flag counts as off, so an empty configuration gives "unavailable"
    // with "replays_disabled".
    const auto is_set = [&](std::string_view key) { return configuration[key].as_bool() == true; };
    const bool enabled = is_set("isReplaysEnabled") && is_set("isReplaysForMatchHistoryEnabled");
    const bool playing = is_set("isPlayingGame");
    const bool available = enabled && !is_set("isPatching");
    const Json& known = metadata ? (*metadata)["state"] : Json();
    // A missing state counts as "download", which lets download_replay pass its first check for a
    // replay that the client doesn't know yet. While replays are unavailable, the metadata's own
    // state is hidden.
    const std::string_view state = !available ? "unavailable" : known.as_text().value_or("download");
    const auto progress = metadata ? (*metadata)["downloadProgress"].as_f64() : std::nullopt;

    // The first cause that applies wins: a client that is both patching and in a game gives
    // "client_patching". The reason stays null when only the state stands in the way, such as
    // "incompatible".
    Json reason;
    if (!enabled)
        reason = "replays_disabled";
    else if (!available)
        reason = "client_patching";
    else if (playing)
        reason = "game_in_progress";
    // A progress of 104.5 is shown as 100 and -1 as 0, while an absent one stays null. At most one
    // of the two permissions is true, as they need different states.
    return Json::object({{"schemaVersion", "tarnivel_replay_state_v1"},
                         {"gameId", game_id},
                         {"state", state},
                         {"downloadProgress", progress ? Json(std::clamp(*progress, 0.0, 100.0)) : Json()},
                         {"canDownload", available && !playing && state == "download"},
                         {"canWatch", available && !playing && state == "watch"},
                         {"reason", std::move(reason)},
                         {"configuration", Json::object({{"enabled", enabled},
                                                         {"isPlayingGame", playing},
                                                         {"isPlayingReplay", is_set("isPlayingReplay")}})}});
}

Result<Json> load_replay_state(const Scope& scope, const ReplayOf& replay) {
    auto answers = lcu_get_all(replay.link, scope, replay.connection, {configuration_path, metadata_path(replay)});
    const Json configuration = TRY(configuration_of(std::move(answers[0]), replay));
    return build_replay_state(configuration, replay.game_id, TRY(metadata_of(std::move(answers[1]), replay)));
}

Result<Json> download_replay(const Scope& scope, const ReplayOf& replay, const Json& match) {
    const Json configuration = TRY(fetch_replay_configuration(scope, replay));
    auto metadata = TRY(fetch_replay_metadata(scope, replay));
    Json state = build_replay_state(configuration, replay.game_id, metadata);
    if (state["canDownload"] != Json(true)) return state;
    if (!metadata) {
        metadata = TRY(prepare_metadata(scope, replay, replay_description(match, configuration)));
        state = build_replay_state(configuration, replay.game_id, metadata);
        // The configuration was found to allow a download and hasn't been read again, so only the
        // state can have changed, say to "watch" or "incompatible".
        if (state["state"] != Json("download")) return state;
    }
    TRY(told_as(order(scope, replay, "download"), "replay_download_failed", "LCU replay download request failed",
                replay.game_id));
    return load_replay_state(scope, replay);
}

Result<> watch_replay(const Scope& scope, const ReplayOf& replay) {
    // Read now and not taken from the caller, whose state may be old.
    const Json state = TRY(load_replay_state(scope, replay));
    if (state["canWatch"] != Json(true)) return fail("replay_not_ready");
    TRY(told_as(order(scope, replay, "watch"), "replay_launch_failed", "LCU replay launch failed", replay.game_id));
    return {};
}

}
