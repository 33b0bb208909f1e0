#pragma once
#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>

namespace tarnivel::coach {

// What the coach's tick is doing, for the watchdog. Read and written without a lock.
class CoachTickStageTracker {
public:
    struct Snapshot {
        std::string_view stage;
        std::uint64_t stage_age_ms = 0;
        std::uint64_t tick_age_ms = 0;
        double game_time = 0;
        std::uint64_t raw_event_count = 0;
        std::uint64_t player_count = 0;
        std::uint64_t suppressed = 0;
    };
    // How large the match is that a stage works on.
    struct Load {
        double game_time = 0;
        std::uint64_t raw_event_count = 0;
        std::uint64_t player_count = 0;
    };

    void dispatch(std::uint64_t now);
    void mark_stage(std::string_view stage, std::uint64_t now, Load load);
    void complete(std::string_view stage, std::uint64_t now);
    std::uint64_t mark_restarted(std::uint64_t now);  // the number of restarts since a tick was completed

    Snapshot snapshot(std::uint64_t now) const;
    // A stage that has run for 12 seconds, at most every 30 seconds. Nothing outside a match.
    std::optional<Snapshot> check_stall(std::uint64_t now, bool in_game);
    bool should_restart(std::uint64_t now, bool in_game) const;

private:
    void set_stage(std::string_view stage, std::uint64_t now);

    std::atomic<std::uint64_t> dispatched_at_ms_ = 0, stage_started_at_ms_ = 0;
    std::atomic<double> game_time_ = 0;
    std::atomic<std::uint64_t> raw_event_count_ = 0, player_count_ = 0;
    std::atomic<std::uint64_t> last_stall_report_ms_ = 0, suppressed_stall_reports_ = 0;
    std::atomic<std::uint64_t> last_restart_ms_ = 0, restarts_ = 0;
    std::atomic<std::uint8_t> stage_ = 0;
    std::atomic<bool> in_progress_ = false;  // times can't tell: the next tick may begin as the last one ends
};

}
