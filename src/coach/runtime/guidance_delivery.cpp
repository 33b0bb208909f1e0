#include "coach/runtime/guidance_delivery.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void queue_live_guidance_job(const CoachServices&, GuardedLiveState&, Json) { missing<"coach: delivery of cards">(); }
void queue_notice_job(const CoachServices&, GuardedLiveState&, const TickView&, NoticeCard) {
    missing<"coach: delivery of notices">();
}

}
