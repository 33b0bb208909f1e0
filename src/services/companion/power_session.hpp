#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Whether the machine is awake and the player can see his desktop: a part of the companion's record. Times are Unix
// milliseconds.
namespace tarnivel::companion {

enum class PowerSessionEvent {
    power_suspend,
    power_resume_automatic,  // nobody has woken it
    power_resume_interactive,
    power_resume_critical,
    session_lock,
    session_unlock,
    session_connect,
    session_disconnect,
    session_logon,
    session_logoff,
    session_desktop_ready,
    session_poll_non_interactive,  // seen, not told
};
std::string_view to_text(PowerSessionEvent event);

// What must be done again once the companion may run, the least first
enum class Recovery { none, deferred_init, reconnect_and_deferred_init };

// What an event has led to
struct PowerSessionTransition {
    std::uint64_t at_ms = 0;
    std::string reason;
    std::uint64_t resume_generation = 0;
    bool changed = false;    // whether the companion is held still
    bool suspended = false;  // it is
    bool recovery_pending = false;
    Recovery recovery = Recovery::none;  // due now
};

class PowerSession {
public:
    enum class Desktop { interactive, locked, disconnected, non_interactive, logged_off, unknown };

    explicit PowerSession(std::uint64_t now_ms) : updated_at_ms_(now_ms) {}

    PowerSessionTransition apply(PowerSessionEvent event, std::string_view source,
                                 std::optional<std::uint32_t> session_id, std::uint64_t now_ms);
    void require(Recovery recovery) { recovery_ = std::max(recovery_, recovery); }

    struct Listener {
        std::string_view status = "not_installed", source = "none";
        bool hears_power = false, hears_session = false;
    };
    void set_listener(const Listener& listener, std::uint64_t now_ms);

    bool is_asleep() const { return asleep_; }
    bool is_suspended() const;  // the companion must be
    bool awaits_user() const { return awaits_user_; }
    Desktop desktop() const { return desktop_; }
    Json to_json() const;

private:
    struct Record {
        std::uint64_t sequence;
        PowerSessionEvent event;
        std::string source;
        std::optional<std::uint32_t> session_id;
        std::uint64_t at_ms;
        bool is_known;
        std::uint64_t gate_generation, resume_generation;

        Json to_json() const;
    };

    bool take(PowerSessionEvent event);
    bool leave(Desktop desktop, Recovery recovery);
    bool come_back();

    Listener listener_;
    bool asleep_ = false;
    bool awaits_user_ = false;  // the machine runs, and nobody sits at it
    Desktop desktop_ = Desktop::unknown;
    Recovery recovery_ = Recovery::none, last_recovery_ = Recovery::none;
    std::uint64_t gate_generation_ = 0, resume_generation_ = 0, event_count_ = 0;
    std::optional<std::uint64_t> suspended_at_ms_, resumed_at_ms_;
    std::deque<Record> events_;  // the newest last
    std::uint64_t updated_at_ms_;
};

}
