/*
 * Decides whether a review's payload or a match's detail can be relied on, by reading fields and
 * changing nothing. validate_payload looks at the payload as a whole and reports what its verdict
 * rests on, while is_payload_of ties the payload to an account. The two role checks share
 * is_anchored, so a detail is first shown to be of the right game and player, and they differ just
 * in whether its role is already usable.
 */
#include "commands/postgame/payload/payload_checks.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view exact_binding = "puuid_exact";

bool is_anchored(const Json& detail, std::int64_t game_id, std::string_view puuid) {
    constexpr std::int64_t howling_abyss = 12;
    const Json& context = detail["matchContext"];
    const std::int64_t queue = context["match"]["queueId"].as_i64().value_or(0);
    // A queue id that is missing or not positive still counts as having roles. A missing map id
    // passes the next test too, since an empty value isn't equal to 12.
    const bool has_roles = queue <= 0 || is_usual_queue(queue);
    return !puuid.empty() && has_roles && detail["data"]["mapId"].as_i64() != howling_abyss &&
           context["match"]["gameId"].as_i64() == game_id && context["quality"]["identityBound"].as_bool() == true &&
           context["focus"]["bindingReason"].as_text() == exact_binding && context["focus"]["puuid"].as_text() == puuid;
}

}

Json validate_payload(const Json& payload) {
    constexpr std::size_t roster_size = 10;
    const Json &match = payload["core"]["match"], &binding = payload["focusIdentityBindingV1"];
    const bool has_context = match["matchContext"]["schemaVersion"].as_text() == "match_context_v1";
    const std::size_t roster = match["roster"]["players"].items().size();
    const std::int64_t duration = timeline_json_int(match["duration_s"]);
    const std::string_view slot = json_trimmed_string(match["focus_player_slot"]);
    const bool is_bound = binding["bound"].as_bool() == true &&
                          json_trimmed_string(binding["bindingReason"]) == exact_binding &&
                          !json_trimmed_string(binding["puuid"]).empty();
    // A usable role is reported but isn't needed for "ok". A roster of 9, a duration of 0 or an
    // empty slot each make "ok" false.
    return Json::object({
        {"duration_s", duration},
        {"focus_player_slot", slot},
        {"focus_role_usable", binding["roleUsable"].as_bool() == true},
        {"identity_bound", is_bound},
        {"matchContextV1", has_context},
        {"ok", has_context && roster == roster_size && duration > 0 && is_bound && !slot.empty()},
        {"roster", roster},
    });
}

bool is_payload_of(const Json& payload, std::string_view account) {
    constexpr std::string_view prefix = "riot:";
    const std::string_view puuid = json_trimmed_string(payload["focusIdentityBindingV1"]["puuid"]);
    // The prefix must be there: "riot:abc" fits the puuid "abc", a bare "abc" doesn't. Without the
    // test for an empty puuid, the account "riot:" would fit a payload that names nobody.
    return !puuid.empty() && account.starts_with(prefix) && account.substr(prefix.size()) == puuid;
}

Json account_binding_changed_result() {
    return Json::object({{"success", false},
                         {"error", "postgame_account_binding_changed"},
                         {"reason", "当前游戏账号已变化，请刷新战绩后重试。"}});
}

bool needs_role_refresh(const Json& detail, std::int64_t game_id, std::string_view puuid) {
    return is_anchored(detail, game_id, puuid) && !focus_role_usable(detail["matchContext"]);
}

bool has_refreshed_role(const Json& detail, std::int64_t game_id, std::string_view puuid) {
    return is_anchored(detail, game_id, puuid) && focus_role_usable(detail["matchContext"]);
}

}
