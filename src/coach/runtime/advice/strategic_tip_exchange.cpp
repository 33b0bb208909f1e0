/*
 * Sends one strategic tip request and turns the backend's answer into a reply. run prepares the
 * payload and stops early without a token or when the payload is too large; ask then hands the
 * backend two callbacks, begin before an attempt and read after it. A tip that read accepts goes
 * to judge, which drops suppressed ones and support pilot ones that no longer fit, and wraps the
 * rest with what is needed to record the outcome later. Early stops and dropped tips are
 * successful replies without a tip; errors are kept for a failed exchange.
 */
#include "coach/runtime/advice/strategic_tip_exchange.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/advice/strategic_payload.hpp"
#include "coach/advice/support_pilot_events.hpp"
#include "coach/advice/tip_payload.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/runtime_features.hpp"
#include "services/backend/service.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

class StrategicExchange {
public:
    StrategicExchange(CoachRuntime& coach, const StrategicRequest& request)
        : coach_(coach),
          services_(coach.services),
          request_(request),
          pilot_(request.payload["supportDecisionPilot"]) {}

    Result<StrategicReply> run(const Scope& scope) {
        const StrategicReply not_asked{.provider_attempted = false};
        Json payload = with_locale_field(services_.settings, request_.payload);
        // Anything but ready, a missing status included, removes the visual evidence. It has to
        // happen before the sizes are taken, so that what is measured is what is sent.
        if (ostrel_payload_block(services_)["availability"]["status"].as_text() != "ready")
            strip_visual_evidence(payload);
        const auto token = settings::runtime_auth_token(services_.settings);
        if (!token) {
            record("auth_unavailable", {.error = std::string(backend::missing_token)});
            return not_asked;
        }
        sizes_ = strategic_tip_payload_sizes(payload);
        // Exactly the limit still passes. The sizes stay in the object because begin logs them.
        if (sizes_.payload > largest_strategic_payload) {
            log::warn(target, "strategic tip payload too large after compaction; suppressing backend request",
                      {{"trigger", request_.trigger},
                       {"payload_bytes", sizes_.payload},
                       {"hard_limit", largest_strategic_payload}});
            record("payload_too_large");
            return not_asked;
        }
        auto tip = ask(scope, std::move(payload));
        if (tip) return judge(*std::move(tip), *token);
        // Other errors, such as request_context_replaced from begin, go back to the caller without
        // a record.
        if (tip.error().text() == backend::unavailable) record("backend_unavailable", {.error = last_error_});
        return std::unexpected(tip.error());
    }

private:
    bool is_pilot() const { return pilot_.is_object(); }

    // A support's moment passes quickly: whatever has been waited for already is taken from the limit.
    Duration limit() const {
        constexpr Duration usual = 20s, of_pilot = 10s;
        const auto waited = std::chrono::milliseconds(ms_since(requested_at_ms_, coach_.now_ms()));
        // With 3 s waited a pilot request has 7 s left; with 12 s the difference is negative and 1
        // ms is used, so the limit stays positive.
        return is_pilot() ? std::max<Duration>(of_pilot - waited, 1ms) : usual;
    }

    Result<Json> ask(const Scope& scope, Json payload) {
        // The callbacks capture this and are good for the lifetime of the exchange only.
        return services_.backend.ask(scope,
                                     {.endpoint = backend::endpoint::strategic_tip,
                                      .body = std::move(payload),
                                      .limit = limit(),
                                      .cancelled = request_.handle.cancelled,
                                      .only_first_address = is_pilot(),
                                      .tells_language = true,
                                      .before = [this](const std::string& url) { return begin(url); },
                                      .judge = [this](const backend::Attempt& attempt) { return read(attempt); }});
    }

    // The match may have moved on since the last address.
    Result<> begin(const std::string& url) {
        constexpr std::size_t large = 48'000;
        const log::Fields fields{{"url", url},
                                 {"trigger", request_.trigger},
                                 {"payload_bytes", sizes_.payload},
                                 {"context_bytes", sizes_.context},
                                 {"runtime_evidence_bytes", sizes_.runtime_evidence},
                                 {"coach_plan_bytes", sizes_.coach_plan},
                                 {"coach_session_profile_bytes", sizes_.coach_session_profile}};
        // This one only warns and the request goes on; a size over the hard limit never gets here,
        // as run has stopped it.
        if (sizes_.payload > large) log::warn(target, "strategic tip request remains large after compaction", fields);
        log::info(target, "strategic tip request sent", fields);
        // The lock on the requests is held until the request is marked as sent, so it cannot be
        // replaced in between. The live lock is taken inside it; code that takes both must keep
        // this order or may deadlock.
        const auto requests = coach_.mainline_requests.lock();
        if (!requests->is_advice_request_current(request_.handle)) return fail("request_context_replaced");
        coach_.live.lock()->tick.strategies.mark_sent(request_.key);
        return {};
    }

