#pragma once
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// A notice that is shown and spoken after the tick
struct NoticeCard {
    enum class Kind { lane_return, equipment, ward };
    Kind kind;
    Json card;
};

// What a tick's judgement leads to. It is carried out once the live state is free again.
struct StatusOutcome {
    Json lane_return_timers;
    std::vector<NoticeCard> notices;
    std::vector<StatusClear> clears;
    Json status_to_show;  // null when there is none, or it is still on show
    Json note;            // a status that isn't shown but noted; null when there is none
    std::vector<Json> events;
    std::vector<Json> reminder_lights;
    Json jungle_call;  // the one that holds; null when there is none
};

void carry_out(const CoachServices& services, GuardedLiveState& live, const TickView& tick, StatusOutcome outcome);

}
