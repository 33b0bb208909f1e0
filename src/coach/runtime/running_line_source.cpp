/*
 * Answers the voice's questions about a line from the present live state, and passes what became
 * of the line back to the reminders. Before and during playback the voice asks whether a card may
 * speak; once it sounds, line_started opens its session and line_reported follows its phases. The
 * class keeps no state of its own, so each answer reflects the moment of the question.
 */
#include "coach/runtime/running_line_source.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/runtime/advisor_events_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/phase_notice_voice.hpp"
#include "coach/runtime/reminder_receipts_runtime.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

std::uint64_t RunningLineSource::now_ms() const { return services_.bridge.clock().unix_ms_u64(); }

// Beginning and going on are judged by different rules, so the voice must say which of the two it
// asks about.
bool RunningLineSource::may_speak(const Json& card, Asked asked) const {
    return asked == Asked::while_it_plays ? line_may_go_on(services_, live_, card)
                                          : line_may_begin(services_, live_, card);
}

bool RunningLineSource::holds_unheard(const Json& card) const { return coach::holds_unheard(services_, live_, card); }

bool RunningLineSource::phase_notice_may_speak(const Json& notice, Asked asked) const {
    return coach::phase_notice_may_speak(services_, live_, notice, asked == Asked::while_it_plays);
}

bool RunningLineSource::yields_to_objective(const Json& card) const {
    return supply_reminder_yields_to_objective(services_, live_, card, now_ms());
}

// Game and account are read before the lock is taken, so that it covers just the look at the
// companion's memory.
RunningLineSource::CompanionMatch RunningLineSource::companion_match() const {
    const std::string game_key = bridge::current_game_id_text(services_.bridge);
    const std::string account = settings::current_scope_account_key();
    const auto state = live_.lock();
    const CompanionVoiceMemory& memory = state->companion;
    // Without a known game the answer is no mayhem, even if the memory's own game id is empty too.
    return {.is_mayhem = !game_key.empty() && memory.game_id == game_key && memory.mayhem.active,
            .is_own = memory.voice_identity == account};
}

void RunningLineSource::line_started(const Json& card, const Json& receipt, std::string_view window) {
    // The lock ends with this statement, before the session start below is given the guarded state
    // for its own use.
    if (is_phase_notice(card)) mark_notice_spoken(*live_.lock()->reminders, card);
    start_reminder_session(services_, live_, card, receipt, window);
}

void RunningLineSource::line_reported(const Json& receipt, std::string_view window) {
    report_reminder_playback_phase(services_, live_, receipt, window);
}

void RunningLineSource::reminder_sound_reported(const Json& receipt) { emit_reminder_sound(services_, live_, receipt); }

}
