/*
 * Decides which window may speak, so that one line at a time holds the voice. A window claims with
 * a token and a card, renews while it plays and releases at the end; the holder is
 * `current_playback` in the shared voice state. Each call runs in three stages: the makers of the
 * line are asked without the lock, `answer_locked` decides under it, and messages and receipts go
 * out after it. Keep that order, since the sources have locks of their own.
 */
#include "coach/voice/voice_lease.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "coach/speech/decision_speech.hpp"
#include "coach/speech/line_source.hpp"
#include "coach/speech/voice_policy.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

using Reason = std::string_view;  // of a refusal; empty when there is none

// In the measure of `json_text_size`. A start receipt above this is passed over, so the release
// still works but counts nothing.
constexpr std::size_t longest_receipt = 4096;

Json granted() { return Json::object({{"granted", true}}); }
Json refused(Reason reason) { return Json::object({{"granted", false}, {"reason", reason}}); }

// Window and token must both match: the same token from another window doesn't hold the line.
bool is_held_by(const std::optional<VoicePlayback>& playing, std::string_view window, std::string_view token) {
    return playing && playing->label == window && playing->token == token;
}

// What kind of card it is says who may speak it and what has to be asked.
enum class CardKind { ordinary, postgame, phase_notice, draft_summary, narration, sample };
// A card without a schema listed here, or without any, is an ordinary line of the match and gets
// the strictest checks.
CardKind kind_of(const Json& card) {
    constexpr std::pair<std::string_view, CardKind> schemas[] = {{"postgame_voice_v1", CardKind::postgame},
                                                                 {"coach_phase_notice_v1", CardKind::phase_notice},
                                                                 {"draft_summary_brief_v1", CardKind::draft_summary},
                                                                 {"mainline_narration_v1", CardKind::narration},
                                                                 {"coach_voice_sample_v1", CardKind::sample}};
    const auto* found =
        std::ranges::find(schemas, text_of(card["schemaVersion"]), &std::pair<std::string_view, CardKind>::first);
    return found == std::end(schemas) ? CardKind::ordinary : found->second;
}

// Since when there is something to say. A reminder may wait for minutes after what it rests on, and whatever the player
// has said meanwhile doesn't silence it.
std::optional<std::uint64_t> due_at(const Json& notice) {
    return first_present_key(notice, {"scheduledForMs", "triggeredAtMs"}).as_u64();
}

// Serves one call and is then dropped. Its fields are filled stage by stage, so a method may rely
// only on what the stages before it have set.
class LeaseCall {
public:
    // The operation and token are views into the payload, which must outlive this object. The
    // source may be null, and each use has to allow for that.
    explicit LeaseCall(const VoiceCall& call)
        : call_(call),
          payload_(call.payload),
          operation_(text_of(payload_["op"])),
          token_(text_of(payload_["token"])),
          source_(call.context.application.managed().find<LineSource>()) {}

    Result<Json> run() {
        if (is_claim() || is_renewal()) {
            // A failure and not a refusal: the caller has used the wrong operation, and asking
            // again won't help.
            if (is_sample()) return fail("voice_sample_channel_required");
            // A renewal is judged by the card stored at the claim, whatever card the payload
            // brings. It has to be fetched before the kind is worked out.
            if (is_renewal()) renewed_ = playing_card();
            kind_ = kind_of(card_);
            if (const Reason reason = refusal_by_source(); !reason.empty()) return refused(reason);
            if (is_claim()) ask_before_claim();
        }
        if (operation_ == "release") ask_before_release();
        // A window that closed while speaking can't release its line, so its hold is dropped
        // before the decision. This takes the state's lock itself and must stay outside
        // `answer_locked`.
        forget_closed_window(call_.windows);

        auto answer = answer_locked();
        // The driven-out line has already lost its place in the state; this tells its window to
        // stop the sound.
        if (preempted_)
            call_.windows.tell(preempted_->label, "voice-playback-interrupt",
                               Json::object({{"token", preempted_->token}, {"reason", "preempted"}}));
        if (is_released_) call_.windows.tell("overlay-main", "coach-voice-output-released", {});
        if (!late_receipt_.is_null()) {
            publish_coach_voice_receipt(call_.context, late_receipt_);
            note_voice_history_receipt(call_.context, late_receipt_, true);
        }
        return answer;
    }

private:
    bool is_claim() const { return operation_ == "claim"; }
    bool is_renewal() const { return operation_ == "renew"; }
    bool is_narration() const { return kind_ == CardKind::narration; }
    // A line of the running match, not one of those before and after it
    bool is_of_match() const { return kind_ == CardKind::ordinary || is_narration(); }
    bool is_from_overlay() const { return call_.is_from_overlay(); }

