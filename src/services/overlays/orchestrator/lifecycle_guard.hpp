#pragma once
#include <string>
#include <string_view>
#include "base/core/clock.hpp"

namespace tarnivel::overlays {

// Reports the steps of a pass that took a second or longer: while it hangs, overlays may stay where they don't belong.
class LifecycleSection {
public:
    LifecycleSection(Clock& clock, std::string_view step) : clock_(clock), step_(step), started_(clock.now()) {}
    ~LifecycleSection() { finish_lifecycle_section(); }
    LifecycleSection(const LifecycleSection&) = delete;

    void advance_lifecycle_section(std::string_view next_step);

private:
    void finish_lifecycle_section() const;

    Clock& clock_;
    std::string_view step_;
    TimePoint started_;
};

// One failure that comes back every two seconds is logged once a minute, with the number of times in between.
class PanicReports {
public:
    explicit PanicReports(Clock& clock) : clock_(clock) {}
    void report_orchestrator_panic(std::string_view what);

private:
    Clock& clock_;
    std::int64_t last_reported_at_ms_ = 0;
    std::string last_panic_text_;
    std::uint64_t suppressed_ = 0;
};

}
