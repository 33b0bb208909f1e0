/*
 * Keeps track of which requests still fit the match, and cancels those that don't. Each new
 * context is compared with the old one, and Changes decides by kind which tasks and slots are
 * outdated. A slot holds a stop source and the MemoryUpdate that settles its request; cancelling
 * hands these updates to the caller, who has to apply them, since nothing here does.
 * RequestRecorder separately remembers finished keys and the pause after failures.
 */
#include "coach/backend/mainline_requests.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t short_backoff_ms = 30'000;
constexpr std::uint64_t long_backoff_ms = 90'000;
constexpr std::uint32_t long_backoff_from = 3;
constexpr std::size_t longest_error = 160;

struct Changes {
    bool identity, source, state, power, plan, present;

    // Compares before the new context replaces the old. `present` is no change but the new
    // context's own flag, and while it is set, new source or state keys outdate nothing.
    Changes(const RequestContext& old, const RequestContext& now)
        : identity(old.identity_key != now.identity_key || old.transport_key != now.transport_key ||
                   old.lane_authority_ready != now.lane_authority_ready),
          source(old.source_key != now.source_key || old.sidecar_ready != now.sidecar_ready),
          state(old.state_key != now.state_key),
          power(old.power_key != now.power_key),
          plan(old.plan_key != now.plan_key),
          present(now.present) {}

    // A new power or plan key cancels requests but doesn't count as a new context.
    bool replace_context() const { return identity || (!present && (source || state)); }
    // Whether a request of the kind no longer fits.
    bool outdate(RequestKind kind) const {
        if (identity) return true;
        // Depends on the numeric order of the kinds: those above realtime_tip_kind follow power
        // and plan and ignore source and state. The tip itself follows the plan and, unless
        // `present`, source and state; lower kinds follow only the latter two.
        if (kind > realtime_tip_kind) return power || plan;
        return (kind == realtime_tip_kind && plan) || (!present && (source || state));
    }
};

}

void RequestRecorder::settle(const std::string& key) {
    in_flight = false;
    done_keys.insert(key);
}

// Passes the longest pause that record_failure() can set along with its end.
bool RequestRecorder::backs_off(std::uint64_t now) const { return pause_lasts(backoff_until_ms, now, long_backoff_ms); }

void RequestRecorder::record_failure(std::uint64_t now, std::string_view error, std::string_view key) {
    // Stops at the maximum, since wrapping round to 0 would bring the short pause back.
    if (failures < UINT32_MAX) ++failures;
    last_failure_ms = now;
    last_error = first_characters(error, longest_error);
    // The first two failures pause for 30 s, the third and later ones for 90 s: a third at 100000
    // gives 190000. The maximum keeps a new failure from shortening a pause that already runs
    // longer.
    backoff_until_ms =
        std::max(backoff_until_ms, now + (failures < long_backoff_from ? short_backoff_ms : long_backoff_ms));
    // A failed key counts as done; a blank one is not recorded.
    if (!trim(key).empty()) done_keys.emplace(key);
}

// Leaves done_keys and in_flight alone: only the pause and its history are forgotten.
void RequestRecorder::clear_failures() {
    failures = 0;
    last_error.clear();
    backoff_until_ms = 0;
    last_failure_ms = 0;
}

void MainlineRequests::drop_pending() {
    // A follow-up becomes due only if something was really pending.
    if (std::exchange(pending_, std::nullopt)) follow_up_due_ = true;
}

