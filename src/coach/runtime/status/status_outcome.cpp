/*
 * Carries out what the judgement has collected, after the lock on the live state is released. Lane
 * timers go to the pages at once, notices, clears and the new status become jobs, and the lights,
 * events, note and jungle call follow. The outcome is taken by value, so its parts can be moved
 * into their jobs and records.
 */
#include "coach/runtime/status/status_outcome.hpp"
#include "base/core/text.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/guidance/coach_note.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/runtime/guidance_delivery.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/shown_cards.hpp"
#include "coach/runtime/status_lights.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"

namespace tarnivel::coach {

void carry_out(const CoachServices& services, GuardedLiveState& live, const TickView& tick, StatusOutcome outcome) {
    // Pages take the timers as they are, without a list around them. A page that isn't there needs none.
    bridge::emit_to_all(services.application, "coach-lane-return-timers-update", outcome.lane_return_timers);

    for (NoticeCard& notice : outcome.notices) queue_notice_job(services, live, tick, std::move(notice));
    for (StatusClear& clear : outcome.clears) queue_status_clear(services, live, std::move(clear));
    // Requested after the clears, which concern what was on show before. The job holds live by
    // reference, so the live state must outlast the queued jobs.
    if (!outcome.status_to_show.is_null())
        services.jobs.add([services, &live, status = std::move(outcome.status_to_show)](const Scope&) {
            display_status_lights(services, live, status);
        });

    publish_reminder_lights(services, outcome.reminder_lights);
    for (Json& event : outcome.events) record_runtime_decision_event(services, std::move(event));
    if (!outcome.note.is_null()) {
        // Must come before the next line, which moves the note away.
        prepare_display_record(outcome.note);
        keep_coach_note(services, live, std::move(outcome.note), "status_signal", "status_signal");
    }
    // A game key that isn't a number leaves the jungle call unrecorded, as the record needs a
    // numeric game id.
    const auto game_id = parse_i64(tick.game_key);
    if (game_id && !outcome.jungle_call.is_null())
        record_native_jungle_call(services, *game_id, tick.game_time, outcome.jungle_call);
}

}
