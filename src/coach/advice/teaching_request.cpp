/*
 * Asks the backend for a lesson and for one extra paragraph, and joins the two. request_teaching()
 * sends a reduced copy of the payload, and judge() notes each attempt in the TeachingReply, so its
 * status and time are those of the latest attempt. request_supplement() sends its payload as it is
 * and hands back the parsed answer unchecked. merge_supplement() does that checking: it compares
 * the answer with the lesson and the running game before it adds the paragraph. Failures travel as
 * short text codes that tell an unreachable backend from an answer that doesn't fit.
 */
#include "coach/advice/teaching_request.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
// Shared by is_supplement() and merge_supplement(): the paragraph that the first accepts is placed
// by the second behind others of this same stage.
constexpr std::string_view supplement_stage = "3级";

// Of the match, what a lesson depends on
Json teaching_delivery_context(const Json& payload) {
    // Keys that the source lacks are left out of the copy, not sent as null.
    const auto copied = [](const Json& from, Keys keys) {
        Json to = Json::object();
        for (std::string_view key : keys)
            if (const Json* value = from.find(key)) to.set(key, *value);
        return to;
    };
    Json context =
        copied(payload["context"], {"laneAuthority", "matchContext", "matchSetup", "betaCoachFeatures", "patch"});
    // These three are set here and not copied, so the request names the opening whatever phase the
    // payload's own context gives.
    context.set("mainline_phase", "opening");
    context.set("mainlineTeachingConditionsVersion", 2);
    context.set("championReminderBooks", true);
    Json request = copied(payload, {"mode", "userRole", "myHero", "enemyHero", "myTeam", "enemyTeam",
                                    "myLaneAssignments", "enemyLaneAssignments", "locale"});
    request.set("context", std::move(context));
    return request;
}

// An empty result means that this attempt settled nothing; a value, even a failed one, is the
// outcome. So a transport error or a bad status leaves the question open, while a successful
// status with unreadable JSON ends it with the parse error.
std::optional<Result<Json>> judge(const backend::Attempt& attempt, TeachingReply& reply) {
    // Must come before the logging below, since log_outcome() chooses its fields by reply.status.
    reply.status = attempt.status;
    reply.elapsed_ms = attempt.latency_ms;
    if (attempt.status == 0) {
        reply.log_outcome(attempt.error && attempt.error->cause() == timed_out ? "transport_timeout"
                                                                               : "transport_error");
        return {};
    }
    if (!attempt.is_successful()) {
        reply.log_outcome("http_status");
        return {};
    }
    Result<Json> answer = attempt.json();
    if (!answer) reply.log_outcome("invalid_json");
    return answer;
}

bool is_supplement(const Json& paragraph) {
    constexpr std::size_t longest = 80;
    // The level is checked twice, as the number 3 and as the stage text, and both must agree. The
    // limit of 80 is inclusive and counts characters, not bytes, so Chinese text isn't cut short
    // by its encoding.
    return paragraph["source"].as_text() == "admin_match_supplement" && paragraph["minimumLevel"].as_u64() == 3u &&
           paragraph["stage"].as_text() == supplement_stage && paragraph["text"].is_text() &&
           count_characters(text_of(paragraph["text"])) <= longest;
}

}

// Without a status there was no HTTP answer, so neither status nor reason is logged, even if a
// reason was passed. Otherwise the reason appears only when it isn't empty.
void TeachingReply::log_outcome(std::string_view result, std::string_view reason) const {
    constexpr const char *message = "overlay request diagnostic", *endpoint = "mainline_teaching";
    if (status == 0)
        log::info(target, message, {{"endpoint", endpoint}, {"result", result}, {"elapsed_ms", elapsed_ms}});
    else if (reason.empty())
        log::info(target, message,
                  {{"endpoint", endpoint}, {"result", result}, {"status", status}, {"elapsed_ms", elapsed_ms}});
    else
        log::info(target, message,
                  {{"endpoint", endpoint},
                   {"result", result},
                   {"reason", reason},
                   {"status", status},
                   {"elapsed_ms", elapsed_ms}});
}

