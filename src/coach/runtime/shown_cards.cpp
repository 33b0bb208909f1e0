/*
 * Prepares a card for speech before it is shown and files its note afterwards. Both steps gather
 * or change what they need from the live state under a short lock and do the rest outside it. A
 * note goes to the bridge within its document first, then by itself, and ends in the coach's own
 * short history.
 */
#include "coach/runtime/shown_cards.hpp"
#include "base/core/json_spellings.hpp"
#include "coach/context/match_record.hpp"
#include "coach/guidance/coach_note.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/decision_speech.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"

namespace tarnivel::coach {

void attach_guidance_speech(const CoachServices& services, const GuardedLiveState& live, Json& card) {
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    // Stays empty unless the status authority knows the card at this moment; the speech is then
    // finished without a verdict.
    std::optional<std::string> verdict;
    VoicePlan plan;
    {
        const auto state = live.lock();
        if (status_authority_revision(state->status_authority, card, now))
            verdict = text_of(status_action_decision(card)["verdict"]);
        // Copied, so that the speech can be finished after the lock is released.
        plan = state->voice_plan;
        card.set("voiceObservedGameTime", observed_game_time_of(state->short_reminder));
    }
    finalize_decision_speech(card, game_key, plan.role, now, {.plan_id = plan.plan_id, .kind = verdict});
}

void keep_coach_note(const CoachServices& services, GuardedLiveState& live, Json told, std::string_view trigger,
                     std::string_view kind) {
    constexpr std::size_t kept_notes = 24;
    // A trigger in the document itself wins over the caller's. It may be a view into the document,
    // so it is copied into a value of its own before the document is changed below.
    if (const std::string_view own = json_first_string(told, {"trigger"}); !own.empty()) trigger = own;
    // The bridge is given the note twice, within the document and by itself, and knows it again by its trigger.
    const Json named(trigger);
    for (const char* key : {"coachNote", "coach_note"})
        if (std::as_const(told)[key].is_object()) set_if_missing(told.member(key), "trigger", named);
    bridge::ingest_runtime_evidence(services.bridge, told, kind);

    // Not everything told yields a note. The document has reached the bridge by then all the same.
    auto note = build_coach_note(told, text_of(named), services.bridge.clock().unix_ms_u64());
    if (!note) return;
    publish_coach_note_evidence(services.bridge, *note);
    keep_coach_note(services, *note);
    const auto state = live.lock();
    // Moved last, after publishing and keeping have read it. Trimming follows under the same lock,
    // so nobody sees the history above its limit of 24.
    state->shown.notes.push_back(std::move(*note));
    bridge::trim_coach_note_history(state->shown.notes, kept_notes);
}

}
