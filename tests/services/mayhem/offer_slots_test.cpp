#include "services/mayhem/offer_slots.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

TEST(OfferSlots, StandForCardsThatCouldNotBeRead) {
    // The label counts from 1, so place 0 is #1. With three places, 3 is out of range, and a
    // slotIndex that is there but wrong is not replaced by offeredIndex. A number written as 1.0
    // is no place either.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"slotIndex":0})", "海克斯#1"},
        {R"({"offeredIndex":2})", "海克斯#3"},
        {R"({"slotIndex":3,"offeredIndex":0})", "none"},
        {R"({"slotIndex":-1})", "none"},
        {R"({"slotIndex":1.0})", "none"},
        {"{}", "none"},
    };
    for (const auto& [card, label] : cases) {
        const auto slot = augment_panel_slot(3, parse_json(card).value());
        EXPECT_EQ(slot ? slot->label : "none", label) << card;
    }
}

// Cards as "place:name", in their order
std::string names(const OfferSlots& slots) {
    std::string text;
    for (const MayhemOfferSlot& slot : slots) text += fmt::format("{}:{} ", slot.index, slot.label);
    return text;
}

TEST(OfferSlots, TrustsWhatWasMatchedAndWhatStaysBesideIt) {
    // In the second case three cards claim place 1: a match beats the unmatched D, and confidence
    // 0.9 beats 0.7, so C stays. Place 3 exists only when slotCount says 4. An unknown text is
    // kept if it is stable and stands beside a sure match; alone, or without being stable, it is
    // dropped.
    const std::pair<const char*, const char*> cases[] = {
        {R"({})", ""},
        {R"({"slots":[{"slotIndex":1,"matchState":"matched","matchedName":" B ","confidence":0.7},
                      {"slotIndex":1,"matchState":"matched","text":"C","confidence":0.9},
                      {"slotIndex":0,"text":"A"},{"slotIndex":1,"text":"D"}]})",
         "0:A 1:C "},
        {R"({"slots":[{"slotIndex":3,"matchState":"matched","text":"A"}]})", ""},
        {R"({"slotCount":4,"slots":[{"slotIndex":3,"matchState":"matched","text":"A"}]})", "3:A "},
        {R"({"slots":[{"slotIndex":"1","offeredIndex":1,"text":"A"}]})", ""},
        // A lone match that only the search for text found, beside a card that can't be matched: neither is
        // sure.
        {R"({"slots":[{"slotIndex":0,"matchState":"matched","text":"A","slotSource":"detector_fallback"},
                      {"slotIndex":1,"matchState":"unknown","text":"B","unknownTextStable":true}]})",
         ""},
        {R"({"slots":[{"slotIndex":0,"matchState":"matched","text":"A"},
                      {"slotIndex":1,"matchState":"unknown","text":"B","unknownTextStable":true},
                      {"slotIndex":2,"matchState":"unknown","text":"C"}]})",
         "0:A 1:B "},
        {R"({"slots":[{"slotIndex":1,"matchState":"unknown","text":"B","unknownTextStable":true}]})", ""},
        {R"({"slots":[{"slotIndex":1,"matchState":"matched","text":" ","matchedName":""}]})", ""},
    };
    for (const auto& [panel, expected] : cases)
        EXPECT_EQ(names(recognised_offer_slots(parsed(panel))), expected) << panel;
}

TEST(OfferSlots, AnOfferHasOneName) {
    const Json panel = parsed(R"({"slots":[{"slotIndex":0,"text":"a","matchedId":1203},
        {"slotIndex":1,"text":"b","matchedKey":"Key"},{"slotIndex":2,"text":" Some  Text "}]})");
    const OfferSlots slots = recognised_offer_slots(panel);
    // An id goes before a key and a key before the text, so card 0 is named by 1203 and not by
    // "a". Small letters and single spaces make differing readings of one text equal.
    EXPECT_EQ(offer_key("Ahri", slots, 3), "ahri|0:id:1203|1:key:key|2:text:some text");
    // The number of places is added only when it isn't the usual three.
    EXPECT_EQ(offer_key("Ahri", slots, 4), "ahri|0:id:1203|1:key:key|2:text:some text|slots:4");
}

TEST(OfferSlots, AnOldLookCountsAsGone) {
    const Json panel = parsed(R"({"panelStatus":"visible","updatedAt":1000,"slots":[{"slotIndex":0,"text":"a"}]})");
    // Exactly 3000 ms is still fresh; one more, at 4001, is too old.
    EXPECT_EQ(apply_panel_staleness(panel, 4000), panel);
    EXPECT_EQ(panel_status(apply_panel_staleness(panel, 4001)), "hidden");
    EXPECT_TRUE(recognised_offer_slots(apply_panel_staleness(panel, 4001)).empty());
    // Without a time the panel can't grow old, even at 99 seconds.
    EXPECT_EQ(apply_panel_staleness(changed(panel, R"({"updatedAt":null})"), 99'000)["panelStatus"], "visible");
}

TEST(OfferSlots, FindCardsThatNobodyCouldRead) {
    const Json panel = parsed(R"({"panelStatus":"visible","panelSlots":[
        {"slotIndex":2,"rawRect":{"x":0,"y":0,"width":9,"height":9}},
        {"slotIndex":1,"absoluteRect":{"x":0,"y":0,"width":0,"height":9},"rawRect":{"x":0,"y":0,"width":9,"height":9}},
        {"slotIndex":0,"absoluteRect":{"x":0,"y":0,"width":9,"height":9}},
        {"slotIndex":3,"absoluteRect":{"x":0,"y":0,"width":9,"height":9}}]})");
    EXPECT_EQ(names(display_slots(panel, {{.index = 0, .label = "A"}})), "0:A 2:海克斯#3 ");
    EXPECT_TRUE(unrecognised_panel_cards(changed(panel, R"({"panelStatus":"hidden"})"), {}).empty());
}

}
}
