#include "services/diagnostics/checkpoint_budget.hpp"
#include <algorithm>
#include <initializer_list>
#include <limits>
#include "base/core/numbers.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t write_interval_ms = 15'000, idle_interval_ms = 60'000, slow_write_ms = 250,
                        slow_write_pause_ms = 60'000, first_failure_pause_ms = 30'000, longest_pause_ms = 300'000;

bool is_within(std::optional<std::uint64_t> then_ms, std::uint64_t now_ms, std::uint64_t interval_ms) {
    return then_ms && ms_since(*then_ms, now_ms) < interval_ms;
}

using Names = std::initializer_list<std::string_view>;

Json picked(const Json& source, Names names) {
    Json part = Json::object();
    for (const std::string_view name : names) part.set(name, source[name]);
    return part;
}

Json without(Json source, Names names) {
    if (source.is_object())
        for (const std::string_view name : names) source.erase(name);
    return source;
}

// Of a hook, with the last time that it was slow on either of its ways
Json of_hook(const Json& hook, Names names) {
    Json part = picked(hook, names);
    for (const std::string_view way : {"routing", "nextHook"}) part.set(way, hook[way]["lastSlowAtUnixMs"]);
    return part;
}

Json of_sidecar(const Json& sidecar) {
    Json part = without(sidecar, {"workingSetBytes", "stateAgeMs", "minionTiles", "heroTiles", "frameTotalMs"});
    if (part["gpuPacing"].is_object()) part.member("gpuPacing").erase("frameModelMs");
    return part;
}

Json of_connection(const Json& timeline) {
    Json part = Json::object();
    for (const std::string_view last : {"lastObservation", "lastFailure", "lastSuccess"})
        part.set(last, picked(timeline[last], {"code", "httpStatus", "credentialsAvailable", "freshIdentityAvailable",
                                               "cachedIdentityAvailable"}));
    return part;
}

}

CheckpointBudget::Refusal CheckpointBudget::precheck(const Moment& moment) const {
    if (moment.now_ms < allowed_from_) return backoff_reason_ == "slow_write" ? "slow_write_backoff" : "retry_backoff";
    if (is_within(attempted_at_, moment.now_ms, write_interval_ms)) return "write_rate_limited";
    if (!moment.is_wanted && is_within(compared_at_, moment.now_ms, idle_interval_ms)) return "idle_rate_limited";
    return {};
}

CheckpointBudget::Refusal CheckpointBudget::decide(const Moment& moment, const Json& fingerprint) {
    if (const Refusal refusal = precheck(moment)) return refusal;
    if (!moment.is_wanted) {
        compared_at_ = moment.now_ms;
        if (written_fingerprint_ == fingerprint) return "idle_unchanged";
    }
    attempted_at_ = moment.now_ms;
    return {};
}

void CheckpointBudget::record_success(std::uint64_t now_ms, std::uint64_t took_ms, Json fingerprint) {
    const bool is_slow = took_ms >= slow_write_ms;
    attempted_at_ = now_ms;
    failures_ = 0;
    allowed_from_ = is_slow ? now_ms + slow_write_pause_ms : 0;
    backoff_reason_ = is_slow ? "slow_write" : "";
    written_fingerprint_ = std::move(fingerprint);
}

void CheckpointBudget::record_failure(std::uint64_t now_ms) {
    constexpr std::uint32_t most_doublings = 4;
    attempted_at_ = now_ms;
    const std::uint64_t pause = first_failure_pause_ms << std::min(failures_, most_doublings);
    if (failures_ < std::numeric_limits<std::uint32_t>::max()) ++failures_;
    allowed_from_ = now_ms + std::min(pause, longest_pause_ms);
    backoff_reason_ = "io_error";
}

Json CheckpointBudget::snapshot(std::uint64_t now_ms) const {
    return Json::object({{"minWriteIntervalMs", write_interval_ms},
                         {"idleCheckIntervalMs", idle_interval_ms},
                         {"retryAfterMs", ms_since(now_ms, allowed_from_)},
                         {"consecutiveWriteFailures", failures_},
                         {"backoffReason", now_ms < allowed_from_ ? Json(backoff_reason_) : Json()},
                         {"slowWriteThresholdMs", slow_write_ms},
                         {"slowWriteBackoffMs", slow_write_pause_ms}});
}

Json checkpoint_idle_fingerprint(const Json& checkpoint) {
    Json print = picked(
        checkpoint, {"mayhemOcrTimeline", "mayhemDeliveryTimeline", "smoothModeTimeline", "postgameGenerationTimeline",
                     "rendererDiagnosticLimiter", "webviewProcessFailures", "gameflowObservations"});
    print.set("gameWindowProcessTimeline", without(checkpoint["gameWindowProcessTimeline"], {"queuedLogging"}));
    print.set("lcuConnectionTimeline", of_connection(checkpoint["lcuConnectionTimeline"]));
    print.set("rawMouseInput",
              picked(checkpoint["rawMouseInput"], {"started", "loopExited", "invalidNotifications", "drainFailures",
                                                   "malformedBatches", "registered", "registrationCount",
                                                   "unregistrationCount", "lastRegisterError", "lastUnregisterError"}));
    print.set("mouseKeySampler", picked(checkpoint["mouseKeySampler"], {"running", "mouseBinding", "overlayVisible"}));
    print.set("hpCapture", of_sidecar(checkpoint["hpCapture"]));
    print.set("proxyContext",
              picked(checkpoint["proxyContext"], {"winInetManualProxyEnabled", "winInetAutoConfigValuePresent",
                                                  "httpProxyEnvSet", "httpsProxyEnvSet", "allProxyEnvSet"}));
    print.set("keyboardHook",
              of_hook(checkpoint["keyboardHook"], {"installSucceeded", "hookThreadRunning", "registrationHresult"}));
    print.set("passiveMouseHook",
              of_hook(checkpoint["passiveMouseHook"],
                      {"hookThreadReady", "hookWorkerReady", "drainingOwnedPress", "registrationFailures",
                       "interactionMethod", "passThroughSwitchCount", "timeCriticalPriority"}));
    return print;
}

}
