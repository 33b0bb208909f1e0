/*
 * Checks the words spoken for a card and the gates that silence them. `said_of` turns a card into
 * its speech for match 7001, role MID and plan p1 at time 1000, and the first three tests compare
 * text, key, priority and length, or expect silence. The others look up fixed lines in both
 * languages and follow warnings of danger. Those come last because they work on cards that already
 * have a speech or a verdict.
 */
#include "coach/speech/decision_copy.hpp"
#include <gtest/gtest.h>
#include "coach/speech/copy.hpp"
#include "coach/speech/danger_warnings.hpp"

namespace tarnivel::coach {
namespace {

// Cards below have to name this match and role to be spoken. With `now` at 1000, an `expiresAtMs`
// of 9000 leaves time and one of 1000 is already too late.
constexpr VoiceContext here{"7001", "MID", "p1"};
constexpr std::uint64_t now = 1000;

// Takes text so that each call starts from a new card, and also checks that "tts" is the same as
// "speech".
Json said_of(std::string_view text) {
    Json card = parse_json(text).value();
    card.set("show", true);
    apply_voice_copy(card, here, now);
    EXPECT_EQ(std::as_const(card)["speech"], std::as_const(card)["tts"]);
    return std::as_const(card)["speech"];
}

TEST(DecisionCopy, SpeaksEachKindOfDecisionInItsOwnWay) {
    struct Case {
        const char *card, *text, *key;
        int priority, duration;
    };
    // The keys show what counts as the same thing said twice. A lane return puts a prefix before
    // its event key, while a coach notice uses the event key as it is. The advisor notice and the
    // strategy both arrive at "resource:dragon:300", one from `windowKey` and the other from the
    // end of `voiceOpportunityKey`. Danger has the highest priority here, 90. The ten English
    // words take 3200 ms, which is 320 ms a word. A strategy is spoken as its conclusion followed
    // by its fallback.
    const Case cases[] = {
        {R"({"laneReturnDecision": {"schemaVersion": "lane_return_decision_v1", "gameId": "7001", "role": "MID",
             "expiresAtMs": 9000, "startBeforeMs": 9000, "eventKey": "lane-return:1", "targetRole": "TOP"}})",
         "那个讨厌的敌方上单，很快就要回线上了呢。", "lane_return:lane-return:1", 60, 4640},
        {R"({"locale": "en-US", "coachNoticeDecision": {"schemaVersion": "coach_notice_v1", "gameId": "7001",
             "role": "MID", "expiresAtMs": 9000, "kind": "custom", "eventKey": "notice:r1:1",
             "text": "one two three four five six seven eight nine ten"}})",
         "one two three four five six seven eight nine ten", "notice:r1:1", 40, 3200},
        {R"({"advisorNoticeDecision": {"schemaVersion": "advisor_notice_v1", "gameId": "7001", "role": "MID",
             "expiresAtMs": 9000, "eventKey": "objective:a", "windowKey": "dragon:300", "objective": "dragon",
             "leadSeconds": 35}})",
         "听到了吗？元素巨龙还有三十秒就要诞生了呀。", "resource:dragon:300", 60, 5330},
        {R"({"statusBubble": {"evidence": {"actionDecision": {"verdict": "danger", "expiresAtMs": 9000,
             "candidateAction": "gank"}}}})",
         "先别上。", "danger:engage_hold", 90, 1900},
        {R"({"trigger": "objective_strategy", "voiceObservedGameTime": 100, "voiceOpportunityKey": "x:dragon:300",
             "strategyDecision": {"conclusion": "去打龙。", "fallback": "不行就撤", "expiresAtGameTime": 110}})",
         "去打龙。不行就撤", "resource:dragon:300", 60, 1520},
    };
    for (const Case& c : cases) {
        const Json speech = said_of(c.card);
        EXPECT_EQ(speech["text"], Json(c.text));
        EXPECT_EQ(speech["semanticKey"], Json(c.key));
        EXPECT_EQ(speech["priority"], Json(c.priority)) << c.text;
        EXPECT_EQ(speech["estimatedDurationMs"], Json(c.duration)) << c.text;
    }
}

TEST(DecisionCopy, SpeaksAnswersAsLongAsTheyAreMade) {
    const auto is_spoken = [](std::size_t length) {
        Json card =
            parse_json(R"({"liveQuestionDecision": {"schemaVersion": "live_question_answer_v2", "gameId": "7001",
            "role": "MID", "eventKey": "live-question:lq-1-1", "grantsActionPermission": false, "startBeforeMs": 5000,
            "expiresAtMs": 9000}})")
                .value();
        // The text is put in after parsing, and the card is then written out again because
        // `said_of` parses text.
        card.member("liveQuestionDecision").set("text", std::string(length, 'x'));
        return said_of(card.to_text())["enabled"] == Json(true);
    };
    // An answer of 110 letters is still spoken and one of 111 isn't: a longer answer is left
    // silent as a whole, not cut short.
    EXPECT_TRUE(is_spoken(110));
    EXPECT_FALSE(is_spoken(111));
}

