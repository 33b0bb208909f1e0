/*
 * Takes one finished match from its payload to a card: it waits for the match data, sends it off
 * for a review and publishes how that ended. Control runs through perform, which calls the
 * waiting, asking and finishing steps in turn and keeps the match summary in summary_, so that the
 * cards published after it carry the same figures. Progress goes out through the run's report
 * callback, cards through its publish callback. Both the wait for data and the wait for a review
 * can outlast the player's sign-in, so perform asks is_current again after each of them. The free
 * functions above the class build or test the JSON that these steps need.
 */
#include "commands/postgame/popup/debrief_run.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "coach/reminders/library/most_heard.hpp"
#include "commands/postgame/failures.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/payload_request.hpp"
#include "commands/postgame/popup/debrief_records.hpp"
#include "commands/postgame/popup/match_summary.hpp"
#include "commands/postgame/request/upload_payload.hpp"
#include "services/backend/endpoints.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/diagnostics/postgame_failures.hpp"
#include "services/diagnostics/renderer_diagnostic.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};
constexpr std::string_view expired_sign_in = "TOKEN_MISSING_OR_STALE";
constexpr int unauthorized = 401;

// One of the four places is enough. The two positive flags are compared with false, not tested for
// being other than true, so an answer that doesn't carry them isn't held to lack a timeline.
bool lacks_official_timeline(const Json& result) {
    return result["settlementOnly"].as_bool() == true || result["timeline"]["success"].as_bool() == false ||
           result["payload"]["postgame_authority"]["coach_timeline_v1"]["available"].as_bool() == false ||
           result["payload"]["core"]["quality"]["settlement_only"].as_bool() == true;
}

// Ids of zero or less are left out and the others keep the roster's order. The limit counts only
// what was taken: 0, 22, 412 gives 22, 412, and the zero uses up none of the five places.
Json champion_ids(const Json& players) {
    constexpr std::size_t most = 5;
    Json ids = Json::array();
    for (const Json& player : players.items())
        if (const std::int64_t id = timeline_json_int(player["championId"]); id > 0 && ids.size() < most) ids.push(id);
    return ids;
}

Json champion_context(const Json& payload) {
    const Json& match = payload["core"]["match"];
    const Json allies = champion_ids(match["roster_summary"]["ally"]);
    const std::int64_t own = timeline_json_int(match["focus_player_champion_id"]);
    // The player's own champion is only told if it is among the allies just collected. With allies
    // 22 and 412, an own id of 22 is passed on, while 99 or 0 becomes null, so the two fields
    // can't contradict each other.
    const bool is_known =
        std::ranges::any_of(allies.items(), [&](const Json& ally) { return own > 0 && ally.as_i64() == own; });
    return Json::object({{"allies", allies},
                         {"enemies", champion_ids(match["roster_summary"]["enemy"])},
                         {"championId", is_known ? Json(own) : Json()}});
}

// A guess from the length of the payload's text, without a tokenizer; the larger of two measures
// counts. 4000 characters in 4000 bytes give max(1000, 2880) = 2880, then 5480 with the overhead
// and 6180 with the output. 1000 characters in 3000 bytes give max(750, 720) = 750, so the byte
// measure takes over for text whose characters need about three bytes each.
Json token_estimate(const Json& payload) {
    constexpr double of_bytes = 0.25, of_characters = 0.72;
    constexpr std::int64_t overhead = 2600, output = 700;
    const std::string text = payload.to_text();
    const double tokens = std::max(std::ceil(static_cast<double>(text.size()) * of_bytes),
                                   std::ceil(static_cast<double>(count_characters(text)) * of_characters));
    const std::int64_t input = std::max<std::int64_t>(1, static_cast<std::int64_t>(tokens));
    return Json::object({{"payloadTokens", input},
                         {"promptOverheadTokens", overhead},
                         {"estimatedInputTokens", input + overhead},
                         {"estimatedOutputTokens", output},
                         {"estimatedTotalTokens", input + overhead + output},
                         {"method", "local_json_length_estimate_v1"}});
}

Json stage(const char* name) {
    return Json::object({{"stage", name}, {"flow", "automatic_debrief"}, {"tier", "debrief"}});
}

class Debrief {
public:
    Debrief(const Scope& scope, const DebriefRun& run) : scope_(scope), run_(run), game_id_(run.player.game_id()) {}

