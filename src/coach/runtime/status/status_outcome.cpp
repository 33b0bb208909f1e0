#include "coach/runtime/status/status_outcome.hpp"
#include "base/core/text.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/runtime/guidance_delivery.hpp"
#include "coach/runtime/live_state.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::coach {

void carry_out(const CoachServices& services, GuardedLiveState& live, const TickView& tick, StatusOutcome outcome) {
    // Pages take the timers as they are, without a list around them. A page that isn't there needs none.
    static_cast<void>(services.application.emit("tarn:coach-lane-return-timers-update", outcome.lane_return_timers));

    for (NoticeCard& notice : outcome.notices) queue_notice_job(services, live, tick, std::move(notice));
    for (StatusClear& clear : outcome.clears)
        services.jobs.add(
            [services, clear = std::move(clear)](const Scope&) { publish_status_clear(services, clear); });
    if (!outcome.gank_to_show.is_null())
        services.jobs.add([services, status = std::move(outcome.gank_to_show)](const Scope&) {
            display_status_lights(services, status);
        });

    publish_reminder_lights(services, outcome.reminder_lights);
    for (Json& event : outcome.events) record_runtime_decision_event(services, std::move(event));
    if (!outcome.note.is_null()) publish_coach_note(services, outcome.note, "status_signal");
    const auto game_id = parse_i64(tick.game_key);
    if (game_id && !outcome.jungle_call.is_null())
        record_native_jungle_call(services, *game_id, tick.game_time, outcome.jungle_call);
}

}
