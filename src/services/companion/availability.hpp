#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/power_session.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

struct SessionState;

// Whether the companion may run, and what must happen before it runs again: a part of its record. What is to be done
// is only named here; pages do it and report how it went. Times are Unix milliseconds.
struct Availability {
    using Time = std::optional<std::uint64_t>;

    explicit Availability(std::uint64_t now_ms) : last_change{.at_ms = now_ms} {}

    bool runtime_allowed = true;
    bool features_active = false;  // what the companion does beside its windows has been started
    bool queue_waiting = false, maintenance_active = false, rebind_required = false, force_logout_required = false;
    Time queue_finished_at_ms;

    struct Activation {
        std::string_view status = "idle";
        std::string reason;
        Time started_at_ms, completed_at_ms;
    } activation;

    struct DeferredInit {  // what is started a moment later
        std::string_view status = "idle";
        Time started_at_ms, completed_at_ms, due_at_ms;
        std::uint32_t attempts = 0;
    } deferred_init;

    struct Maintenance {
        Time entered_at_ms;
        std::string_view resume_status = "idle";
        std::string resume_reason;
        std::uint32_t attempts = 0;
        Time last_probe_at_ms, next_probe_at_ms;
    } maintenance;

    struct Lifecycle {  // of the machine and its desktop
        bool suspended = false;
        std::string gate_reason = "allowed";
        bool features_were_active = false;  // before it was suspended; they come back
        std::uint64_t resume_generation = 0;
        std::string_view resume_status = "idle";
        std::string resume_reason;
        bool reconnect_pending = false, deferred_init_pending = false;
        std::uint32_t attempts = 0;
        Time last_attempt_at_ms, next_attempt_at_ms, completed_at_ms;
    } lifecycle;

    std::vector<std::string> pending_actions;
    Time last_tick_at_ms;
    std::string status = "idle", gate_reason = "allowed";  // they follow from all above
    LastChange last_change;

    bool is_recovering() const { return lifecycle.reconnect_pending || lifecycle.deferred_init_pending; }

    void tick(const Json& payload, std::uint64_t now_ms);  // names what is due
    void patch(const Json& payload, std::uint64_t now_ms);
    void follow_session(const SessionState& session, Change change);
    void follow_power_session(const PowerSessionTransition& transition, const SessionState& session);

    void forget_user(std::uint64_t now_ms);  // what the machine does stays

    Json to_json() const;

private:
    void probe_maintenance(std::string_view reason, std::uint64_t pause_ms, std::uint64_t now_ms);
    void recover(std::uint64_t reconnect_pause_ms, std::uint64_t init_delay_ms, std::uint64_t now_ms);
    void initialise(std::uint64_t delay_ms, std::uint64_t now_ms);
    void suspend(const PowerSessionTransition& transition);
    void resume(const PowerSessionTransition& transition, const SessionState& session);
    void stop_features();
    void finish(std::uint64_t now_ms);
};

}