    // A change of account ends the run as a success without a further card. An error comes back
    // only from a step that is wrapped in TRY, and then no card has been published for it here;
    // the caller has to deal with it.
    Result<> perform() {
        const Json result = TRY(wait_for_payload());
        if (!is_current()) return {};
        const Json& payload = result["payload"];
        // Has to come before the checks below, because publish puts summary_ on the failure card
        // as well. It may still be null afterwards, if the payload doesn't have the player.
        summary_ = summary_of(payload, result["postgameSceneManifest"]);
        if (result["success"].as_bool() != true || !payload.is_object() ||
            !payload_matches_request(run_.player, payload))
            return give_up_without_payload(result);
        Json ready = stage("payload_ready");
        ready.set("detail_source", json_trimmed_string(result["detailSource"]));
        ready.set("timeline_source", json_trimmed_string(result["timelineSource"]));
        run_.report("postgame_payload_ready", std::move(ready));

        const Json champions = champion_context(payload), estimate = token_estimate(payload);
        // The estimates can be dereferenced unchecked only because token_estimate sets all three
        // as integers, whatever the payload holds. A field renamed there has to be renamed here
        // too.
        log::info(target, "postgame popup: payload ready, starting debrief analysis",
                  {{"game_id", game_id_},
                   {"estimated_input_tokens", *estimate["estimatedInputTokens"].as_i64()},
                   {"estimated_output_tokens", *estimate["estimatedOutputTokens"].as_i64()},
                   {"estimated_total_tokens", *estimate["estimatedTotalTokens"].as_i64()}});
        run_.report("postgame_analysis_started", analysis_stage("analysis_started"));
        const Json review = TRY(ask_for_review(payload));
        if (!is_current()) return {};
        Json record = debrief_record(game_id_, review, estimate);
        record.set("championContext", champions);
        finish(review, std::move(record));
        return {};
    }

private:
    // Holds only for the moment of the call. Whoever sleeps or waits for an answer has to ask
    // again afterwards.
    bool is_current() const { return run_.player.is_current(run_.context); }
    // The way to the card for every outcome in this class. The summary is added before the record
    // is localized, so localized_record sees the whole card.
    void publish(Json record) const {
        record.set("match", summary_);
        run_.publish(localized_record(std::move(record), run_.locale));
    }

    Json summary_of(const Json& payload, const Json& scenes) const {
        Json summary = match_summary(payload, scenes);
        const auto heard = coach::most_heard_reminder(run_.context, std::to_string(game_id_));
        // A summary that is null stays null, even if a reminder was heard; the card would
        // otherwise get a reminder without a match around it.
        if (heard && summary.is_object())
            summary.set("reminder", Json::object({{"text", heard->text}, {"times", heard->times}}));
        return summary;
    }

    static Json analysis_stage(const char* name) {
        Json details = stage(name);
        details.set("model_type", "chat");
        return details;
    }

    // The last try's result counts, also without a timeline.
    Result<Json> wait_for_payload() const {
        // Each pause comes before its try, so the tries start 0, 4, 13 and 29 seconds into the
        // wait, plus the time that the loads themselves take.
        constexpr Duration pauses[] = {0s, 4s, 9s, 16s};
        Json result;
        for (int attempt = 1; const Duration pause : pauses) {
            TRY(scope_.sleep(pause));
            if (!is_current()) return account_binding_changed_result();
            result = TRY(
                load_postgame_payload(run_.context, scope_, Json::object({{"gameId", game_id_}, {"tier", "debrief"}})));
            const bool has_payload =
                std::as_const(result)["success"].as_bool() == true && std::as_const(result)["payload"].is_object();
            // Only a payload with its timeline ends the loop early. A result without success is
            // tried again like one without a timeline, whereas an error from the load leaves at
            // once through TRY.
            if (has_payload && !lacks_official_timeline(result)) break;
            // Silent on the last try, whose pause is the longest, since nothing is waited for
            // after it. This relies on the longest pause standing last in the list.
            if (has_payload && pause != std::ranges::max(pauses))
                log::info(target, "postgame popup: waiting for official match timeline before requesting summary",
                          {{"game_id", game_id_}, {"attempt", attempt}});
            ++attempt;
        }
        return result;
    }

    Result<> give_up_without_payload(const Json& result) const {
        Json failed = stage("payload_failed");
        // The order of the cases matters. A result without success has its own code. With success
        // and a payload, the only check in perform that can have failed is
        // payload_matches_request, hence the code for a changed binding; what remains is a success
        // without a payload.
        failed.set("error_code", result["success"].as_bool() != true ? payload_failure_code(result)
                                 : result["payload"].is_object()     ? "POSTGAME_ACCOUNT_BINDING_CHANGED"
                                                                     : "POSTGAME_PAYLOAD_MISSING");
        run_.report("postgame_payload_failed", std::move(failed));
        log::warn(target, "postgame popup: payload unavailable",
                  {{"game_id", game_id_}, {"error", first_text_at(result, {"error"})}});
        publish(failure_record(game_id_, result));
        return {};
    }

