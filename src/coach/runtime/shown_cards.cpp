#include "coach/runtime/shown_cards.hpp"
#include "base/core/json_fields.hpp"
#include "coach/guidance/coach_note.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/decision_speech.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/recording.hpp"

namespace tarnivel::coach {

void attach_guidance_speech(const CoachServices& services, const GuardedLiveState& live, Json& card) {
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    std::optional<std::string> verdict;
    VoicePlan plan;
    {
        const auto state = live.lock();
        if (status_authority_revision(state->status_authority, card, now))
            verdict = text_of(status_action_decision(card)["verdict"]);
        plan = state->voice_plan;
        card.set("voiceObservedGameTime", observed_game_time_of(state->short_reminder));
    }
    finalize_decision_speech(card, game_key, plan.role, now, {.plan_id = plan.plan_id, .kind = verdict});
}

void record_coach_note_display(const CoachServices& services, GuardedLiveState& live, const Json& shown,
                               std::string_view trigger) {
    constexpr std::size_t kept_notes = 24;
    auto note = build_coach_note(shown, trigger, services.bridge.clock().unix_ms_u64());
    if (!note) return;
    publish_coach_note_evidence(services.bridge, *note);
    if (auto* recording = services.application.managed().find<recording::RecordingRuntime>())
        recording->record_coach_note(*note);
    const auto state = live.lock();
    state->shown.notes.push_back(std::move(*note));
    bridge::trim_coach_note_history(state->shown.notes, kept_notes);
}

}
