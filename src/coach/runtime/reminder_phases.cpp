/*
 * Fires the reminders tied to a phase, once the engine accepts that phase as entered. The rules
 * are evaluated under the live lock and give notices. In a match these become lights, capsules,
 * timers and sounds, and in or out of one they may be offered to the main window as speech.
 * Loading rules, recording fires and publishing happen with the lock released.
 */
#include "coach/runtime/reminder_phases.hpp"
#include "base/core/json_fields.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/jungle_call_tick.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

struct PhaseMoment {
    GamePhase phase;
    std::uint64_t now_ms = 0;
    bool is_english = false;
};

std::vector<Json> fire_phase_rules(const CoachServices& services, GuardedLiveState& live, const PhaseMoment& moment) {
    const std::string scope_key = settings::current_user_scope_key();
    // The lock lasts only for this condition, so the rules below are loaded without holding it.
    if (!enter_reminder_phase(*live.lock()->reminders, moment.phase, scope_key)) return {};
    const SharedRules rules =
        is_playing(moment.phase) ? load_game_reminder_rules(services) : library_rules_for_game(services);
    std::vector<Json> notices, session_fires;
    {
        const auto state = live.lock();
        notices = evaluate_phase_rules(*state->reminders, *rules, moment.now_ms, moment.is_english);
        // Emptied as they are taken, so that no later call records the same fires again.
        session_fires = std::exchange(state->reminders->session_fires, {});
    }
    record_session_notices(services, session_fires);
    return notices;
}

// Within a match they have lights, countdowns and sounds like all others.
void light_up(const CoachServices& services, GuardedLiveState& live, const PhaseMoment& moment,
              const std::vector<Json>& notices) {
    // Only an explicit true switches the lights on. Capsules, timers and sounds do not depend on
    // this setting.
    const bool enabled =
        settings::read_reminder_preferences(services.settings)["reminderLightEnabled"].as_bool() == true;
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    std::vector<Json> lights;
    {
        const auto state = live.lock();
        const std::string_view role = state->reminders->last_role;
        for (const Json& notice : notices) {
            if (enabled)
                reminder_light_from_rule(state->notices.lights, role, notice, moment.is_english, moment.now_ms);
            build_reminder_capsule(state->notices.capsules, notice, game_key, moment.now_ms);
        }
        // The jungle call goes in together with the lights just added, so one evaluation under one
        // lock decides over both.
        const Json call = reminder_light_from_jungle_call(state->jungle.call, game_key, moment.now_ms);
        lights = evaluate_reminder_light(
            state->notices.lights, {.game_id = game_key, .role = role, .enabled = enabled, .now_ms = moment.now_ms},
            call);
    }
    publish_reminder_lights(services, lights);
    // Works on the live state itself, so the lock above has to be released by now.
    emit_reminder_timers(services, live, moment.now_ms);
    emit_reminder_sounds(services, notices);
}

// The main window speaks them, where it may.
void offer_to_speak(const CoachServices& services, GuardedLiveState& live, const PhaseMoment& moment, Json notice) {
    // Here only an explicit false silences: a notice without `speak` is still offered, provided
    // live bubbles are enabled for its role.
    if (notice["speak"].as_bool() == false ||
        !role_feature_enabled(services.settings, match_role_named(text_of(notice["role"])), "liveBubbles"))
        return;
    // The locale goes in first, so that the remembered notice and the sent one are the same. The
    // emit moves the notice away, so it must stay the last step.
    notice.set("locale", moment.is_english ? "en-US" : "zh-CN");
    remember_notice(*live.lock()->reminders, notice);
    bridge::emit_to_window(services.application, "main", "custom-phase-voice-ready", std::move(notice));
}

}

// With an active session a draft phase becomes in_progress. A phase that already counts as playing
// is kept, and without an active session `phase` passes unchanged.
GamePhase session_effective_phase(const bridge::LiveGameSessionView& session, GamePhase phase) {
    const bool is_active = session.state == bridge::LiveGameSessionView::State::active;
    return is_active && !is_playing(phase) ? GamePhase::in_progress : phase;
}

void handle_reminder_phase_change(const CoachServices& services, GuardedLiveState& live, GamePhase phase) {
    // One clock reading and one language serve the whole pass, so that lights, capsules and timers
    // agree.
    const PhaseMoment moment{.phase = phase,
                             .now_ms = services.bridge.clock().unix_ms_u64(),
                             .is_english = settings::client_locale_from_settings(services.settings) == "en-US"};
    std::vector<Json> notices = fire_phase_rules(services, live, moment);
    // By now the rules have been evaluated and their session fires recorded, so a missing token
    // stops only what the player would see or hear.
    if (notices.empty() || !settings::runtime_auth_mode(services.settings).has_token) return;
    // Has to come before the loop, which moves the notices away.
    if (is_playing(phase)) light_up(services, live, moment, notices);
    for (Json& notice : notices) offer_to_speak(services, live, moment, std::move(notice));
}

}
