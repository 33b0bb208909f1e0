/*
 * Decides when the backend is asked about teamfights, sends the requests and judges the answers:
 * the role profile for a match and line-up, and the taskbar for a single fight. Both go through
 * admitting, requesting and settling. Admitting marks the request as running and settling takes
 * the mark away, so an admitted request that is never settled blocks later ones for its kind or
 * its fight. Answers that are let through to the windows become the latest taskbar, which is
 * brought up to date while its fight lasts.
 */
#include "coach/advice/fight_requests.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/facts/teamfight_facts.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr std::uint64_t between_requests_ms = 15'000;
constexpr std::string_view profile_schema = "teamfight_role_profile_v1", taskbar_schema = "teamfight_taskbar_v1";

std::string_view schema_of(const Json& document) {
    return json_first_string(document, {"schemaVersion", "schema_version"});
}

Json member_of(const Json& document, Keys keys) {
    const Json* found = first_member(document, keys);
    return found ? *found : Json();
}

Result<Json> ask(const CoachServices& services, const Scope& scope, const backend::Endpoint& endpoint, Json context) {
    return services.backend.ask(
        scope, {.endpoint = endpoint, .body = std::move(context), .limit = 12s, .tells_language = true});
}

void log_refused_schema(std::string_view name, const Json& answer) {
    log::warn(target, fmt::format("{} response ignored: schema mismatch", name), {{"schema", schema_of(answer)}});
}

// With what the player may do in it at this moment
Json about_episode(Json taskbar, const TeamfightEpisode& episode, const Json& status, std::uint64_t now_ms) {
    teamfight_episode(episode, taskbar);
    evaluate_teamfight_trigger(episode, taskbar, status, now_ms);
    return taskbar;
}

}

// The key changes with the game, the role, the champion or the lanes of either team, so a line-up
// that is corrected later counts as a new question. The members are written in a fixed order, as
// keys are compared as text.
std::string teamfight_profile_key(const Json& context) {
    return JsonWriter()
        .object()
        .member("gameId", member_of(context, {"gameId", "game_id"}))
        .member("role", context["role"])
        .member("champion", member_of(context, {"champion", "userChampion"}))
        .member("myLaneAssignments", context["assignments"]["ally"])
        .member("enemyLaneAssignments", context["assignments"]["enemy"])
        .end()
        .text();
}

// Stricter than settle_profile_request, which checks the schema alone: an answer in another state
// is accepted there, yet doesn't stop the same key from being asked again.
bool is_usable_teamfight_profile(const Json& profile) {
    return schema_of(profile) == profile_schema && profile["state"].as_text() == "available";
}

bool admit_profile_request(TeamfightProfileRequests& requests, const std::string& key, const Json& profile,
                           std::uint64_t now_ms) {
    // One profile request runs at a time, whatever its key. After that a new key is due at once,
    // while the same key needs both a missing or unusable profile and the waiting time: asked at
    // 100,000 ms, it isn't asked again at 110,000.
    if (requests.in_flight) return false;
    if (key == requests.key &&
        (is_usable_teamfight_profile(profile) || !has_passed(requests.requested_at_ms, now_ms, between_requests_ms)))
        return false;
    // The time is that of the asking, so the wait runs from the start of the request and not from
    // its answer.
    requests = {.in_flight = true, .key = key, .requested_at_ms = now_ms};
    return true;
}

Result<Json> request_teamfight_profile(const CoachServices& services, const Scope& scope, Json context) {
    return ask(services, scope, backend::endpoint::teamfight_profile, std::move(context));
}

std::optional<Json> settle_profile_request(TeamfightProfileRequests& requests, const std::string& key,
                                           Result<Json> answer) {
    // The mark stays as it is here, because it belongs to the request that has taken over the key.
    if (requests.key != key) return {};
    requests.in_flight = false;
    if (!answer) {
        if (backend::is_news(answer.error()))
            log::warn(target, "teamfight profile request failed", {{"err", answer.error().text()}});
        return Json();
    }
    if (schema_of(*answer) != profile_schema) {
        log_refused_schema("teamfight profile", *answer);
        return Json();
    }
    log::info(target, "teamfight profile cached",
              {{"profile_id", json_first_string(*answer, {"profileId", "profile_id"})},
               {"role", json_first_string(*answer, {"role"})},
               {"teamfight_role", json_first_string(*answer, {"teamfightRole", "teamfight_role"})},
               {"state", json_first_string(*answer, {"state"})}});
    return *std::move(answer);
}