    // Samples of the voices have a lease of their own.
    bool is_sample() const {
        // Found by the card for a claim, and by the token of the line that plays for a renewal,
        // whose payload needn't bring a card.
        if (kind_of(payload_["coachDecision"]) == CardKind::sample) return true;
        const auto state = coach_voice_state().lock();
        const auto& playing = state->current_playback;
        return playing && playing->token == token_ && kind_of(playing->payload) == CardKind::sample;
    }
    Json playing_card() const {
        const auto state = coach_voice_state().lock();
        const auto& playing = state->current_playback;
        // Null when this window and token don't hold the voice; `renew` then refuses, if the
        // source hasn't already.
        return is_held_by(playing, call_.window, token_) ? playing->payload : Json();
    }

    // Before the voice's state is locked: those who made the line are asked, and have locks of their own.

    Reason refusal_by_source() const {
        constexpr Reason invalid = "source_invalid";
        // Sources are told whether the line is about to begin or already sounding, so they can
        // judge the two differently.
        const auto asked = is_renewal() ? LineSource::Asked::while_it_plays : LineSource::Asked::before_it_begins;
        if (kind_ == CardKind::draft_summary && !draft_summary_may_speak(call_, card_)) return invalid;
        if (danger_speech_paused(card_)) return "danger_reminders_paused";
        // Phase notices need both the main window and a source; without a source they are refused.
        if (kind_ == CardKind::phase_notice &&
            !(call_.is_from_main() && source_ && source_->phase_notice_may_speak(card_, asked)))
            return invalid;
        if (kind_ == CardKind::postgame) {
            const auto* postgame = call_.context.application.managed().find<PostgameVoice>();
            if (!call_.is_from_main() || !postgame || !postgame->postgame_voice_claimable(card_, is_renewal()))
                return invalid;
        }
        // Only the overlay may begin lines of the match. Draft summaries, notices and postgame
        // lines are excepted by their kind.
        if (is_claim() && is_of_match() && card_.is_object() && !is_from_overlay()) return "coach_surface_unavailable";
        // Other windows have passed their checks by now. The overlay also needs the consent of the
        // source, and without a source it may not speak at all.
        if (!is_from_overlay() || (source_ && source_->may_speak(card_, asked))) return {};
        // The overlay takes away the text of what isn't true any more, and of nothing else.
        return source_ && source_->holds_unheard(card_) ? "voice_disabled" : invalid;
    }

    void ask_before_claim() {
        const Json preferences = settings::resolve_visual_config(call_.context.settings);
        // Settings are read here so that the budget is ready before the state is locked.
        budget_ = voice_budget_profile(text_of(preferences["coachBubbleFrequencyMode"]));
        if (!source_) return;
        yields_to_objective_ = source_->yields_to_objective(card_);
        // Left empty for anything but a companion line from the overlay; an empty value switches
        // off the companion's cap in `refusal_of_line` and its pending lease in `claim`.
        if (is_from_overlay() && is_voice_payload(DecisionKind::companion, card_))
            companion_ = source_->companion_match();
    }
    void ask_before_release() {
        const Json& receipt = payload_["startReceipt"];
        // The card isn't known yet, so the match is fetched for any release with a usable receipt.
        // `release` later checks whether it belongs to the companion.
        if (source_ && is_from_overlay() && receipt.is_object() && json_text_size(receipt) <= longest_receipt)
            companion_ = source_->companion_match();
    }

    Result<Json> answer_locked() {
        const auto locked = coach_voice_state().lock();
        CoachVoiceState& state = *locked;
        // Read once, after the wait for the lock, so that every comparison in this call uses the
        // same moment.
        now_ = call_.now_ms();
        is_lane_return_ = is_voice_payload(DecisionKind::lane_return, card_);
        is_current_narration_ = is_tick_narration_current(state, card_, now_);
        // A line made for another match is turned away, unless it is a narration that is current
        // for the running ticks.
        if (is_claim() && is_of_match() && card_.is_object() && !is_current_narration_ &&
            card_["voiceContext"]["gameId"].as_text() != state.game_id)
            return refused("match_context_unavailable");
        // Worked out again under the lock, because the holder may have changed since
        // `playing_card` looked.
        is_holder_ = is_held_by(state.current_playback, call_.window, token_);

        if (is_claim()) return claim(state);
        if (is_renewal()) return renew(state);
        if (operation_ == "release") return release(state);
        return fail("invalid_voice_operation");
    }

