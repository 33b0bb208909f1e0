/*
 * Measures how long the steps of a pass take, and thins out the log when the same failure keeps
 * returning.
 */
#include "services/overlays/orchestrator/lifecycle_guard.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
constexpr std::int64_t slow_ms = 1000, repeat_ms = 60'000;
constexpr std::size_t longest_text = 512;  // characters

}

void LifecycleSection::advance_lifecycle_section(std::string_view next_step) {
    // The old step must be reported before its name and start are overwritten. step_ is only a
    // view, so the text passed in has to outlive the step.
    finish_lifecycle_section();
    step_ = next_step;
    started_ = clock_.now();
}

void LifecycleSection::finish_lifecycle_section() const {
    const std::int64_t elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(clock_.now() - started_).count();
    if (elapsed >= slow_ms)
        log::warn(target, "orchestrator: slow lifecycle section", {{"step", step_}, {"elapsed_ms", elapsed}});
}

void PanicReports::report_orchestrator_panic(std::string_view what) {
    const std::int64_t now = clock_.unix_ms();
    const std::string text(first_characters(trim(what), longest_text));
    const bool same = text == last_panic_text_;
    // With a failure every two seconds, those at 2 to 58 seconds are held back, and the one at 60
    // is logged with 29 suppressed. A wall clock set back gives 0 elapsed and also holds the
    // report back.
    if (last_reported_at_ms_ != 0 && same && std::max<std::int64_t>(now - last_reported_at_ms_, 0) < repeat_ms) {
        ++suppressed_;
        return;
    }
    // A different text is logged at once, and the count that belonged to the earlier one is
    // dropped.
    const std::uint64_t repeats = same ? suppressed_ : 0;
    suppressed_ = 0;
    last_panic_text_ = text;
    last_reported_at_ms_ = now;
    log::error(target, "overlay orchestrator panicked; restarting in 2s", {{"panic", text}, {"suppressed", repeats}});
}

}
