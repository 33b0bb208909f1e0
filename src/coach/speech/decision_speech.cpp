/*
 * Completes the speech of a card and later tells whether a card's speech may still be taken at its
 * word. finalize_decision_speech() has the speech written, silences paused warnings, passes the
 * rest through the danger gates and remembers the last card with a strategy. is_voice_payload()
 * compares a speech with the decision beside it, field by field, under the contract for its kind.
 * is_current_strategy_voice_payload() compares with the remembered card instead. What is
 * remembered lives in coach_voice_state() and is reached under its lock.
 */
#include "coach/speech/decision_speech.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/decision_copy.hpp"

namespace tarnivel::coach {

namespace {

// What the speech repeats of its decision, besides the time at which both end
enum Repeats : std::uint8_t { nothing = 0, generated = 1, source_end = 2, latest_start = 4, all = 7 };

// `member` is where the card holds the decision. For live questions `schema` is only the common
// beginning of two names, and has_form() compares the full names instead.
struct SpeechContract {
    std::string_view member, schema, event_prefix;
    Repeats repeats;
    bool may_queue = false;  // `queuePolicy` may be anything
};

SpeechContract contract_of(DecisionKind kind) {
    switch (kind) {
        case DecisionKind::companion:
            // The prefix has no colon because is_companion_line() takes both "companion:" and
            // "companion-event:" keys.
            return {"companionVoiceDecision", "companion_voice_event_v1", "companion", all};
        case DecisionKind::live_question:
            return {"liveQuestionDecision", "live_question_answer_v", "live-question:", all};
        case DecisionKind::equipment_notice:
            return {"equipmentNoticeDecision", "equipment_notice_v1", "item-purchase:", nothing, true};
        case DecisionKind::ward_notice:
            return {"wardNoticeDecision", "ward_notice_v1", "ward-use:", Repeats(generated | source_end)};
        case DecisionKind::advisor_notice:
            return {"advisorNoticeDecision", "advisor_notice_v1", "objective:", latest_start, true};
        case DecisionKind::coach_notice:
            return {"coachNoticeDecision", "coach_notice_v1", "notice:", generated};
        case DecisionKind::lane_return:
            return {"laneReturnDecision", "lane_return_decision_v1", "lane-return:", all, true};
    }
    return {};
}

// Two missing values don't count as equal. Otherwise a card that lacks a field on both sides would
// pass the comparison.
bool same(const Json& a, const Json& b) { return !a.is_null() && a == b; }

// Checks one card against the contract for one kind. It refers into the card throughout, so it
// must not outlive it.
class SpeechCheck {
public:
    SpeechCheck(DecisionKind kind, const Json& card)
        : kind_(kind),
          contract_(contract_of(kind)),
          context_(card["voiceContext"]),
          decision_(card[contract_.member]),
          speech_(card["speech"]),
          event_(text_of(decision_["eventKey"])) {}

    // The speech carries a copy of its decision, and that copy must equal the one on the card. A
    // decision changed after its speech was written is refused here.
    bool holds() const {
        return has_form() && same(decision_["gameId"], context_["gameId"]) &&
               same(decision_["role"], context_["role"]) && is_speech() && same(speech_["decision"], decision_) &&
               same(speech_["receiptId"], decision_["eventKey"]) && times_match() && own_rules_hold();
    }

private:
    bool has_form() const {
        const std::string_view schema = text_of(decision_["schemaVersion"]);
        const bool is_answer = schema == "live_question_answer_v1" || schema == "live_question_answer_v2";
        return (kind_ == DecisionKind::live_question ? is_answer : schema == contract_.schema) &&
               event_.starts_with(contract_.event_prefix);
    }
    // Only a coach notice may have another speech schema. `urgent` must be false outright, so a
    // speech that leaves it out fails.
    bool is_speech() const {
        return (kind_ == DecisionKind::coach_notice || speech_["schemaVersion"].as_text() == "coach_short_speech_v1") &&
               speech_["enabled"].as_bool() == true && speech_["urgent"].as_bool() == false &&
               (contract_.may_queue || speech_["queuePolicy"].is_null());
    }
    bool times_match() const {
        // Only these notices have a time of their own by which they must begin.
        const bool has_start = kind_ == DecisionKind::coach_notice &&
                               (decision_["jungleCall"].is_object() || is_custom_sentence_notice(decision_));
        // A jungle call or custom sentence is held to every time, other coach notices only to
        // `generated`. The flags are bits: a ward notice has 1 | 2 = 3, and 3 & 4 is 0, so its
        // latest start isn't compared. The expiry is compared for each kind.
        const int repeats = has_start ? all : contract_.repeats;
        return same(speech_["expiresAtMs"], decision_["expiresAtMs"]) &&
               (!(repeats & generated) || same(speech_["generatedAtMs"], decision_["observedAtMs"])) &&
               (!(repeats & source_end) || same(speech_["sourceExpiresAtMs"], decision_["expiresAtMs"])) &&
               (!(repeats & latest_start) || same(speech_["startBeforeMs"], decision_["startBeforeMs"]));
    }