    Json claim(CoachVoiceState& state) {
        // Asked even of the holder: a repeated claim during an interruption is refused.
        if (const Reason reason = refusal_of_moment(state); !reason.empty()) return refused(reason);
        // A repeated claim is granted without counting against the budget or lengthening the
        // lease; only `renew` does the latter.
        if (is_holder_) {
            if (is_narration()) state.held_lease.reset();
            return granted();
        }
        if (const Reason reason = refusal_of_line(state); !reason.empty()) return refused(reason);

        const VoiceLeaseAnswer answer =
            decide_voice_lease(priority(), is_narration(), state.current_playback, state.held_lease, now_);
        // Kept whatever the decision, because the next claim is weighed against it.
        state.held_lease = answer.held;
        if (answer.decision == VoiceLeaseDecision::speak) {
            // The lease runs out by itself after `voice_lease_ms`, so the window has to renew
            // before then to keep the voice.
            state.current_playback = {.label = std::string(call_.window),
                                      .token = std::string(token_),
                                      .payload = card_,
                                      .priority = priority(),
                                      .playing_until_ms = now_ + voice_lease_ms};
            // Ties the pending companion start to this token, or clears an older one when another
            // kind of line begins.
            state.companion_cap.set_pending_companion_lease(companion_ ? std::optional(std::string(token_))
                                                                       : std::nullopt);
            return granted();
        }
        // Whoever drives a line away waits until it has fallen silent, and asks again.
        if (answer.decision == VoiceLeaseDecision::preempt) preempted_ = std::exchange(state.current_playback, {});
        return refused("audio_busy");
    }

    // Whether any line may begin now
    Reason refusal_of_moment(const CoachVoiceState& state) const {
        const auto& playing = state.current_playback;
        // A teaching notice waits for the line it follows, but only while that line's lease still
        // runs.
        if (playing && now_ < playing->playing_until_ms && teaching_notice_follows_playback(card_, playing->payload))
            return "teaching_wait";
        if (now_ < state.interrupt_until_ms) return "user_input";
        if (kind_ == CardKind::postgame || kind_ == CardKind::phase_notice) {
            const auto due = due_at(card_);
            const auto made = due ? due : card_["generatedAtMs"].as_u64();
            // Such a line must be dated after the interruption, and one without a date is refused.
            // If the player ended at 15,000, a notice due at 15,000 is refused and one due at
            // 15,001 may go on.
            if (!made || *made <= state.interrupt_window_end_ms) return "user_input";
        }
        // Lane return lines skip the checks of ticks and of a busy player; other windows aren't
        // bound to them.
        if (!is_from_overlay() || is_lane_return_) return {};
        if (voice_tick_stale(state, card_, now_)) return "feed_unavailable";
        const std::uint64_t asked_priority = payload_["priority"].as_u64().value_or(usual_priority);
        // `false` says the line hasn't begun; `renew` passes `true` for one that is sounding.
        return !is_current_narration_ && should_defer_for_player_state(state, card_, asked_priority, false, now_)
                   ? "player_busy"
                   : Reason();
    }

    // Whether this line is still wanted, and not too much
    Reason refusal_of_line(CoachVoiceState& state) const {
        if (companion_) {
            if (!companion_->is_own) return "source_invalid";
            // The cap is brought to the current match before it is asked, so that the check is
            // made against this game.
            state.companion_cap.reset_companion_voice_cap(state.game_id);
            if (!state.companion_cap.companion_voice_cap_allows(card_["companionVoiceDecision"], companion_->is_mayhem))
                return "mayhem_companion_cap";
        }
        // Notices still pass through the ledger, but in the exempt class, with only their length
        // given.
        if (kind_ == CardKind::phase_notice)
            return over_budget(state, phase_notice_key(card_), {.duration_ms = voice_read_duration_ms(card_)},
                               VoiceBudgetLedger::LineClass::exempt);
        return is_from_overlay() ? refusal_of_match_line(state) : Reason();
    }

    Reason refusal_of_match_line(CoachVoiceState& state) const {
        const Json& speech = card_["speech"];
        const auto due = due_at(card_["coachNoticeDecision"]);
        // Without any date this is 0, which is later than no mark, so the line counts as missed
        // unless it is a lane return.
        const std::uint64_t made = due ? *due : speech["generatedAtMs"].as_u64().value_or(0);
        const bool ignores_busy = is_narration() || speech["urgent"].as_bool() == true ||
                                  is_exempt_from_busy_wait(card_, state.health, state.is_dead);
        // With the interruption over at 15,000 and the last busy mark at 20,000, a line made at
        // 18,000 is too old, but an urgent one may still be spoken.
        const bool is_in_time =
            made > state.interrupt_window_end_ms && (ignores_busy || made > state.last_busy_mark_ms);
        if (!is_lane_return_ && !is_in_time) return "opportunity_consumed";
        // The limit itself is already too late, and this holds for lane returns and narrations
        // too.
        if (const auto latest = speech["startBeforeMs"].as_u64(); latest && now_ >= *latest) return "expired";
        // Narrations leave before the budget and need no key.
        if (is_narration()) return {};

        const auto key = voice_budget_key(card_);
        if (!key) return "source_invalid";
        if (yields_to_objective_) {
            // Marked as consumed and not just refused, so the ledger knows that this chance was
            // given up for the objective.
            state.voice_budget.mark_opportunity_consumed(*key);
            return "resource_window_reserved";
        }
        return over_budget(state, *key, budget_line_of(card_), voice_event_priority_class(card_));
    }

