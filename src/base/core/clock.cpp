#include "base/core/clock.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <list>
#include <utility>

// Of the allocator that the program is linked with (allocator.cpp). Sanitizers bring their own, without it.
extern "C" [[gnu::weak]] int mallctl(const char* name, void* old, std::size_t* old_size, void* value, std::size_t size);

namespace tarnivel {

namespace {

// Each thread keeps a little of what it has freed, for its next work. Dozens of them wait most of the time.
void give_back_free_memory() {
    if (mallctl) mallctl("thread.tcache.flush", nullptr, nullptr, nullptr, 0);
}

class SystemClock : public Clock {
public:
    TimePoint now() const override { return std::chrono::steady_clock::now(); }

    std::int64_t unix_ms() const override {
        const auto since = std::chrono::system_clock::now().time_since_epoch();
        return std::chrono::floor<std::chrono::milliseconds>(since).count();
    }

    void wait(std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed, TimePoint deadline,
              const std::stop_token& stop) override {
        // False before the first wait and true after it: the caller tests, this only wakes.
        const auto woken = [waited = false]() mutable { return std::exchange(waited, true); };
        constexpr Duration long_rest = 3s;
        if (deadline - now() > long_rest) give_back_free_memory();
        if (deadline == TimePoint::max())
            changed.wait(lock, stop, woken);
        else
            changed.wait_until(lock, stop, deadline, woken);
    }
};

}

std::uint64_t Clock::unix_ms_u64() const { return static_cast<std::uint64_t>(std::max<std::int64_t>(unix_ms(), 0)); }

Clock& system_clock() {
    static SystemClock& clock = *new SystemClock;  // never destroyed: what ends last may still ask for the time
    return clock;
}

std::string utc_text(std::int64_t unix_ms) {
    const std::chrono::sys_time<std::chrono::milliseconds> time{std::chrono::milliseconds(unix_ms)};
    const auto day = std::chrono::floor<std::chrono::days>(time);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss clock(time - day);
    return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}.{:03}Z", static_cast<int>(date.year()),
                       static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()), clock.hours().count(),
                       clock.minutes().count(), clock.seconds().count(), clock.subseconds().count());
}

struct ManualClock::State {
    // Each sleeper waits with a stop token of its own. Unlike a notification, a stop request can't get lost between
    // the test of a condition and the wait for it.
    struct Sleeper {
        TimePoint deadline;
        std::stop_source wake;
        bool asleep = true;
    };

    std::mutex mutex;
    std::condition_variable fell_asleep;
    std::list<Sleeper> sleepers;
    TimePoint now{std::chrono::hours(1)};  // not zero, so that a test can look back
    std::int64_t unix_ms = 0;
    Duration since_wall_clock_set{};

    void wake_up(auto which) {
        for (Sleeper& sleeper : sleepers) {
            if (!sleeper.asleep || !which(sleeper)) continue;
            sleeper.asleep = false;
            sleeper.wake.request_stop();
        }
    }
};

ManualClock::ManualClock(std::int64_t unix_ms) : state_(std::make_unique<State>()) { state_->unix_ms = unix_ms; }
ManualClock::~ManualClock() = default;

TimePoint ManualClock::now() const {
    std::lock_guard lock(state_->mutex);
    return state_->now;
}

std::int64_t ManualClock::unix_ms() const {
    std::lock_guard lock(state_->mutex);
    return state_->unix_ms + std::chrono::floor<std::chrono::milliseconds>(state_->since_wall_clock_set).count();
}

void ManualClock::wait(std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed, TimePoint deadline,
                       const std::stop_token& stop) {
    std::stop_source wake;
    std::stop_callback forward(stop, [&wake] { wake.request_stop(); });
    std::list<State::Sleeper>::iterator place;
    {
        std::lock_guard guard(state_->mutex);
        if (deadline <= state_->now) return;
        place = state_->sleepers.insert(state_->sleepers.end(), {deadline, wake});
    }
    state_->fell_asleep.notify_all();
    changed.wait(lock, wake.get_token(), [waited = false]() mutable { return std::exchange(waited, true); });
    std::lock_guard guard(state_->mutex);
    state_->sleepers.erase(place);
}

void ManualClock::advance(Duration by) {
    std::lock_guard lock(state_->mutex);
    state_->now += by;
    state_->since_wall_clock_set += by;
    state_->wake_up([&](const State::Sleeper& sleeper) { return sleeper.deadline <= state_->now; });
}

void ManualClock::set_unix_ms(std::int64_t value) {
    std::lock_guard lock(state_->mutex);
    state_->unix_ms = value;
    state_->since_wall_clock_set = {};
}

bool ManualClock::wait_for_sleepers(int count) const {
    std::unique_lock lock(state_->mutex);
    // One that was notified may not have run yet: all look at their conditions again before they count.
    state_->wake_up([](const State::Sleeper&) { return true; });
    return state_->fell_asleep.wait_for(lock, std::chrono::seconds(10), [&] {
        return std::ranges::count_if(state_->sleepers, &State::Sleeper::asleep) >= count;
    });
}

}