    // The test for empty text matters: a lookup without a result gives an empty string, which
    // would otherwise match a speech with empty text.
    bool says(std::string_view text) const { return !text.empty() && speech_["text"].as_text() == text; }
    bool says_its_own_text() const { return same(speech_["text"], decision_["text"]); }
    bool is_about(std::string_view key) const { return speech_["semanticKey"].as_text() == key; }
    bool has_topic(std::string_view topic) const { return speech_["topic"].as_text() == topic; }
    bool has_priority(std::int64_t priority) const { return speech_["priority"].as_i64() == priority; }
    bool permits_nothing() const { return decision_["grantsActionPermission"].as_bool() == false; }
    bool is_english() const { return speech_["locale"].as_text() == "en-US"; }

    // Fixed wording is built again from the decision and compared, rather than believed. The keys,
    // topics and priorities must be those that DecisionCopy writes, so a change there needs the
    // same change here.
    bool own_rules_hold() const {
        switch (kind_) {
            case DecisionKind::companion:
                return permits_nothing() && is_companion_line() && is_about(event_) && has_topic(event_) &&
                       has_priority(20);
            case DecisionKind::live_question:
                return permits_nothing() && says_its_own_text() && is_about(event_) && has_topic(event_) &&
                       has_priority(80);
            case DecisionKind::equipment_notice:
                return is_about(fmt::format("equipment:{}", event_)) &&
                       says(equipment_notice_speech_text(decision_, is_english()));
            case DecisionKind::ward_notice:
                return is_ward_use() && is_about(fmt::format("ward:{}", event_)) &&
                       same(speech_["topic"], speech_["semanticKey"]) && has_priority(40) &&
                       says(ward_notice_speech_text(decision_, is_english()));
            case DecisionKind::advisor_notice:
                return is_about(fmt::format("resource:{}", text_of(decision_["windowKey"]))) && has_topic("resource") &&
                       says(advisor_notice_speech_text(decision_, is_english()));
            case DecisionKind::coach_notice:
                return decision_["speak"].as_bool() != false && says_its_own_text() && is_about(event_) &&
                       has_call_or_own_topic();
            case DecisionKind::lane_return:
                return speech_["queuePolicy"].as_text() == "lane_return" &&
                       is_about(fmt::format("lane_return:{}", event_)) && is_short_lived() &&
                       says(return_copy_text(text_of(decision_["targetRole"]), is_english() ? "en-US" : "zh-CN"));
        }
        // Reached for a kind without a case above; it has no rules to meet, and is refused.
        return false;
    }

    // The event is either exactly "companion:" plus the kind or begins with "companion-event:",
    // the kind and a colon. The fixed line's id and the words must both belong to that same kind.
    bool is_companion_line() const {
        const auto kind = decision_["kind"].as_text();
        if (!kind) return false;
        const std::string line = fmt::format("companion:{}", *kind);
        return (event_ == line || event_.starts_with(fmt::format("companion-event:{}:", *kind))) &&
               speech_["fixedLineId"].as_text() == line &&
               says(lookup_copy_text(line, is_english() ? "en-US" : "zh-CN"));
    }
    // The same conditions under which DecisionCopy::ward() agrees to speak.
    bool is_ward_use() const {
        constexpr std::int64_t control_ward = 2055;
        return decision_["itemId"].as_i64() == control_ward &&
               decision_["evidence"].as_text() == "inventory_decrease" &&
               decision_["placementConfirmed"].as_bool() == false &&
               decision_["wardLocationKnown"].as_bool() == false && permits_nothing();
    }
    bool has_call_or_own_topic() const {
        const Json& call = decision_["jungleCall"];
        if (!call.is_object()) return has_topic(event_);
        return has_topic("jungle") && has_priority(jungle_call_priority(text_of(call["call"])));
    }
    // Allows at most 13 s: observed at 100000, an expiry of 113000 passes and 113001 doesn't. The
    // order is tested before the unsigned subtraction, which would wrap otherwise. The latest
    // start must equal the expiry, which is stricter than may_start() in DecisionCopy.
    bool is_short_lived() const {
        constexpr std::uint64_t longest_ms = 13'000;
        const auto observed = decision_["observedAtMs"].as_u64(), expires = decision_["expiresAtMs"].as_u64();
        return observed && expires && *expires > *observed && *expires - *observed <= longest_ms &&
               same(decision_["startBeforeMs"], decision_["expiresAtMs"]);
    }

