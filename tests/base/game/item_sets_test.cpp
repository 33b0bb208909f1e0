/*
 * Compares item sets through a fingerprint of their blocks, so that sets which offer the same
 * items in the same order count as equal.
 */
#include "base/game/item_sets.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(ItemSets, AreComparedByWhatTheyOffer) {
    const char* const ours =
        R"({"title":"x","blocks":[{"type":"Start","items":[{"id":"1055","count":1},{"id":"2003"}]}]})";
    // The title is ignored, spaces around the type are trimmed, and a count that is missing, 0 or
    // the text "1" equals 1. The order of the items matters.
    const std::pair<const char*, bool> others[] = {
        {R"({"blocks":[{"type":" Start ","hideIfSummonerSpell":"","items":[{"id":"1055","count":"1"},
            {"id":"2003","count":0}]}]})",
         true},
        {R"({"blocks":[{"type":"Start","items":[{"id":"2003"},{"id":"1055"}]}]})", false},
        {R"({"blocks":[{"type":"Start","items":[{"id":"1055"},{"id":"2003","count":2}]}]})", false},
        {R"({"blocks":[{"type":"Start"}]})", false},
        {"{}", false},
    };
    for (const auto& [other, equal] : others)
        EXPECT_EQ(item_set_block_fingerprint(parsed(ours)) == item_set_block_fingerprint(parsed(other)), equal)
            << other;
}

}
}
