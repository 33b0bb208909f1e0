/*
 * Checks that a finalized card and the speech on it still belong together when the speech is about
 * to be used. `card_of` builds a valid card from a row of `decisions` and finalizes it, and
 * `is_voice_payload` must then accept it for its own kind alone. Further tests change one part of
 * such a card, or patch decision and speech alike to reach the rules of a single kind. The
 * strategy test relies on state shared by the whole process, which the fixture clears before each
 * test.
 */
#include "coach/speech/decision_speech.hpp"
#include <gtest/gtest.h>
#include <functional>
#include "coach/speech/coach_voice.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now = 1000;

struct DecisionSpeech : testing::Test {
    // `coach_voice_state()` outlives a test, so a strategy remembered by one would still be
    // current in the next.
    DecisionSpeech() { *coach_voice_state().lock() = {}; }
};

// `own` holds just the members peculiar to the kind, written without outer braces, because
// `card_of` places it inside an object with the common ones.
struct Decision {
    DecisionKind kind;
    const char *member, *own;
};
// The order counts: `SomeDecisionsHaveRulesOfTheirOwn` picks rows by position, such as 0 for the
// lane return, 2 for the jungle call and 7 for the companion. New rows belong at the end.
constexpr Decision decisions[] = {
    {DecisionKind::lane_return, "laneReturnDecision",
     R"("schemaVersion": "lane_return_decision_v1", "eventKey": "lane-return:1", "targetRole": "TOP")"},
    {DecisionKind::coach_notice, "coachNoticeDecision",
     R"("schemaVersion": "coach_notice_v1", "eventKey": "notice:r1:1", "kind": "custom", "text": "Ward now.")"},
    {DecisionKind::coach_notice, "coachNoticeDecision",
     R"("schemaVersion": "coach_notice_v1", "eventKey": "notice:j:1", "text": "Go.", "jungleCall": {"call": "gank"})"},
    {DecisionKind::advisor_notice, "advisorNoticeDecision",
     R"("schemaVersion": "advisor_notice_v1", "eventKey": "objective:a", "objective": "dragon", "leadSeconds": 35,
        "windowKey": "dragon:300")"},
    {DecisionKind::ward_notice, "wardNoticeDecision",
     R"("schemaVersion": "ward_notice_v1", "eventKey": "ward-use:1", "targetRole": "MID", "itemId": 2055,
        "evidence": "inventory_decrease", "placementConfirmed": false, "wardLocationKnown": false)"},
    {DecisionKind::equipment_notice, "equipmentNoticeDecision",
     R"("schemaVersion": "equipment_notice_v1", "eventKey": "item-purchase:1", "targetRole": "ADC")"},
    {DecisionKind::live_question, "liveQuestionDecision",
     R"("schemaVersion": "live_question_answer_v2", "eventKey": "live-question:1", "text": "Yes.")"},
    {DecisionKind::companion, "companionVoiceDecision",
     R"("schemaVersion": "companion_voice_event_v1", "eventKey": "companion-event:kill:1", "kind": "kill")"},
};

Json card_of(const Decision& decision, std::string_view locale) {
    // The times surround `now`: observed at 900, finalized at 1000, valid until 9000.
    Json card = parsed(fmt::format(R"({{"show": true, "locale": "{}", "{}": {{{}, "gameId": "7001", "role": "MID",
        "grantsActionPermission": false, "observedAtMs": 900, "expiresAtMs": 9000, "startBeforeMs": 9000}}}})",
                                   locale, decision.member, decision.own));
    finalize_decision_speech(card, "7001", "MID", now);
    return card;
}

TEST_F(DecisionSpeech, WhatIsSaidOfADecisionKeepsItsContract) {
    for (const Decision& decision : decisions)
        for (const char* locale : {"zh-CN", "en-US"}) {
            const Json card = card_of(decision, locale);
            // The loop takes `lane_return` for the last kind. One added after it in the enum would
            // go unchecked here.
            for (int kind = 0; kind <= static_cast<int>(DecisionKind::lane_return); ++kind)
                EXPECT_EQ(is_voice_payload(DecisionKind(kind), card), DecisionKind(kind) == decision.kind)
                    << card.to_text();
        }
}

