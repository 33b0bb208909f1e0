/*
 * Checks how reviewed paragraphs and situation rules become opening books, which are rules with
 * one line in each branch. lesson wraps paragraphs in a card for Ahri against Zed and gives it to
 * build_opening_book, together with details keyed by paragraph id. opening_lessons does this for a
 * document with fallbacks, and build_situation_book gathers finished rules for one champion and
 * one role.
 */
#include "coach/reminders/packs/official_lessons.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json paragraph(std::string_view changes = "{}") {
    return changed(parsed(R"({"id": "p", "kind": "level", "levels": [2, 5], "text": "Hold back."})"), changes);
}
Json card(std::vector<Json> paragraphs) {
    return Json::object(
        {{"cardId", "ahri@3"}, {"champion", "Ahri"}, {"opponent", "Zed"}, {"paragraphs", std::move(paragraphs)}});
}
std::optional<Json> lesson(std::vector<Json> paragraphs, std::string_view details = "{}") {
    return build_opening_book(card(std::move(paragraphs)), {}, parsed(details));
}

TEST(OfficialLessons, AParagraphBecomesALine) {
    // The voice-only paragraph gives no branch but still counts as a sentence, so the one branch
    // below has sourceSentence 2 while its id ends in -1.
    const auto made = lesson({paragraph(R"({"voiceOnly": true})"), paragraph(R"({"voiceText": "Wait."})")},
                             R"({"p": {"speakBeforeLevel": 4, "original": "Hold back!"}})");
    ASSERT_TRUE(made);
    const std::string id((*made)["id"].as_text().value());
    EXPECT_EQ(id.size(), std::string("opening-book-").size() + 24);
    EXPECT_EQ((*made)["championBook"], parsed(R"({"ownChampion": "Ahri", "laneOpponent": "Zed"})"));
    EXPECT_EQ((*made)["teachingCardSource"], Json("Hold back!"));
    ASSERT_EQ((*made)["branches"].size(), 1u);
    // The voice text becomes text, and the written one becomes teachingSubtitle. Levels 2 to 5
    // give stageLevel 2 and lastStageLevel 5, and the line ends before level 5 + 1 = 6, which
    // stands both in the stat condition and in beforeLevel. The voice deadline 4 comes from
    // speakBeforeLevel in the details.
    EXPECT_EQ((*made)["branches"][0], changed(parsed(R"({
        "text": "Wait.", "enabled": true, "op": "and", "roles": ["MID"], "cooldownSec": 0, "maxPerGame": 1,
        "speak": true, "showText": true, "sourceText": "Hold back!", "teachingSubtitle": "Hold back.",
        "sourceSentence": 2, "teachingOrigin": "builtin_opening", "teachingSources": null, "teachingStage": null,
        "teachingVoiceDeadline": 4, "teachingMuteReason": null,
        "conditions": [{"kind": "reviewed_teaching", "team": "my", "position": "self", "compare": "gte"},
                       {"kind": "stat", "team": "my", "position": "self", "compare": "lt", "metric": "level", "value": 6}],
        "_reviewedOpening": {"minimumLevel": 1, "stageLevel": 2, "lastStageLevel": 5, "beforeLevel": 6,
                             "beforeTime": null, "requires": null, "speakBefore": null}})"),
                                              Json::object({{"id", id + "-1"}}).to_text()));
}

TEST(OfficialLessons, ATopicBelongsToTheLevelBeforeIt) {
    const auto made = lesson({paragraph(R"({"levels": [4, 6]})"), paragraph(R"({"kind": "topic"})"),
                              paragraph(R"({"kind": "topic", "minimumLevel": 5})")});
    ASSERT_TRUE(made);
    // The level paragraph starts at 4, so both topics get stage 4 - 1 = 3, whatever levels they
    // carry themselves, here 2 to 5. That stage is also their minimumLevel unless they bring one,
    // as the second topic does with 5.
    for (const int place : {1, 2}) EXPECT_EQ((*made)["branches"][place]["_reviewedOpening"]["stageLevel"], Json(3));
    EXPECT_EQ((*made)["branches"][1]["_reviewedOpening"]["minimumLevel"], Json(3));
    EXPECT_EQ((*made)["branches"][2]["_reviewedOpening"]["minimumLevel"], Json(5));
}

TEST(OfficialLessons, WhatIsNotWellFormedIsLeftOut) {
    // A voice text of 66 characters still makes a line; the case that adds one more a makes none.
    const std::string longest(66, 'a');
    struct Case {
        const char* name;
        std::string changes;
        bool is_made;
    };
    const Case cases[] = {
        {"as it should be", "{}", true},
        {"a level that nobody reaches", R"({"levels": [7, 19]})", false},
        {"another kind", R"({"kind": "joke"})", false},
        {"no text", R"({"text": " "})", false},
        {"a long voice", fmt::format(R"({{"voiceText": "{}"}})", longest), true},
        {"one that is too long", fmt::format(R"({{"voiceText": "{}a"}})", longest), false},
        {"a moment that no reminder can have", R"({"validUntilGameTime": 0})", false},
        {"nor this", R"({"validUntilGameTime": 14401})", false},
        {"the last one", R"({"validUntilGameTime": 14400})", true},
    };
    for (const Case& c : cases) EXPECT_EQ(lesson({paragraph(c.changes)}).has_value(), c.is_made) << c.name;
    // One paragraph like this makes a book, but 41 of them are too many.
    EXPECT_FALSE(lesson(std::vector<Json>(41, paragraph())));

    // The only paragraph of broken is refused for its time limit of 0. broken serves as the
    // document itself and as the second fallback, with whole between them, so the single lesson
    // below shows that a bad entry is skipped without losing the good one.
    const Json broken = Json::object({{"teachingQueue", card({paragraph(R"({"validUntilGameTime": 0})")})}}),
               whole = Json::object({{"teachingQueue", card({paragraph()})}, {"bookTitle", "Ahri"}});
    const auto all = opening_lessons(
        changed(broken, Json::object({{"bookOpeningFallbacks", Json::array({whole, broken})}}).to_text()));
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0]["name"], Json("Ahri"));
}

TEST(OfficialLessons, SituationsAreForOneRole) {
    const auto rule = [](std::string_view id, std::string_view role) {
        Json made = parsed(R"({"text": "Go.", "enabled": true, "cooldownSec": 0, "op": "and",
            "conditions": [{"kind": "opening_once", "team": "my", "position": "self", "compare": "gte"}]})");
        made.set("id", id);
        made.set("roles", Json::array({role}));
        return made;
    };
    const auto made = build_situation_book({}, Json::array({rule("a", "MID")}));
    EXPECT_FALSE(made) << "for nobody";
    const Json ahri = parsed(R"({"ownChampion": "Ahri"})");
    const auto book = build_situation_book(ahri, Json::array({rule("a", "JUNGLE"), rule("b", "JUNGLE")}));
    ASSERT_TRUE(book);
    // Sentences count from one, so the branch at index 1 has number 2.
    EXPECT_EQ((*book)["branches"][1]["sourceSentence"], Json(2));
    // The rules of a book must agree on their role, so JUNGLE with MID gives nothing. Agreement
    // isn't enough, though: a lone TOP rule gives no book either.
    EXPECT_FALSE(build_situation_book(ahri, Json::array({rule("a", "JUNGLE"), rule("b", "MID")})));
    EXPECT_FALSE(build_situation_book(ahri, Json::array({rule("a", "TOP")})));
}

}
}