Result<TeachingReply> request_teaching(const CoachServices& services, const Scope& scope, const Json& payload) {
    TeachingReply reply;
    auto answer =
        services.backend.ask(scope, {.endpoint = backend::endpoint::teaching,
                                     .body = teaching_delivery_context(payload),
                                     .limit = 8s,
                                     .tells_language = true,
                                     .judge = [&](const backend::Attempt& attempt) { return judge(attempt, reply); }});
    // Only this cause gets a name of its own. Other errors, such as that of invalid JSON from
    // judge(), pass through the TRY below unchanged.
    if (!answer && answer.error().cause() == backend::unavailable) return fail("teaching_backend_unavailable");
    reply.response = TRY(std::move(answer));
    const Json& response = reply.response;
    if (response["source"].as_text() != "reviewed_lane") {
        reply.log_outcome("invalid_source");
        return fail("invalid_teaching_response");
    }
    // No lesson is a success: the reply goes back with a null queue. A missing or non-boolean
    // "available" counts as false here.
    if (response["available"].as_bool() != true) return reply;
    reply.queue = response["teachingQueue"];
    // An answer that claims a lesson but has no paragraphs is an error, unlike the case above, so
    // a caller can tell "nothing to teach" from a broken answer.
    if (std::as_const(reply.queue)["paragraphs"].items().empty()) return fail("invalid_teaching_queue");
    return reply;
}

Result<Json> request_supplement(const CoachServices& services, const Scope& scope, Json payload) {
    // Gives a result for every attempt, so the first one decides. The status plays no part: a JSON
    // body is returned as the answer whatever status came with it, and merge_supplement() then has
    // to match it to the lesson.
    const auto any_answer = [](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
        if (attempt.error) return std::unexpected(*attempt.error);
        return parse_json(attempt.body);
    };
    auto answer = services.backend.ask(scope, {.endpoint = backend::endpoint::supplement,
                                               .body = std::move(payload),
                                               .limit = 22s,
                                               .only_first_address = true,
                                               .judge = any_answer});
    if (!answer && answer.error().cause() == backend::unavailable) return fail("supplement_backend_unavailable");
    return answer;
}

bool admin_supplement_unwanted(const std::optional<Json>& delivered_teaching_queue) {
    // True without a lesson, and also when the flag is missing or isn't the boolean true.
    return !delivered_teaching_queue || std::as_const(*delivered_teaching_queue)["adminSupplement"].as_bool() != true;
}

Result<Json> merge_supplement(Json teaching_queue, const Json& response, std::int64_t game_id) {
    const Json& queue = teaching_queue;
    // Card and revision tie the paragraph to this very lesson, and the game id to this match. An
    // answer that arrives after either has changed is refused here.
    if (response["cardId"] != queue["cardId"] || response["revision"] != queue["revision"] ||
        response["gameId"].as_i64() != game_id)
        return fail("supplement_card_mismatch");

    const Json& paragraph = response["paragraph"];
    const auto known = queue["paragraphs"].items();
    if (!is_supplement(paragraph) || !queue["paragraphs"].is_array()) return fail("supplement_paragraph_invalid");
    // A paragraph that is already there leaves the lesson as it was, so merging the same answer
    // twice is harmless and still succeeds.
    if (std::ranges::any_of(known, [&](const Json& each) { return each["id"] == paragraph["id"]; }))
        return teaching_queue;
    // A copy, because `known` looks into teaching_queue itself, whose paragraphs are replaced
    // below.
    Json::Items paragraphs(known.begin(), known.end());
    const auto last = std::find_if(paragraphs.rbegin(), paragraphs.rend(),
                                   [](const Json& each) { return each["stage"].as_text() == supplement_stage; });
    if (last == paragraphs.rend()) return fail("supplement_paragraph_invalid");
    // base() of a reverse iterator points one element further on. With the stages 1级, 3级, 3级, 6级
    // the search from the back stops at index 2, base() is index 3, and the new paragraph lands
    // between the last 3级 and 6级.
    paragraphs.insert(last.base(), paragraph);
    teaching_queue.set("paragraphs", std::move(paragraphs));
    return teaching_queue;
}

}
