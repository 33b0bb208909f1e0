/*
 * Makes a card of a reminder that has fired and brings it to the overlays in two steps. During the
 * tick, deliver_fired_notice settles the text and whether the card has a voice, then queues a job.
 * The job asks again whether the match, the moment and the rule still hold, since time has passed
 * in between. A fire that comes to nothing is mostly released, so that its rule may fire again,
 * while one that is shown but can't be heard is settled. The live state is locked for short steps,
 * not for the whole way.
 */
#include "coach/runtime/notice_delivery.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/notice_acceptance.hpp"
#include "coach/reminders/library/notice_standing.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/decision_speech.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::coach {

namespace {

const Json& notice_of(const Json& card) { return card["coachNoticeDecision"]; }
bool is_custom(const Json& notice) { return text_of(notice["kind"]) == "custom"; }
bool is_display_only(const Json& notice) { return notice["speak"].as_bool() == false; }
bool shows_text(const Json& notice) { return notice["showText"].as_bool() == true; }
bool is_book_notice(const Json& notice) { return text_of(notice["ruleId"]).starts_with("opening-book-"); }

// Locks the live state for this one call, so the callers here don't hold the lock when they come.
void release(GuardedLiveState& live, const Json& notice) { release_notice_fire(*live.lock()->reminders, notice); }

void mute(Json& card) {
    // The voice is noted in two places and both are switched off. "tts" is replaced as a whole, so
    // nothing else it held remains.
    card.member("speech").set("enabled", false);
    card.set("tts", Json::object({{"enabled", false}}));
}

Json display_card(const CoachServices& services, const TickView& tick, const Json& notice) {
    constexpr int shown_ms = 10'000;
    const bool is_purchase = text_of(notice["kind"]) == "purchase";
    Json card =
        with_locale_field(services.settings, Json::object({{"show", true},
                                                           {"displayMode", is_purchase ? "voice_only" : "coach_notice"},
                                                           {"trigger", "coach_information"},
                                                           {"primaryTip", notice["text"]},
                                                           {"displayDurationMs", shown_ms},
                                                           {"coachNoticeDecision", notice}}));
    finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
    return card;
}

// What the rule says of the text under its line
void add_rule_texts(Json& card, const Json& rules) {
    const Json& rule = record_by_id(rules, notice_of(card)["ruleId"]);
    // The subtitle takes the place of the tip as well. It is set after display_card has finalized
    // the speech, and fill_custom_teaching_subtitle later leaves it as it is.
    if (const Json& subtitle = rule["teachingSubtitle"]; subtitle.is_text()) {
        card.set("primaryTip", subtitle);
        card.set("teachingSubtitle", subtitle);
    }
    if (rule["teachingBookFallback"].as_bool() == true) card.set("teachingBookFallback", true);
}

// What isn't spoken stands under the picture instead, where the player wants to read it or can't hear it.
void fill_custom_teaching_subtitle(Json& card) {
    const Json& notice = notice_of(card);
    const bool is_too_long =
        !is_display_only(notice) && notice_speech_too_long(notice, text_of(card["locale"]) == "en-US");
    // Concerns custom notices that are either too long to be spoken or meant for display with
    // their text shown.
    if (!is_custom(notice) || !(is_too_long || (is_display_only(notice) && shows_text(notice)))) return;
    const Json& tip = card["primaryTip"];
    // A subtitle that is there already wins, and a blank tip gives none. The tip is copied because
    // it is a reference into the same card that set changes.
    if (card["teachingSubtitle"].is_null() && !trim(text_of(tip)).empty()) card.set("teachingSubtitle", Json(tip));
}

// Whether it still is the moment for it. One that comes too late leaves its evidence to the next.
bool take_moment(const CoachServices& services, GuardedLiveState& live, std::string_view game_key, const Json& notice) {
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    // The sentence window and the jungle call are judged under one lock and with one time, so both
    // answers belong to the same state. A notice without a "jungleCall" needs just the window.
    const auto state = live.lock();
    const Json& call = notice["jungleCall"];
    if (notice_sentence_window(*state->reminders, notice, now) &&
        (call.is_null() || match_jungle_call_event(state->jungle.call, call, now)))
        return true;
    suppress_evidence_fire(*state->reminders, game_key, text_of(notice["eventKey"]));
    return false;
}

void run_notice_delivery(const CoachServices& services, GuardedLiveState& live, std::string_view game_key,
                         const Json& card) {
    using Session = bridge::LiveGameSessionView;
    const Json& notice = notice_of(card);
    const auto session = bridge::current_live_game_session(services.bridge).state;
    // This comes before take_moment, so a match that is pending or has ended releases the fire
    // without suppressing its evidence.
    if (session == Session::State::pending || session == Session::State::ended) return release(live, notice);

    const bool is_accepted = take_moment(services, live, game_key, notice);
    // The order matters: take_moment has given its lock back by now, and notice_still_stands reads
    // the rules, which locks the live state. Neither of the later questions is asked once the
    // moment has passed.
    const bool is_current = is_accepted && bridge::current_game_id_text(services.bridge) == game_key &&
                            notice_still_stands(services, notice);
    if (is_book_notice(notice) || is_teaching_pack_rule_id(text_of(notice["ruleId"])))
        log::debug({"tarnivel_app_lib::realtime_coach::coach_notices_runtime"}, "teaching reminder delivery",
                   {{"rule_id", notice["ruleId"]},
                    {"accepted", is_accepted},
                    {"rule_current", is_current},
                    {"speech", card["speech"]["enabled"].as_bool() == true}});
    if (!is_current) return release(live, notice);
    // Without a voice the overlay will report that it wasn't heard. It counts all the same, or it would come again.
    if (!player_wants_to_hear(services, live, card)) settle_notice_fire(*live.lock()->reminders, notice);
    // Reached with and without a voice; the settling above doesn't keep the card from being shown.
    show_live_guidance(services, card);
}

}

