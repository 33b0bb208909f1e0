/*
 * Holds the recognition back until the game answers a request for a snapshot or 180 seconds have
 * passed. The wait belongs to one generation and one match identity, and its state is copied to
 * the bridge, where the snapshot for support reads it.
 */
#include "services/mayhem/recognition/live_client_gate.hpp"
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr"};
constexpr Duration longest = 180s, between_questions = 1s;
constexpr std::string_view timed_out = "timeout";

}

Json live_client_gate_snapshot(const bridge::BridgeState& state) {
    const LiveClientGateState gate = state.area<LiveClientGateState>().copy();
    return Json::object(
        {{"status", gate.status}, {"waitedMs", gate.waited_ms}, {"liveClientGateTimeout", gate.status == timed_out}});
}

void LiveClientGate::tell(std::string_view status, Duration waited) {
    *state_.area<LiveClientGateState>().lock() = {status, static_cast<std::uint64_t>(waited / 1ms)};
}

void LiveClientGate::reset() {
    waiting_.reset();
    tell("idle", {});
}

bool LiveClientGate::is_open(const Scope& scope, std::uint64_t generation) {
    const TimePoint now = scope.clock().now();
    auto match = live_client::live_match_identity_key(state_);
    // Another generation or match starts the wait anew, even if the gate was open already.
    if (!waiting_ || waiting_->generation != generation || waiting_->match != match)
        waiting_ = Waiting{.generation = generation, .match = std::move(match), .since = now};
    if (waiting_->open) return true;
    // Running out of time opens the gate too, and it stays open until the wait is replaced or
    // reset.
    if (now - waiting_->since >= longest) {
        log::warn(target, "mayhem-ocr: live_client_gate_timeout");
        tell(timed_out, now - waiting_->since);
        return waiting_->open = true;
    }
    // Within a second of the last question the answer is no, without asking the game again.
    if (waiting_->asked_at && now - *waiting_->asked_at < between_questions) return false;
    waiting_->asked_at = now;
    waiting_->open = game_.fetch_live_client_snapshot(scope).has_value();
    tell(waiting_->open ? "ready" : "waiting", now - waiting_->since);
    return waiting_->open;
}

}