    // Nothing leads to the next address.
    std::optional<Result<Json>> read(const backend::Attempt& attempt) {
        if (attempt.status == 0) {
            log::warn(target, "strategic tip request failed",
                      {{"err", attempt.error->text()}, {"url", attempt.url}, {"trigger", request_.trigger}});
            last_error_ = "transport_error:" + attempt.error->text();
            return {};
        }
        if (!attempt.is_successful()) {
            log::warn(target, "strategic tip returned non-success",
                      {{"status", attempt.status},
                       {"url", attempt.url},
                       {"trigger", request_.trigger},
                       {"code", attempt.refusal_code()}});
            last_error_ = fmt::format("http_{}:{}", attempt.status, attempt.refusal_code());
            return {};
        }
        // A successful status with an error ends the exchange: a filled optional, even with an
        // error in it, is a final result.
        if (attempt.error) return std::unexpected(*attempt.error);
        if (auto tip = build_realtime_tip_payload(repair_utf8(attempt.body), request_.trigger, coach_.now_ms()))
            return *std::move(tip);
        // Each failure overwrites the one before, so the record names only the latest trouble.
        last_error_ = "response_not_displayable";
        return {};
    }

    StrategicReply judge(Json tip, const std::string& token) {
        // Another name for tip, not a copy: it must not be read after tip has been moved into the
        // reply.
        const Json& answer = tip;
        StrategicReply reply{.provider_attempted = read_provider_attempted(answer)};
        if (answer["suppressed"].as_bool() == true) {
            log::info(target, "strategic tip suppressed by backend",
                      {{"trigger", request_.trigger},
                       {"reason", json_first_string(answer, {"suppressedReason", "suppressed_reason"})}});
            record("suppressed", {.response = &answer});
            return reply;
        }
        if (is_pilot()) {
            if (!still_fits(answer["supportDecisionPilot"])) {
                record("support_pilot_stale_dropped");
                tell_discarded(answer["supportDecisionPilot"], token);
                return reply;
            }
            mark_delivered(tip);
        }
        // record_response may be called after this object is gone, so it owns its copy of the
        // capture; services is held by reference and must live longer than the tip.
        reply.tip = StrategicTip{.tip = std::move(tip),
                                 .trigger = request_.trigger,
                                 .voice_opportunity_key = request_.key,
                                 .token = token,
                                 .record_response = [&services = services_, capture = request_.capture](
                                                        std::string_view outcome, const Json& shown) {
                                     record_strategic_tip_response(services, capture, outcome, {.response = &shown});
                                 }};
        return reply;
    }

    bool still_fits(const Json& decision) const {
        // The account is compared first, so after a change of account the pilot state is not
        // consulted. The live lock lasts until accept_support_pilot_response has returned.
        return pilot_["accountKey"].as_text() == settings::current_account_key() &&
               accept_support_pilot_response(coach_.live.lock()->support_pilot, pilot_, decision, requested_at_ms_,
                                             coach_.now_ms());
    }

    void tell_discarded(const Json& decision, const std::string& token) const {
        if (!has_pilot_record_id(decision)) return;
        // The task may outlast the exchange: token and event are copied into it, and this is not
        // captured.
        services_.tasks.start("support decision", [&services = services_, token,
                                                   event = discarded_decision_event(decision)](const Scope& scope) {
            static_cast<void>(post_support_pilot_event(services, scope, token, event));  // nobody waits for it
        });
    }

    void mark_delivered(Json& tip) const {
        tip.set("displayStartedAt", coach_.now_ms());
        const auto game_time_ms = support_pilot_delivery_game_time_ms(coach_.live.lock()->support_pilot);
        // The cast comes before the division, which keeps the fraction: 754,500 ms become 754.5 s.
        if (game_time_ms)
            tip.member("supportDecisionPilot").set("deliveredAtGameTime", static_cast<double>(*game_time_ms) / 1000);
    }

    void record(std::string_view outcome, const StrategicTipResponse& response = {}) const {
        record_strategic_tip_response(services_, request_.capture, outcome, response);
    }

    CoachRuntime& coach_;
    const CoachServices& services_;
    const StrategicRequest& request_;
    const Json& pilot_;
    // Initialised from coach_, so it must stay declared after it. The age of the request is
    // counted from here, in limit and in still_fits.
    const std::uint64_t requested_at_ms_ = coach_.now_ms();
    StrategicTipSizes sizes_;
    std::string last_error_;
};

}

Result<StrategicReply> send_strategic_tip_request(CoachRuntime& coach, const Scope& scope,
                                                  const StrategicRequest& request) {
    return StrategicExchange(coach, request).run(scope);
}

}
