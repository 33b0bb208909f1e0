#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"

// How often the game is looked at.
namespace tarnivel::mayhem {

// At each beat while an offer may come; seldom once a match has gone on for a while without one.
class CaptureCadence {
public:
    void begin_match(std::uint64_t generation, TimePoint now);
    void set_target(std::string_view window);
    void note_panel(TimePoint now, bool present);
    void clear_absence() { absent_since_.reset(); }
    void note_pass_started(TimePoint now) { last_pass_ = now; }
    void boost(TimePoint now);  // the player wants to see something new
    void reset() { *this = {}; }

    Duration next_delay(TimePoint now) const;
    bool should_start(TimePoint now) const;

private:
    bool is_slow(TimePoint now) const;

    std::optional<std::uint64_t> match_;
    std::string target_;
    std::optional<TimePoint> started_at_, absent_since_, last_pass_, boost_until_;
};

class Throttle {
public:
    bool try_pass(TimePoint now, Duration interval);

private:
    std::optional<TimePoint> last_;
};

// When an offer that is on the screen already is searched for once more: text detection takes long.
class RereadPolicy {
public:
    void restart(TimePoint now);  // all is new
    void reset();                 // as above, but for the time until it has settled
    void note_seen(TimePoint now) { last_seen_ = now; }
    void settle() { settled_ = true; }

    bool reread_due(TimePoint now);
    bool slot_retry_due(TimePoint now) { return slots_.try_pass(now, std::chrono::milliseconds(300)); }

private:
    std::optional<TimePoint> last_seen_, settle_deadline_;
    Throttle rereads_, slots_;
    bool settled_ = false;
};

}