    // Members are initialised in this order, and it is needed: `decision_` is found through
    // `contract_`, and `event_` is read from `decision_`.
    const DecisionKind kind_;
    const SpeechContract contract_;
    const Json &context_, &decision_, &speech_;
    const std::string_view event_;
};

// Danger passes by: its warning is spoken once an episode, and not when two pressing lines have just been spoken.
void pass_danger_gates(Json& card, std::string_view status_kind, std::uint64_t now_ms) {
    const auto state = coach_voice_state().lock();
    // Comes before the test for urgency because "prepare" and "go" cards, which aren't urgent, are
    // what build up an episode. It also comes before the budget key is made, as it may put the
    // episode's number into the semantic key.
    track_danger_episode(state->danger_gate, card, status_kind, now_ms);
    if (std::as_const(card)["speech"]["urgent"].as_bool() != true) return;
    const auto key = voice_budget_key(card);
    if (!key) return;
    const auto reason = state->voice_budget.check_voice_budget(*key, now_ms, {.urgent = true}, {},
                                                               VoiceBudgetLedger::LineClass::ordinary);
    // Other reasons from the budget are ignored here. The reason is only noted beside the speech;
    // `enabled` isn't touched.
    if (reason == "urgent_budget") card.member("speech").set("suppressionReason", *reason);
}

}

void finalize_decision_speech(Json& card, std::string_view game_key, std::string_view role, std::uint64_t now_ms,
                              const StatusOrigin& status) {
    // The order is needed: the speech must exist before its key can show a danger warning. A
    // silenced card returns early, so it reaches neither the episode count nor the remembered
    // strategy.
    apply_voice_copy(card, {game_key, role, status.plan_id}, now_ms);
    if (apply_voice_availability(card)) return;
    if (status.kind) pass_danger_gates(card, *status.kind, now_ms);
    // Copied last, so that it holds the speech as the gates left it. If the strategy gave no line,
    // the copy has no receipt and same() refuses to match it later.
    if (std::as_const(card)["strategyDecision"].is_object()) coach_voice_state().lock()->last_strategy_decision = card;
}

bool is_voice_payload(DecisionKind kind, const Json& card) { return SpeechCheck(kind, card).holds(); }

// The receipt, the whole voice context and the time must all agree. A remembered speech without an
// expiry counts as expiring at 0 and never matches.
bool is_current_strategy_voice_payload(const Json& card, std::uint64_t now_ms) {
    const auto state = coach_voice_state().lock();
    const Json& last = state->last_strategy_decision;
    return same(last["speech"]["receiptId"], card["speech"]["receiptId"]) &&
           same(last["voiceContext"], card["voiceContext"]) &&
           now_ms < last["speech"]["expiresAtMs"].as_u64().value_or(0);
}

// Game and role are part of the key, so the same line in another match is budgeted apart. If any
// of the three is missing there is no key, and pass_danger_gates() then leaves the speech alone.
std::optional<std::string> voice_budget_key(const Json& card) {
    const std::string_view game_id = text_of(card["voiceContext"]["gameId"]),
                           role = text_of(card["voiceContext"]["role"]), key = text_of(card["speech"]["semanticKey"]);
    if (game_id.empty() || role.empty() || key.empty()) return {};
    return fmt::format("{}:{}:{}", game_id, role, key);
}

// One second plus 190 ms a character: 20 characters take 4800 ms. From 74 characters on, which
// would take 15060, the cap of 15000 holds.
std::uint64_t voice_read_duration_ms(const Json& notice) {
    return std::min<std::uint64_t>(1000 + 190 * count_characters(text_of(notice["text"])), 15'000);
}

// Gives 50 only to a level paragraph whose `speakBefore` is true outright; missing or false, it
// gets 35 like the rest.
std::uint64_t narration_paragraph_priority(const Json& paragraph) {
    return paragraph["kind"].as_text() == "level" && paragraph["speakBefore"].as_bool() == true ? 50 : 35;
}

}
