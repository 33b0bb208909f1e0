#pragma once
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <stop_token>
#include <string>

namespace tarnivel {

using Duration = std::chrono::steady_clock::duration;
using TimePoint = std::chrono::steady_clock::time_point;
using namespace std::chrono_literals;

// Time is passed in, so that what takes minutes in the world is tested at once.
class Clock {
public:
    virtual ~Clock() = default;
    virtual TimePoint now() const = 0;         // never jumps; for durations and deadlines
    virtual std::int64_t unix_ms() const = 0;  // the wall clock
    std::uint64_t unix_ms_u64() const;         // the same; 0 before 1970

    // Waits on the condition until it is notified, the deadline has passed on this clock or a stop is requested.
    // May wake early, like any condition: callers test in a loop. The lock is held on entry and on return.
    virtual void wait(std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed, TimePoint deadline,
                      const std::stop_token& stop) = 0;
};

Clock& system_clock();

std::string utc_text(std::int64_t unix_ms);  // "2026-12-22T20:01:02.345Z"

// A clock that stands still until a test moves it; waiting tasks see the new time at once.
class ManualClock : public Clock {
public:
    explicit ManualClock(std::int64_t unix_ms = 1'750'000'000'000);
    ~ManualClock() override;
    TimePoint now() const override;
    std::int64_t unix_ms() const override;
    void wait(std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed, TimePoint deadline,
              const std::stop_token& stop) override;

    void advance(Duration by);
    void set_unix_ms(std::int64_t value);     // the wall clock alone jumps
    bool wait_for_sleepers(int count) const;  // until so many tasks wait on this clock; false after 10 s

private:
    struct State;
    std::unique_ptr<State> state_;
};

}
