#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "coach/runtime/status/status_outcome.hpp"

// Guidance cards are made within a tick and delivered after it, one by one. By then each must still be true.
namespace tarnivel::coach {

// The live state outlives the job queue.
void queue_live_guidance_job(const CoachServices& services, GuardedLiveState& live, Json card);

// About opponents: who returns to the lane, what they have bought or used up.
void queue_notice_job(const CoachServices& services, GuardedLiveState& live, const TickView& tick, NoticeCard notice);

}
