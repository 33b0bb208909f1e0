#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// Whether the user is still there: a part of the companion's record. When he has left, the companion falls silent until
// he lets it speak again. Times are Unix milliseconds.
class ActivityPresence {
public:
    enum class Action { none, report_idle, auto_pause_idle, auto_pause_away_return };
    static std::string_view to_text(Action action);

    explicit ActivityPresence(std::uint64_t now_ms) : last_change_{.at_ms = now_ms} {}

    void set_companion_active(bool active, Change change);
    void note_output_end(Change change);  // the companion has said something
    void clear_pause(Change change);

    // He can't see his desktop, or sees it again; repeated, they change nothing. An absence switches the companion off,
    // and yet must outlive that, or nobody could tell at his return how long he has been away. True when it was long.
    void leave(std::string_view why, std::uint64_t now_ms);
    bool come_back(std::uint64_t now_ms);
    void pause_after_absence(std::uint64_t now_ms) { take(Action::auto_pause_away_return, now_ms); }

    // From time to time while he is there: for how long he has touched nothing, where that is known.
    Action observe_idle(std::optional<std::uint64_t> system_idle_ms, Change change);

    bool is_paused() const { return idle_paused_; }
    Json to_json() const;

private:
    enum class Status { inactive, monitoring, idle_reported, away, paused };

    Action take(Action action, std::uint64_t now_ms);
    void settle();  // in the status that holds without any news
    void count(Change change, std::string_view default_reason = {});

    Status status_ = Status::inactive;
    bool active_ = false;
    std::optional<std::uint64_t> system_idle_ms_, output_idle_ms_, effective_idle_ms_;
    std::optional<std::uint64_t> last_output_at_ms_;
    std::string last_output_reason_;
    bool idle_reported_ = false, idle_paused_ = false;
    std::uint64_t report_count_ = 0, pause_count_ = 0;
    std::optional<std::uint64_t> away_since_ms_, returned_at_ms_, last_absence_ms_;
    std::string away_reason_;
    std::optional<std::uint64_t> next_check_at_ms_;
    Action last_action_ = Action::none;
    std::optional<std::uint64_t> last_action_at_ms_;
    std::uint64_t change_count_ = 0;
    LastChange last_change_;
};

}
