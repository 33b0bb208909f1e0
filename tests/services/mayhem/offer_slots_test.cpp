#include "services/mayhem/offer_slots.hpp"
#include <gtest/gtest.h>

namespace tarnivel::mayhem {
namespace {

TEST(OfferSlots, StandForCardsThatCouldNotBeRead) {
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

}
}