std::vector<MemoryUpdate> MainlineRequests::update_mainline_request_context(RequestContext context) {
    // The first context has nothing to be compared with, so it cancels nothing and isn't reported
    // as a replacement.
    if (!context_) {
        context_ = std::move(context);
        return {};
    }
    const Changes changes(*context_, context);
    context_ = std::move(context);
    if (changes.replace_context()) context_replaced_ = true;
    if (changes.identity) drop_pending();

    // The comma makes the condition true whatever request_stop() returns, so a task that was
    // already stopped is erased as well.
    std::erase_if(tasks_,
                  [&](auto& task) { return changes.outdate(task.first) && (task.second.request_stop(), true); });
    std::vector<MemoryUpdate> updates;
    std::erase_if(slots_, [&](auto& entry) {
        if (!changes.outdate(entry.first)) return false;
        entry.second.cancel.request_stop();
        // Moved out before the slot is erased; otherwise the caller couldn't settle the request
        // that was cancelled.
        updates.push_back(std::move(entry.second.settle));
        return true;
    });
    return updates;
}

std::vector<MemoryUpdate> MainlineRequests::update_plan_key(std::string plan_key) {
    if (!context_) return {};
    // A copy, because the old context must stay in place for the comparison in
    // update_mainline_request_context().
    RequestContext context = *context_;
    context.plan_key = std::move(plan_key);
    return update_mainline_request_context(std::move(context));
}

std::vector<MemoryUpdate> MainlineRequests::clear_request_context() {
    if (std::exchange(context_, std::nullopt)) context_replaced_ = true;
    drop_pending();
    return cancel_request_tasks();
}

std::vector<MemoryUpdate> MainlineRequests::cancel_request_tasks() {
    // The map is emptied by the exchange before the first stop, so callbacks that run during
    // request_stop() don't meet a map that is being walked.
    for (auto& [kind, task] : std::exchange(tasks_, {})) task.request_stop();
    std::vector<MemoryUpdate> updates;
    for (auto& [kind, slot] : std::exchange(slots_, {})) {
        slot.cancel.request_stop();
        updates.push_back(std::move(slot.settle));
    }
    return updates;
}

std::optional<RequestHandle> MainlineRequests::register_request(RequestKind kind, MemoryUpdate settle,
                                                                bool needs_sidecar) {
    // The context is read only after the first condition has held. Kind 0 needs the sidecar even
    // if the caller doesn't ask for it.
    const bool is_ready = has_live_request_context() && (context_->sidecar_ready || !(needs_sidecar || kind == 0));
    // A kind that is still running refuses the newcomer instead of being replaced, unlike in
    // replace_task_token().
    if (!is_ready || slots_.contains(kind)) return {};
    Slot& slot = slots_[kind];
    // Serials go up and aren't reused for a later slot, so a handle from a cancelled request can't
    // pass for its successor of the same kind.
    slot.serial = ++last_serial_;
    slot.settle = std::move(settle);
    return RequestHandle{slot.serial, kind, slot.cancel.get_token()};
}

bool MainlineRequests::is_advice_request_current(const RequestHandle& request) const {
    const auto slot = slots_.find(request.kind);
    return slot != slots_.end() && slot->second.serial == request.serial;
}

// False means that the slot was cancelled or taken over, and the late answer must not be used. On
// success the stored update is dropped, so the caller settles the request itself.
bool MainlineRequests::finish_request_slot(std::uint64_t serial, RequestKind kind) {
    auto slot = slots_.find(kind);
    if (slot == slots_.end() || slot->second.serial != serial) return false;
    slots_.erase(slot);
    return true;
}

// For callers that know the key but hold no handle. Another key leaves the slot running.
std::optional<MemoryUpdate> MainlineRequests::release_request_slot(RequestKind kind, std::string_view key) {
    auto slot = slots_.find(kind);
    if (slot == slots_.end() || slot->second.settle.key != key) return {};
    slot->second.cancel.request_stop();
    MemoryUpdate settle = std::move(slot->second.settle);
    slots_.erase(slot);
    return settle;
}

std::stop_token MainlineRequests::replace_task_token(RequestKind kind) {
    tasks_[kind].request_stop();
    // A stopped source can't be used again, so the kind gets a new one after the old task has been
    // told to end.
    tasks_[kind] = std::stop_source();
    return tasks_[kind].get_token();
}

}