    // The tier and the locale stand both at the top and in postgameOptions, and have to be changed
    // together. The request id depends on the match alone, so each repeated request for match 42
    // carries postgame_popup_debrief_42 again.
    Json order(const Json& payload) const {
        return Json::object({
            {"tier", "debrief"},
            {"model_type", "chat"},
            {"locale", run_.locale},
            {"postgameOptions", Json::object({{"review_tier", "debrief"},
                                              {"analysis_method", "overview"},
                                              {"review_format", "narrative_v1"},
                                              {"source", "postgame_popup_auto"},
                                              {"game_id", game_id_},
                                              {"locale", run_.locale}})},
            {"enable_ai", true},
            {"client_request_id", fmt::format("postgame_popup_debrief_{}", game_id_)},
            {"postgamePayload", payload},
        });
    }

    // For support, in the form in which pages report theirs
    void record_failure(const Json& review, const Json& request_id, int attempts, Duration took) const {
        // The duration is cut at 22 minutes, so at most 1320000 is recorded; dividing by 1ms turns
        // it into a plain count of milliseconds.
        constexpr Duration longest = 22min;
        const std::string code = first_text_at(review, {"error_code", "/detail/code"});
        bridge::BridgeState& bridge = run_.context.bridge;
        const Json record = diagnostics::normalize_renderer_diagnostic(
            Json::object({{"kind", "postgame_generation_error"},
                          {"postgameTier", "debrief"},
                          {"postgameStage", "summary"},
                          {"postgameErrorCode", code_or_default(code, "HTTP_REQUEST_FAILED")},
                          {"postgameHttpStatus", review["status"]},
                          {"postgameAttemptCount", attempts},
                          {"postgameRequestId", request_id},
                          {"durationMs", std::min(took, longest) / 1ms}}),
            "main", bridge.clock().unix_ms_u64());
        bridge.area<diagnostics::PostgameFailures>().lock()->record_postgame_generation_error(record);
    }

    // The service may ask to come back later, three times at most.
    Result<Json> ask_for_review(const Json& payload) const {
        // The account is checked at the head of each round, which also covers the sleep at the end
        // of the round before. The clock starts anew in each round, so a recorded duration doesn't
        // include the pauses between requests.
        for (int retries = 0;; ++retries) {
            if (!is_current()) return account_binding_changed_result();
            const TimePoint begun = scope_.clock().now();
            const Json request = order(payload);
            Json review = TRY(
                run_.reviews.ask(scope_, {.request = request, .expected = &run_.player, .has_fresh_payload = true}));
            // Runs before it is known whether there will be another try, so an answer without
            // success is recorded even if a later one succeeds. The first try counts as attempt 1.
            if (std::as_const(review)["success"].as_bool() != true)
                record_failure(review, request["client_request_id"], retries + 1, scope_.clock().now() - begun);
            // No delay means that this answer is final, whether it succeeded or not; finish tells
            // the two apart. With a delay, the card says how many seconds the wait takes before
            // the sleep begins.
            const auto delay = queue_retry_delay(review, retries);
            if (!delay) return review;
            publish(queued_record(game_id_, *delay));
            TRY(scope_.sleep(std::chrono::seconds(*delay)));
        }
    }

    void finish(const Json& review, Json record) const {
        if (review["success"].as_bool() == true) {
            // Refers into record, so record may only be moved away at the end of this branch,
            // after the status has been copied into the report. A status that isn't text is
            // reported as delivered.
            const Json& status = std::as_const(record)["generation_status"];
            Json succeeded = analysis_stage("analysis_succeeded");
            succeeded.set("status", status.is_text() ? status : Json("delivered"));
            run_.report("postgame_analysis_succeeded", std::move(succeeded));
            log::info(target, "postgame popup: debrief analysis completed", {{"game_id", game_id_}});
            return publish(std::move(record));
        }
        const std::string code = first_text_at(review, {"error_code", "/detail/code"});
        const std::int64_t status = timeline_json_int(review["status"]);
        Json failed = analysis_stage("analysis_failed");
        failed.set("error_code", code_or_default(code, "POSTGAME_ANALYSIS_FAILED"));
        failed.set("http_status", status);
        run_.report("postgame_analysis_failed", std::move(failed));
        // Either sign is enough, the code in the answer or the HTTP status. The failure has been
        // reported by now, but the card asks for a sign-in instead of showing an error.
        if (code == expired_sign_in || status == unauthorized) return publish(sign_in_record(game_id_));
        // This code is kept out of the log only. The report above and the failure card below are
        // the same as for other failures.
        if (code != backend::not_offered)
            log::warn(target, "postgame popup: debrief analysis failed",
                      {{"game_id", game_id_}, {"error", first_text_at(review, {"error", "/attempts/0/message"})}});
        publish(failure_record(game_id_, review));
    }

    // Both are borrowed, so a Debrief must not outlive the call that made it. run_debrief keeps to
    // this by running perform on a temporary.
    const Scope& scope_;
    const DebriefRun& run_;
    const std::int64_t game_id_;
    Json summary_;  // null until the match is known
};

}

Result<> run_debrief(const Scope& scope, const DebriefRun& run) { return Debrief(scope, run).perform(); }

}