TEST_F(DecisionSpeech, WhatAPageHasChangedIsNotSpoken) {
    using Change = std::function<void(Json & card, Json & decision, Json & speech)>;
    // Each change touches one place and leaves the rest valid, so a refusal can only come from
    // that place. The last one alters the decision but not the copy inside the speech, and the two
    // no longer agree.
    const Change changes[] = {
        [](Json&, Json&, Json& speech) { speech.set("text", "Something else"); },
        [](Json&, Json&, Json& speech) { speech.set("enabled", false); },
        [](Json&, Json&, Json& speech) { speech.set("urgent", true); },
        [](Json&, Json&, Json& speech) { speech.set("receiptId", "other"); },
        [](Json&, Json&, Json& speech) { speech.set("semanticKey", "other"); },
        [](Json&, Json&, Json& speech) { speech.set("expiresAtMs", 99'999); },
        [](Json&, Json&, Json& speech) { speech.erase("decision"); },
        [](Json& card, Json&, Json&) { card.member("voiceContext").set("gameId", "7002"); },
        [](Json& card, Json&, Json&) { card.erase("voiceContext"); },
        [](Json&, Json& decision, Json&) { decision.set("expiresAtMs", 99'999); },
    };
    for (const Decision& decision : decisions)
        for (const Change& change : changes) {
            // The card is built anew for each change, so that changes don't add up.
            Json card = card_of(decision, "en-US");
            change(card, card.member(decision.member), card.member("speech"));
            EXPECT_FALSE(is_voice_payload(decision.kind, card)) << card.to_text();
        }
}

TEST_F(DecisionSpeech, SomeDecisionsHaveRulesOfTheirOwn) {
    struct Case {
        std::size_t decision;
        const char* decision_patch;  // also in the speech's copy
        const char* speech_patch;
        bool holds;
    };
    // A lane return observed at 900 may last until 13,900, which is 13,000 ms, but not until
    // 13,901; one observed at 9000, just when it expires, is refused. An early `startBeforeMs` in
    // the speech matters to a coach notice only when it has a `sourceSentence`. A priority of 40
    // is wrong for the call "gank" and right for "ward".
    const Case cases[] = {
        {0, R"({"observedAtMs": 9000})", R"({"generatedAtMs": 9000})", false},
        {0, R"({"expiresAtMs": 13900, "startBeforeMs": 13900})",
         R"({"expiresAtMs": 13900, "sourceExpiresAtMs": 13900, "startBeforeMs": 13900})", true},
        {0, R"({"expiresAtMs": 13901, "startBeforeMs": 13901})",
         R"({"expiresAtMs": 13901, "sourceExpiresAtMs": 13901, "startBeforeMs": 13901})", false},
        {1, R"({"speak": false})", "{}", false},
        {1, R"({"speak": true})", "{}", true},
        {1, "{}", R"({"startBeforeMs": 5})", true},
        {1, R"({"sourceSentence": 1})", R"({"startBeforeMs": 5})", false},
        {2, "{}", R"({"priority": 40})", false},
        {2, R"({"jungleCall": {"call": "ward"}})", R"({"priority": 40})", true},
        {4, R"({"placementConfirmed": true})", "{}", false},
        {7, "{}", R"({"fixedLineId": "companion:win"})", false},
    };
    for (const Case& c : cases) {
        Json card = card_of(decisions[c.decision], "zh-CN");
        Json& decision = card.member(decisions[c.decision].member);
        // The patched decision is also copied into the speech. Without that, each row would be
        // refused because the copies differ, and the rule it is meant for would never be reached.
        decision = changed(decision, c.decision_patch);
        const Json copy = decision;
        Json& speech = card.member("speech");
        speech.set("decision", copy);
        // The speech's own patch comes after the copy, so it changes only what the row names.
        speech = changed(speech, c.speech_patch);
        EXPECT_EQ(is_voice_payload(decisions[c.decision].kind, card), c.holds) << c.decision_patch << c.speech_patch;
    }
}

// The number goes into the spoken text, so that strategies made with different numbers differ in
// what they say.
Json strategy(std::uint64_t at) {
    return parsed(fmt::format(R"({{"show": true, "trigger": "objective_strategy", "voiceObservedGameTime": 100,
        "voiceOpportunityKey": "x:dragon:300", "strategyDecision":
        {{"conclusion": "Take the dragon {}.", "fallback": "Leave.", "expiresAtGameTime": 110}}}})",
                              at));
}

TEST_F(DecisionSpeech, OnlyTheLastStrategyIsSpokenWhileItHolds) {
    Json card = strategy(1);
    // Finalizing a spoken strategy also records it as the current one, and the checks below
    // compare cards with that record.
    finalize_decision_speech(card, "7001", "MID", now, {.plan_id = "p"});
    EXPECT_EQ(card["speech"]["enabled"], Json(true)) << card.to_text();
    const std::uint64_t expires = std::as_const(card)["speech"]["expiresAtMs"].as_u64().value();
    // The expiry itself is excluded: the card is current one millisecond before it and no longer
    // at it.
    EXPECT_TRUE(is_current_strategy_voice_payload(card, expires - 1));
    EXPECT_FALSE(is_current_strategy_voice_payload(card, expires));
    EXPECT_FALSE(is_current_strategy_voice_payload(Json(), now));

    // A card without a strategy, or a silenced one, leaves it
    Json other = card_of(decisions[1], "en-US");
    // Building this card finalizes it, and that must not displace the strategy; its value isn't
    // needed.
    Json silenced = strategy(2);
    silenced.set("statusBubble", parsed(R"({"evidence": {"actionDecision": {"verdict": "danger"}}})"));
    finalize_decision_speech(silenced, "7001", "MID", now);
    EXPECT_EQ(std::as_const(silenced)["suppressed"], Json(true));
    EXPECT_TRUE(is_current_strategy_voice_payload(card, now));
    // A strategy that is spoken takes the place of the former one, even though it belongs to match
    // 7002, and the first card stops being current before its time is up.
    Json next = strategy(3);
    finalize_decision_speech(next, "7002", "MID", now);
    EXPECT_FALSE(is_current_strategy_voice_payload(card, now));
}

TEST_F(DecisionSpeech, KeysAndLengths) {
    // The key is game id, role and semantic key joined by colons: 7001, MID and "notice:r1:1". An
    // empty role gives no key at all.
    EXPECT_EQ(voice_budget_key(card_of(decisions[1], "en-US")), "7001:MID:notice:r1:1");
    EXPECT_EQ(
        voice_budget_key(parsed(R"({"voiceContext": {"gameId": "7", "role": ""}, "speech": {"semanticKey": "k"}})")),
        std::nullopt);
    // Without a text the duration is still 1000 ms. Three Chinese characters give 1570, which is
    // 1000 + 3 × 190.
    EXPECT_EQ(voice_read_duration_ms(Json()), 1000u);
    EXPECT_EQ(voice_read_duration_ms(Json::object({{"text", "龙来了"}})), 1570u);
    EXPECT_EQ(voice_read_duration_ms(Json::object({{"text", std::string(100, 'a')}})), 15'000u);
    // `speakBefore` raises the same kind of paragraph from 35 to 50.
    EXPECT_EQ(narration_paragraph_priority(parsed(R"({"kind": "level", "speakBefore": true})")), 50u);
    EXPECT_EQ(narration_paragraph_priority(parsed(R"({"kind": "level"})")), 35u);
}

}
}