TEST(DecisionCopy, SaysNothingOfAnotherMatchOrTooLate) {
    // A silent speech has this single member, so the comparison also fails if a text or key is
    // left behind.
    const Json silent = Json::object({{"enabled", false}});
    // The first card matters most: its lane return can't be spoken, and the valid notice beside it
    // isn't used instead. Then come another match, a notice that expires exactly now, a countdown,
    // a danger verdict on a trade, and an empty card.
    for (const char* card : {
             R"({"laneReturnDecision": {"role": "TOP"}, "coachNoticeDecision": {"schemaVersion": "coach_notice_v1",
                 "gameId": "7001", "role": "MID", "expiresAtMs": 9000, "text": "a", "eventKey": "b"}})",
             R"({"coachNoticeDecision": {"schemaVersion": "coach_notice_v1", "gameId": "7002", "role": "MID",
                 "expiresAtMs": 9000, "text": "a", "eventKey": "b"}})",
             R"({"coachNoticeDecision": {"schemaVersion": "coach_notice_v1", "gameId": "7001", "role": "MID",
                 "expiresAtMs": 1000, "text": "a", "eventKey": "b"}})",
             R"({"countdownDecision": {"schemaVersion": "coach_resource_countdown_v1", "gameId": "7001", "role": "MID",
                 "planId": "p1", "expiresAtMs": 9000, "windowKey": "w", "objective": "dragon", "leadSeconds": 35}})",
             R"({"statusBubble": {"evidence": {"actionDecision": {"verdict": "danger", "expiresAtMs": 9000,
                 "candidateAction": "trade"}}}})",
             R"({})",
         })
        EXPECT_EQ(said_of(card), silent) << card;
}

TEST(VoiceCopy, KnowsItsLinesInBothLanguages) {
    // A key without a line gives an empty text, not an error, and so does an objective such as
    // "tower".
    EXPECT_EQ(lookup_copy_text("sighting:mid", "zh-CN"), "");
    EXPECT_EQ(resource_copy_text("baron", true), "Baron will spawn in 60 seconds.");
    EXPECT_EQ(resource_copy_text("tower", true), "");
    EXPECT_EQ(return_copy_text("JUNGLE", "en-US"), "Your opponent may be returning.");
    // The locale is compared exactly, so "en-us" finds nothing where "en-US" does.
    EXPECT_EQ(return_copy_text("JUNGLE", "en-us"), "");
    EXPECT_EQ(voice_warmup_texts("en-US").size(), 10u);
    // Both ways to a resource line have to give the same words, since the key is just "resource:"
    // with the objective added.
    for (std::string_view objective : {"dragon", "elder", "baron", "herald", "voidgrubs"})
        EXPECT_EQ(resource_copy_text(objective, true),
                  lookup_copy_text(fmt::format("resource:{}", objective), "en-US"));
    // Without an item name the Chinese line speaks of a key item in general. The English line at
    // the end does so even when the name is known.
    EXPECT_EQ(equipment_notice_speech_text(Json::object({{"targetRole", "ADC"}}), false),
              "对面AD新出了「一件关键装备」。");
    const Json notice = Json::object({{"targetRole", "MID"}, {"itemName", "中娅沙漏"}});
    EXPECT_EQ(equipment_notice_speech_text(notice, false), "对面中单新出了「中娅沙漏」。");
    EXPECT_EQ(equipment_notice_speech_text(notice, true), "The enemy mid laner just bought a key item.");
}

TEST(VoiceGates, WarningsOfDangerAreSilenced) {
    // The key's "danger:" prefix is enough to silence this card, although a coach notice is on it,
    // and its text is emptied too. The next card has no speech at all and is silenced by its
    // verdict.
    Json card =
        parse_json(R"({"text": "x", "speech": {"semanticKey": "danger:back_off"}, "coachNoticeDecision": {}})").value();
    EXPECT_TRUE(apply_voice_availability(card));
    EXPECT_EQ(std::as_const(card)["text"], Json(""));
    card = parse_json(R"({"statusBubble": {"evidence": {"actionDecision": {"verdict": "danger"}}}})").value();
    EXPECT_TRUE(apply_voice_availability(card));
    card = parse_json(R"({"reminderDecision": {}, "statusBubble": {"evidence": {"actionDecision":
        {"verdict": "danger"}}}})")
               .value();
    // The same verdict beside a reminder decision leaves the card alone.
    EXPECT_FALSE(apply_voice_availability(card));
}

TEST(VoiceGates, AWarningAfterSecondsOfReadinessIsANewEpisode) {
    DangerEpisodeState state;
    // Each step is a new card that expires one millisecond after it was observed, so whatever
    // connects the steps is kept in `state`. The returned key shows whether an episode number was
    // added.
    auto see = [&](std::string_view verdict, std::uint64_t at) {
        Json card = Json::object({{"speech", Json::object({{"urgent", true}, {"semanticKey", "danger:x"}})}});
        card.member("statusBubble")
            .member("evidence")
            .set("actionDecision", Json::object({{"verdict", verdict},
                                                 {"candidateAction", "gank"},
                                                 {"observedAtMs", at},
                                                 {"expiresAtMs", at + 1}}));
        track_danger_episode(state, card, verdict, at);
        return std::string(std::as_const(card)["speech"]["semanticKey"].as_text().value());
    };
    // Readiness lasts from 10,000 to 13,000 with no gap above 1500 ms, which makes it sustained.
    // The danger at 14,500 comes 1500 ms after the last of these and opens episode 1.
    for (std::uint64_t at : {10'000, 11'000, 12'500, 13'000}) see("prepare", at);
    EXPECT_TRUE(state.sustained);
    EXPECT_EQ(see("danger", 14'500), "danger:x:native_episode:1");
    for (std::uint64_t at : {20'000, 21'500, 23'000}) see("go", at);
    // Readiness was sustained again up to 23,000, but this danger comes 1501 ms later, one
    // millisecond beyond the gap accepted above, so the number stays at 1.
    EXPECT_EQ(see("danger", 24'501), "danger:x:native_episode:1") << "too long ago";
}

}
}
