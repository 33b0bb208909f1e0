#include "services/companion/power_session.hpp"
#include <array>
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

namespace {

using Event = PowerSessionEvent;
constexpr std::size_t most_recent_events = 16;

std::string_view desktop_text(PowerSession::Desktop desktop) {
    constexpr std::array<std::string_view, 6> texts{"interactive",     "locked",     "disconnected",
                                                    "non_interactive", "logged_off", "unknown"};
    return texts[static_cast<std::size_t>(desktop)];
}

std::string_view recovery_text(Recovery recovery) {
    constexpr std::array<std::string_view, 3> texts{"none", "deferred_init", "reconnect_and_deferred_init"};
    return texts[static_cast<std::size_t>(recovery)];
}

}

std::string_view to_text(PowerSessionEvent event) {
    constexpr std::array<std::string_view, 12> texts{
        "power_suspend", "power_resume_automatic", "power_resume_interactive", "power_resume_critical",
        "session_lock",  "session_unlock",         "session_connect",          "session_disconnect",
        "session_logon", "session_logoff",         "session_desktop_ready",    "session_poll_non_interactive"};
    return texts[static_cast<std::size_t>(event)];
}

bool PowerSession::is_suspended() const {
    return asleep_ || awaits_user_ || (desktop_ != Desktop::interactive && desktop_ != Desktop::unknown);
}

// False when nothing has changed
bool PowerSession::leave(Desktop desktop, Recovery recovery) {
    if (desktop_ == desktop) return false;
    desktop_ = desktop;
    require(recovery);
    return true;
}

bool PowerSession::come_back() {
    const bool waited = std::exchange(awaits_user_, false);
    return std::exchange(desktop_, Desktop::interactive) != Desktop::interactive || waited;
}

bool PowerSession::take(PowerSessionEvent event) {
    using enum PowerSessionEvent;
    switch (event) {
        case power_suspend:
            if (asleep_) return false;
            asleep_ = true;
            awaits_user_ = false;
            require(Recovery::reconnect_and_deferred_init);
            return true;
        case power_resume_automatic:
        case power_resume_critical:
            if (awaits_user_) return false;
            asleep_ = false;
            awaits_user_ = true;
            require(Recovery::reconnect_and_deferred_init);
            return true;
        case power_resume_interactive: {
            const bool slept = std::exchange(asleep_, false);
            return std::exchange(awaits_user_, false) || slept;
        }
        case session_lock:
            return leave(Desktop::locked, Recovery::deferred_init);
        case session_disconnect:
            return leave(Desktop::disconnected, Recovery::reconnect_and_deferred_init);
        case session_logoff:
            return leave(Desktop::logged_off, Recovery::reconnect_and_deferred_init);
        case session_poll_non_interactive:
            return leave(Desktop::non_interactive, Recovery::reconnect_and_deferred_init);
        case session_connect:
        case session_logon:
            if (is_suspended()) require(Recovery::reconnect_and_deferred_init);
            return come_back();
        case session_unlock:
        case session_desktop_ready:
            return come_back();
    }
    return false;
}

PowerSessionTransition PowerSession::apply(PowerSessionEvent event, std::string_view source,
                                           std::optional<std::uint32_t> session_id, std::uint64_t now_ms) {
    const bool was_suspended = is_suspended();
    const bool is_known = !take(event);
    const bool suspended = is_suspended();
    if (suspended != was_suspended) gate_generation_ += 1;
    if (suspended && !was_suspended) suspended_at_ms_ = now_ms;

    PowerSessionTransition transition{.at_ms = now_ms,
                                      .reason = std::string(to_text(event)),
                                      .changed = suspended != was_suspended,
                                      .suspended = suspended,
                                      .recovery_pending = suspended && recovery_ != Recovery::none};
    if (!suspended && recovery_ != Recovery::none) {
        resume_generation_ += 1;
        resumed_at_ms_ = now_ms;
        transition.recovery = last_recovery_ = std::exchange(recovery_, Recovery::none);
        transition.reason += ":recovery_armed";
    } else if (transition.recovery_pending) {
        transition.reason += ":waiting_for_interactive";
    } else if (is_known) {
        transition.reason += ":deduplicated";
    }
    transition.resume_generation = resume_generation_;

    events_.push_back({++event_count_, event, clip_text_or_default(source, "native_window_message"), session_id, now_ms,
                       is_known, gate_generation_, resume_generation_});
    if (events_.size() > most_recent_events) events_.pop_front();
    updated_at_ms_ = now_ms;
    return transition;
}

void PowerSession::set_listener(const Listener& listener, std::uint64_t now_ms) {
    listener_ = listener;
    updated_at_ms_ = now_ms;
}

Json PowerSession::Record::to_json() const {
    return Json::object({{"sequence", sequence},
                         {"kind", to_text(event)},
                         {"source", source},
                         {"sessionId", session_id},
                         {"observedAtMs", at_ms},
                         {"deduplicated", is_known},
                         {"gateGeneration", gate_generation},
                         {"resumeGeneration", resume_generation}});
}

Json PowerSession::to_json() const {
    Json events = Json::array();
    for (const Record& record : events_) events.push(record.to_json());
    const Record* const last = events_.empty() ? nullptr : &events_.back();
    return Json::object({{"schemaVersion", "tarnivel_companion_power_session_lifecycle_v1"},
                         {"listenerStatus", listener_.status},
                         {"listenerSource", listener_.source},
                         {"powerNotificationActive", listener_.hears_power},
                         {"sessionNotificationRegistered", listener_.hears_session},
                         {"powerState", asleep_ ? "suspended" : "active"},
                         {"awaitingInteractiveResume", awaits_user_},
                         {"desktopState", desktop_text(desktop_)},
                         {"runtimeSuspended", is_suspended()},
                         {"recoveryRequirement", recovery_text(recovery_)},
                         {"eventSequence", event_count_},
                         {"gateGeneration", gate_generation_},
                         {"resumeGeneration", resume_generation_},
                         {"lastEventKind", last ? to_text(last->event) : ""},
                         {"lastEventSource", last ? std::string_view(last->source) : ""},
                         {"lastEventAtMs", last ? Json(last->at_ms) : Json()},
                         {"lastSessionId", last ? Json(last->session_id) : Json()},
                         {"suspendedAtMs", suspended_at_ms_},
                         {"resumedAtMs", resumed_at_ms_},
                         {"lastResumeReconnectRequired", last_recovery_ == Recovery::reconnect_and_deferred_init},
                         {"lastResumeDeferredInitRequired", last_recovery_ != Recovery::none},
                         {"recentEvents", std::move(events)},
                         {"updatedAtMs", updated_at_ms_}});
}

}