bool admit_taskbar_request(FightTaskbar& taskbar, const std::string& key, std::uint64_t now_ms) {
    // An empty key names no fight. Unlike the profile, several fights may be in flight at once,
    // but one that has its answer isn't asked about again.
    if (key.empty() || taskbar.completed.contains(key) || taskbar.in_flight.contains(key)) return false;
    // An existing entry is left alone by emplace, so the earlier time is still there to be
    // compared. It is overwritten only once the repeat is admitted; otherwise each refused try
    // would prolong the wait.
    const auto [asked, is_first] = taskbar.requested_at_ms.emplace(key, now_ms);
    if (!is_first && !has_passed(asked->second, now_ms, between_requests_ms)) return false;
    asked->second = now_ms;
    taskbar.in_flight.insert(key);
    return true;
}

Result<Json> request_fight_taskbar(const CoachServices& services, const Scope& scope, Json context) {
    return ask(services, scope, backend::endpoint::teamfight_taskbar, std::move(context));
}

std::optional<Json> settle_taskbar_request(FightTaskbar& taskbar, const std::string& key, Result<Json> answer,
                                           const Json& status, std::uint64_t now_ms) {
    constexpr std::uint64_t fight_holds_ms = 1'500;
    // Comes before all the returns, so that a failed, late or malformed answer doesn't block its
    // fight for good.
    taskbar.in_flight.erase(key);
    if (!answer) {
        if (backend::is_news(answer.error()))
            log::warn(target, "teamfight taskbar request failed", {{"err", answer.error().text()}, {"key", key}});
        return {};
    }
    const auto& episode = taskbar.fights.episode;
    // The fight must still be the tracked one and have been seen within 1.5 seconds. If it was
    // last seen at 50,000 ms, an answer at 51,500 is still taken and one at 52,000 dropped.
    const bool is_current =
        episode && episode->episode_id == key && ms_since(taskbar.fights.updated_at_ms, now_ms) <= fight_holds_ms;
    if (!is_current) {
        log::info(target, "teamfight taskbar response ignored: the fight is over", {{"key", key}});
        return {};
    }
    if (schema_of(*answer) != taskbar_schema) {
        log_refused_schema("teamfight taskbar", *answer);
        return {};
    }
    // Marked only when the answer is of use. After the other outcomes the fight may be asked about
    // again once the wait is over.
    taskbar.completed.insert(key);
    return about_episode(*std::move(answer), *episode, status, now_ms);
}

Json taskbar_of_current_fight(const FightTaskbar& taskbar, const Json& status, std::uint64_t now_ms) {
    const auto& episode = taskbar.fights.episode;
    // Comparing the ids keeps the tasks of an earlier fight from appearing in the current one. A
    // latest record that announces an ended fight fails already by its state.
    const bool is_there = episode && taskbar.latest["state"].as_text() == "available" &&
                          json_first_string(taskbar.latest, {"episodeId", "episode_id"}) == episode->episode_id;
    return is_there ? about_episode(taskbar.latest, *episode, status, now_ms) : Json();
}

// With an empty episode id and no tasks, the record belongs to no fight. Its key in
// take_taskbar_to_show differs from that of an available answer, so it gets through at once.
Json ended_fight_taskbar(const TickView& tick, const std::string& game_key) {
    return Json::object({{"schemaVersion", taskbar_schema},
                         {"gameId", game_key},
                         {"role", match_role_label(tick.role)},
                         {"state", "unavailable"},
                         {"episodeId", ""},
                         {"activeTaskIds", Json::array()},
                         {"tasksById", Json::object()},
                         {"unavailable", Json::object({{"reason", "no_teamfight_window"}})},
                         {"gameTime", tick.game_time}});
}

bool take_taskbar_to_show(FightTaskbar& taskbar, const Json& record, std::uint64_t now_ms) {
    constexpr std::uint64_t repeated_after_ms = 2'500;
    // Only these members make a record new. Others, such as gameTime, may change with each tick
    // without the windows being told again before the repeat is due.
    std::string key = Json::object({{"schemaVersion", member_of(record, {"schemaVersion", "schema_version"})},
                                    {"state", record["state"]},
                                    {"episodeId", member_of(record, {"episodeId", "episode_id"})},
                                    {"teamfightRole", member_of(record, {"teamfightRole", "teamfight_role"})},
                                    {"activeTaskIds", member_of(record, {"activeTaskIds", "active_task_ids"})},
                                    {"tasksById", member_of(record, {"tasksById", "tasks_by_id"})},
                                    {"unavailable", record["unavailable"]},
                                    {"teamfightFacts", teamfight_facts_comparison_json(record["teamfightFacts"])}})
                          .to_text();
    // A refused record changes nothing, not even latest, which thus stays what the windows were
    // given.
    if (key == taskbar.shown_key && !has_passed(taskbar.shown_at_ms, now_ms, repeated_after_ms)) return false;
    taskbar.shown_key = std::move(key);
    taskbar.shown_at_ms = now_ms;
    taskbar.latest = record;
    return true;
}

}