bool jungle_call_too_late(const Json& card, std::uint64_t now_ms) {
    constexpr std::uint64_t margin_ms = 150;
    const Json& notice = notice_of(card);
    const auto expires = notice["expiresAtMs"].as_u64();
    // Just a jungle call with an expiry and without resource evidence can be too late here; for
    // others the answer is false.
    if (!notice["jungleCall"].is_object() || !notice["resourceEvidence"].items().empty() || !expires) return false;
    const std::uint64_t needed = card["speech"]["estimatedDurationMs"].as_u64().value_or(0) + margin_ms;
    const auto start_before = notice["startBeforeMs"].as_u64();
    // With an expiry of 20'000 at 17'000 there are 3'000 left: an estimate of 2'850 plus the
    // margin needs 3'000 and is too late, 2'849 still fits. The min makes the rest zero after the
    // expiry instead of letting it wrap. A missing estimate counts as zero, which leaves the
    // margin.
    return needed >= *expires - std::min(*expires, now_ms) || (start_before && now_ms >= *start_before);
}

void deliver_fired_notice(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                          const NoticeSurroundings& surroundings, const Json& notice) {
    // When the player doesn't want the coach's words, notices of the opening book still pass.
    if (!surroundings.live_bubbles && !is_book_notice(notice)) return release(live, notice);
    if (is_display_only(notice)) {
        // With neither voice nor text there is nothing to deliver. The fire isn't given back here.
        if (!shows_text(notice)) return;
    } else {
        // The line-up cues are told of notices meant to be spoken, not of those for display.
        lineup_cues_observe_decisions(live.lock()->notices.lineup, Json::object({{"coachNoticeDecision", notice}}),
                                      tick.game_key, tick.now_ms);
    }

    Json card = display_card(services, tick, notice);
    add_rule_texts(card, surroundings.rules);
    const bool is_too_long =
        is_custom(notice) && !is_display_only(notice) && notice_speech_too_long(notice, surroundings.is_english);
    const bool is_too_late = !is_display_only(notice) && jungle_call_too_late(card, tick.now_ms);
    // Read before mute. Otherwise a custom jungle call that is silenced for being late would look
    // as if it had no voice and would be released above.
    const bool is_heard = card["speech"]["enabled"].as_bool() == true;
    // What stays silent for another reason than its length may come again.
    if (is_custom(notice) && !is_display_only(notice) && !is_heard && !is_too_long) release(live, notice);
    // These cards still go out, but as text: the voice is taken from them after the subtitle is
    // filled.
    if (is_display_only(notice) || is_too_long || is_too_late) {
        fill_custom_teaching_subtitle(card);
        // A late call need not be custom or too long, so the step before may have left it without
        // a subtitle.
        if (is_too_late && card["teachingSubtitle"].is_null()) card.set("teachingSubtitle", card["primaryTip"]);
        mute(card);
    }
    // The job may run after the tick is gone, so it owns the game key and the card. The live state
    // is held by reference and has to outlive the job.
    services.jobs.add([services, &live, game_key = std::string(tick.game_key), card = std::move(card)](const Scope&) {
        run_notice_delivery(services, live, game_key, card);
    });
}

}
