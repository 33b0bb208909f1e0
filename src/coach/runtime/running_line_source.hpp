/*
 * Connects the voice, which knows only the LineSource interface, with the services and the guarded
 * live state of the running coach.
 */
#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "coach/speech/line_source.hpp"

namespace tarnivel::coach {

// What the voice asks of the live coach, and what it tells it.
class RunningLineSource : public LineSource {
public:
    // Both are kept as references, so they must outlive this object.
    RunningLineSource(const CoachServices& services, GuardedLiveState& live) : services_(services), live_(live) {}

    bool may_speak(const Json& card, Asked asked) const override;
    bool holds_unheard(const Json& card) const override;
    bool phase_notice_may_speak(const Json& notice, Asked asked) const override;
    bool yields_to_objective(const Json& card) const override;
    CompanionMatch companion_match() const override;
    void line_started(const Json& card, const Json& receipt, std::string_view window) override;
    void line_reported(const Json& receipt, std::string_view window) override;
    void reminder_sound_reported(const Json& receipt) override;

private:
    // Wall clock of the bridge in milliseconds, read anew for each question.
    std::uint64_t now_ms() const;

    const CoachServices& services_;
    // The methods lock it themselves or pass it on unlocked, so a caller shouldn't hold the lock.
    GuardedLiveState& live_;
};

}
