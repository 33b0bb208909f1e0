#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>
#include "base/core/async.hpp"

// Requests to the backend are made for one situation. When that changes, those that no longer fit are cancelled, and a
// late answer to one of them is dropped.
namespace tarnivel::coach {

using RequestKind = std::uint8_t;
inline constexpr RequestKind realtime_tip_kind = 1, strategic_tip_kind = 2;

// The facts that outstanding requests rest on; each text stands for several of them.
struct RequestContext {
    std::string identity_key;  // account, game, role, champion
    std::string plan_key;
    std::string transport_key;  // the League client's
    std::string source_key;     // the sidecar's
    std::string state_key;      // who lives, health, the last great monsters
    std::string power_key;      // who is ahead
    bool lane_authority_ready = false;
    bool sidecar_ready = false;
    bool present = false;
    bool operator==(const RequestContext&) const = default;
};

// What settling a request changes in the coach's memory.
struct MemoryUpdate {
    enum class Kind { reset, realtime_tip_settled, strategic_tip_settled };
    Kind kind = Kind::reset;
    std::string key;
};

// Follows one kind of backend request.
struct RequestRecorder {
    std::uint64_t last_request_ms = 0;
    std::uint64_t backoff_until_ms = 0;
    std::uint64_t last_failure_ms = 0;
    std::string last_error;
    std::uint32_t failures = 0;
    bool in_flight = false;
    std::set<std::string, std::less<>> done_keys;

    bool backs_off(std::uint64_t now) const;
    void settle(const std::string& key);
    void record_failure(std::uint64_t now, std::string_view error, std::string_view key);
    void clear_failures();
};

struct RequestHandle {
    std::uint64_t serial = 0;
    RequestKind kind = 0;
    std::stop_token cancelled;
};

// Guarded as a whole; taken before the coach's live state where both are needed.
class MainlineRequests {
public:
    // What no longer holds is cancelled; the updates settle it.
    std::vector<MemoryUpdate> update_mainline_request_context(RequestContext context);
    std::vector<MemoryUpdate> update_plan_key(std::string plan_key);  // as above; without a context nothing happens
    std::vector<MemoryUpdate> clear_request_context();                // nothing is known of the match any more
    std::vector<MemoryUpdate> cancel_request_tasks();
    // Whether the match is known well enough to ask the backend about it.
    bool has_live_request_context() const { return context_ && context_->lane_authority_ready; }

    // None without a context, before the match's lanes are known, or while one of the kind is outstanding.
    std::optional<RequestHandle> register_request(RequestKind kind, MemoryUpdate settle, bool needs_sidecar = false);
    // Before a request is sent: whether its answer is still wanted.
    bool is_advice_request_current(const RequestHandle& request) const;
    // Before an answer is used: false when the request was cancelled or replaced.
    bool finish_request_slot(std::uint64_t serial, RequestKind kind);
    // Gives up the kind's request when it settles this key.
    std::optional<MemoryUpdate> release_request_slot(RequestKind kind, std::string_view key);

    // A fresh token for what the kind's answer still has to do; the one before it is cancelled.
    std::stop_token replace_task_token(RequestKind kind);

    void set_pending(RequestKind kind) { pending_ = kind; }
    bool take_follow_up_due() { return std::exchange(follow_up_due_, false); }
    bool take_context_replaced() { return std::exchange(context_replaced_, false); }

private:
    struct Slot {
        std::stop_source cancel;
        std::uint64_t serial = 0;
        MemoryUpdate settle;
    };
    void drop_pending();

    std::optional<RequestContext> context_;
    std::map<RequestKind, Slot> slots_;
    std::map<RequestKind, std::stop_source> tasks_;
    std::uint64_t last_serial_ = 0;
    std::optional<RequestKind> pending_;
    bool context_replaced_ = false;
    bool follow_up_due_ = false;
};

}