    Reason over_budget(const CoachVoiceState& state, const std::string& key, const VoiceBudgetLedger::Line& line,
                       VoiceBudgetLedger::LineClass line_class) const {
        return state.voice_budget.check_voice_budget(key, now_, line, budget_, line_class).value_or(Reason());
    }

    // Narrations are ranked by paragraph and lines outside the match have a fixed 20. For the rest
    // the window proposes: 250 becomes 100, and nothing becomes 30.
    std::uint64_t priority() const {
        constexpr std::uint64_t highest = 100, outside_match = 20;
        if (is_narration()) return narration_paragraph_priority(card_["paragraph"]);
        if (kind_ == CardKind::draft_summary || kind_ == CardKind::phase_notice) return outside_match;
        return std::min(payload_["priority"].as_u64().value_or(usual_priority), highest);
    }

    Json renew(CoachVoiceState& state) const {
        const Json no = Json::object({{"granted", false}});
        // A lease that has run out can't be renewed, even by its last holder; it has to be claimed
        // again. During an interruption renewal fails too, which ends a line whose window missed
        // the message.
        if (!is_holder_ || now_ < state.interrupt_until_ms || now_ >= state.current_playback->playing_until_ms)
            return no;
        VoicePlayback& playing = *state.current_playback;
        const bool follows_ticks = is_from_overlay() && !is_current_narration_ && !is_lane_return_;
        // The priority is the one stored at the claim, so a window can't raise it while speaking.
        if (follows_ticks && (voice_tick_stale(state, card_, now_) ||
                              should_defer_for_player_state(state, card_, playing.priority, true, now_)))
            return no;
        // Counted from now, so early renewals don't add up.
        playing.playing_until_ms = now_ + voice_lease_ms;
        return granted();
    }

    // The receipt of a line's start may be lost. Such a line of the companion is counted now.
    Json release(CoachVoiceState& state) {
        Json ok = Json::object({{"ok", true}});
        // A late or repeated release changes nothing and is still answered with ok.
        if (!is_holder_) return ok;
        const Json& receipt = payload_["startReceipt"];
        // Points into the playback, so it must not be used after the reset below.
        const Json& card = state.current_playback->payload;
        // Counts only if the receipt fits the companion's pending start, and the card carries the
        // fence or the match is the player's own mayhem.
        const bool has_started = companion_ && playback_companion_cap(state, call_.window, token_, receipt) &&
                                 (card["companionVoiceDecision"]["companionStartReceiptFence"].as_bool() == true ||
                                  (companion_->is_mayhem && companion_->is_own));
        if (has_started) {
            if (const auto key = voice_budget_key(card)) record_voice_budget_use(state.voice_budget, *key, card, now_);
            // Sent by `run` once the lock is gone, with the stage changed to show that it came
            // with the release.
            late_receipt_ = receipt;
            late_receipt_.set("stage", "lease_release_retry");
        }
        state.current_playback.reset();
        is_released_ = true;
        return ok;
    }

    static constexpr std::uint64_t usual_priority = 30;

    const VoiceCall& call_;
    const Json& payload_;
    const std::string_view operation_, token_;
    const LineSource* const source_;

    Json renewed_;  // the card of the line that is spoken
    // A reference, so it sees the card that `run` puts into `renewed_` later. It must stay
    // declared after `payload_`, `operation_` and `renewed_`, since members are set up in that
    // order.
    const Json& card_ = operation_ == "renew" ? renewed_ : payload_["coachDecision"];
    CardKind kind_ = CardKind::ordinary;
    VoiceBudgetProfile budget_;
    bool yields_to_objective_ = false;
    std::optional<LineSource::CompanionMatch> companion_;

    std::uint64_t now_ = 0;
    bool is_lane_return_ = false, is_current_narration_ = false, is_holder_ = false;

    // For after the lock
    std::optional<VoicePlayback> preempted_;
    bool is_released_ = false;
    Json late_receipt_;
};

}

Result<Json> run_voice_lease(const VoiceCall& call) { return LeaseCall(call).run(); }

// Drops the hold of a window that no longer exists. The lock is let go while the application is
// asked, so the label is compared again afterwards: another window may have begun to speak in
// between, and its line must stay.
void forget_closed_window(const VoiceWindows& windows) {
    std::string label;
    if (const auto state = coach_voice_state().lock(); state->current_playback) label = state->current_playback->label;
    if (label.empty() || windows.exists(label)) return;
    const auto state = coach_voice_state().lock();
    if (state->current_playback && state->current_playback->label == label) state->current_playback.reset();
}

}
