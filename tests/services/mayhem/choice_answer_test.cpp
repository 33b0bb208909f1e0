/*
 * Checks how a backend answer is matched to the cards on offer and when it is good enough to use.
 * offer() gives three recognised cards, and grades() boils the result down to one mark for each
 * card, so a case is a pair of answer and short text. Further tests cover cards that weren't
 * recognised, answers without a grade for each card, and answers that don't fit the question that
 * was asked.
 */
#include "services/mayhem/choice_answer.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

// The ids are 1001 to 1003 from left to right. Only the first card has a key, so matching by key
// can succeed there alone.
OfferSlots offer() {
    return recognised_offer_slots(parsed(R"({"slots":[{"slotIndex":0,"text":"a","matchedId":1001,"matchedKey":"Aa"},
        {"slotIndex":1,"text":"b","matchedId":1002},{"slotIndex":2,"text":"c","matchedId":1003}]})"));
}

std::string grades(std::string_view answer, const OfferSlots& slots = offer()) {
    std::string text;
    const Json augments = build_current_augments(parsed(answer), slots);
    // Entries come back in the order of the cards, whatever the order of the answer. A dash stands
    // for a card without data, so "A-C" means that the middle one got nothing.
    for (const Json& entry : augments.items())
        text += entry["no_data"].as_bool() == true ? "-" : text_of(entry["grade"]);
    return text;
}

TEST(ChoiceAnswer, FindsTheCardThatAnEntryMeans) {
    // An id decides first: 9 is not on offer, and its place 1 doesn't save it. Without ids the
    // places count, from 0 if a 0 occurs (0 and 1 give "AB-"), else from 1 (1 and 3 give "A-C");
    // without places the order does. Keys match in any case, so "aA" finds "Aa". Once there are
    // recommendations, even a single empty one, card_footer_blocks is not consulted.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"recommendations":[{"id":1003,"grade":"C"},{"id":1001,"grade":"A"},{"id":1002,"grade":"B"}]})", "ABC"},
        // An id that stands twice says nothing; the places do, from 0 or from 1.
        {R"({"recommendations":[{"id":1001,"grade":"A","offered_index":1},{"id":1001,"grade":"X","offered_index":9}]})",
         "A--"},
        {R"({"recommendations":[{"grade":"A","offered_index":0},{"grade":"B","offered_index":1}]})", "AB-"},
        {R"({"recommendations":[{"grade":"A","offered_index":1},{"grade":"C","offered_index":3}]})", "A-C"},
        {R"({"recommendations":[{"grade":"A"},{"grade":"B"},{"grade":"C"}]})", "ABC"},
        {R"({"recommendations":[{"id":5,"augment_id":7,"grade":"A"}]})", "---"},
        {R"({"recommendations":[{"id":9,"grade":"A","offered_index":1}]})", "---"},
        {R"({"recommendations":[{"augment_key":"aA","grade":"A"},{"grade":"B"}]})", "AB-"},
        {R"({"recommendations":[{"augment_key":"other","grade":"A"}]})", "---"},
        {R"({"recommendations":[{}],"card_footer_blocks":[{"grade":"A"}]})", "---"},
        {R"({"card_footer_blocks":[{"grade":"A"}]})", "A--"},
        {"null", "---"},
    };
    for (const auto& [answer, expected] : cases) EXPECT_EQ(grades(answer), expected) << answer;
}

TEST(ChoiceAnswer, NeedsAnIdUnlessItIsTheOlderOne) {
    // This card was seen but has no matched id. A recommendation without an id is then not trusted
    // to mean it, while card_footer_blocks still goes by place.
    const OfferSlots unread = {{.index = 0, .label = "x"}};
    EXPECT_EQ(grades(R"({"recommendations":[{"grade":"A"}]})", unread), "-");
    EXPECT_EQ(grades(R"({"card_footer_blocks":[{"grade":"A"}]})", unread), "A");
    // A card that is expressly marked as unknown gets no grade even from card_footer_blocks, just
    // the entry for missing data.
    const OfferSlots unknown = {{.index = 0, .label = "x", .raw = parsed(R"({"matchState":"unknown"})")}};
    const Json entry = build_current_augments(parsed(R"({"card_footer_blocks":[{"grade":"A"}]})"), unknown)[0];
    EXPECT_EQ(entry, no_data_augment_entry(unknown[0]));
    EXPECT_EQ(entry["recognition_missing"], true);
}

TEST(ChoiceAnswer, IsKeptOnlyWithAGradeForEachCard) {
    const Json whole =
        parsed(R"({"recommendations":[{"id":1001,"grade":"A"},{"id":1002,"grade":"B"},{"id":1003,"grade":"C"}]})");
    EXPECT_TRUE(choice_is_actionable(whole, offer()));
    // An answer full of grades is still of no use when no cards are on offer.
    EXPECT_FALSE(choice_is_actionable(whole, {}));
    // One card without a grade, or marked no_data, spoils the whole answer although the other two
    // are fine.
    EXPECT_FALSE(choice_is_actionable(changed_at(whole, "/recommendations/1/grade", ""), offer()));
    EXPECT_FALSE(choice_is_actionable(changed_at(whole, "/recommendations/1/no_data", true), offer()));
}

TEST(ChoiceAnswer, TellsWhenTheBackendMeantAnotherQuestion) {
    const Json question = parsed(R"({"offered_augment_ids":[1001]})");
    const Json fits = parsed(R"({"schema_version":"mayhem_overlay_choice_v3","recommendations":[{"id":1001,
        "offered_index":1,"grade":"A","score":1,"reason":"","status":"ok","pick_rate":0.1,"synergy_ids":[]}]})");
    EXPECT_FALSE(needs_v2_compatibility(fits, question));
    // Marking an entry as no_data doesn't excuse an id that wasn't asked for: 7 is not among the
    // offered ids.
    const Json without_data =
        changed_at(changed_at(fits, "/recommendations/0/no_data", true), "/recommendations/0/id", 7);
    EXPECT_TRUE(needs_v2_compatibility(without_data, question));

    // Each case changes one place in an answer that fits, so that place alone must cause the
    // result. The index 0 fails because offered_index counts from 1 here, and a reason may be an
    // empty string but not missing its value.
    for (const auto& [place, value] :
         std::initializer_list<std::pair<const char*, Json>>{{"/schema_version", "mayhem_overlay_choice_v2"},
                                                             {"/recommendations/0/id", 1002},
                                                             {"/recommendations/0/offered_index", 0},
                                                             {"/recommendations/0/reason", {}},
                                                             {"/recommendations", Json::array()}})
        EXPECT_TRUE(needs_v2_compatibility(changed_at(fits, place, value), question)) << place;
}

}
}
