#include "coach/runtime/status_lights.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/coach_note.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/guidance/status_light.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/shown_cards.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

enum class Admission { refused, known, news };

// Remembers the status as shown, unless another has taken its place.
Admission admit_status(CoachLiveState& state, const Json& status, double game_time, std::uint64_t now_ms) {
    const StatusAuthorityMemory& authority = state.status_authority;
    if (!status_authority_revision(authority, status, now_ms)) return Admission::refused;
    const Json& bubble = status_bubble_of(status);
    if (status_light_eligible(bubble))
        if (auto light = build_status_light_entry(bubble, now_ms, game_time)) state.shown.last_light = std::move(light);
    if (!bubble.empty()) state.shown.status_since_clear = true;
    const bool is_noted = std::exchange(state.shown.noted_revision, authority.revision) == authority.revision;
    return is_noted ? Admission::known : Admission::news;
}

void mark_note_displayed(Json& status) {
    const Json& note = std::as_const(status)["coachNote"];
    if (note.is_object() || !status.contains("coachNote")) status.member("coachNote").set("displayed", true);
}

}

void display_status_lights(const CoachServices& services, GuardedLiveState& live, Json status) {
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    const std::string role(text_of(status_action_decision(status)["role"]));
    if (!role_feature_enabled(services.settings, match_role_named(role), "statusLights")) return;
    const double game_time =
        json_first_number({std::as_const(status)["gameTime"], std::as_const(status)["game_time"]}).value_or(0);
    const Admission admission = admit_status(*live.lock(), status, game_time, now);
    if (admission == Admission::refused) return;

    status.set("displayDurationMs", ms_since(now, action_decision_expires_at_ms(status)));
    if (admission == Admission::news) mark_note_displayed(status);
    prepare_display_record(status);
    Json card = build_status_card(status, now);
    attach_guidance_speech(services, live, card);
    if (!show_live_guidance(services, card)) return;

    if (admission == Admission::news) keep_coach_note(services, live, status, "status_signal", "status_signal");
    record_runtime_decision_event(services, build_status_bubble_runtime_event(status, role, game_time, "emitted"));
    log::debug(target, "live-guidance-update emitted for status signal",
               {{"trigger", std::as_const(card)["trigger"]}, {"priority_key", std::as_const(card)["priorityKey"]}});
}

void publish_status_clear(const CoachServices& services, GuardedLiveState& live, const StatusClear& clear) {
    std::string key = clear.status_version["epoch"].to_text() + ":" + clear.status_version["revision"].to_text();
    {
        const auto state = live.lock();
        state->status.gank_display = {};  // the next one may come at once
        if (!state->shown.needs_clear(key)) return;
    }
    const bool is_sent =
        show_live_guidance(services, build_status_clear_card(clear, services.bridge.clock().unix_ms_u64()));
    live.lock()->shown.record_clear(std::move(key), is_sent);
    if (!is_sent) return;
    if (clear.game_time) record_runtime_decision_event(services, build_status_clear_runtime_event(clear));
    log::debug(target, "live-guidance-update emitted to clear stale status guidance",
               {{"role", clear.role}, {"game_time", clear.game_time}, {"reason", clear.reason}});
}

void queue_status_clear(const CoachServices& services, GuardedLiveState& live, StatusClear clear) {
    services.jobs.add(
        [services, &live, clear = std::move(clear)](const Scope&) { publish_status_clear(services, live, clear); });
}

}
