/*
 * Checks how sets of blocked and missing gates select a variant of a status text. Recall and
 * readiness keys get a numbered suffix, and trade texts get a key that names the one gate held
 * responsible. Blocked gates are considered before missing ones, and among several the choice
 * follows the gate's rank, not its place in the list.
 */
#include "coach/context/status_variants.hpp"
#include <gtest/gtest.h>
#include <vector>

namespace tarnivel::coach {
namespace {

TEST(StatusVariants, WhatBlocksGoesBeforeWhatIsMissing) {
    using Gates = std::vector<std::string_view>;
    constexpr std::string_view recall = "role_status.recall.prepare.{role}.{lane}";
    constexpr std::string_view fight = "role_status.follow_fight.prepare.{role}.{lane}";
    struct Case {
        std::string_view base;
        Gates blocked, missing;
        char variant;
    };
    // A blocked safe_reset gives 2 even while wave_can_leave is missing, which alone would give 1.
    // With nothing blocked or missing, the last suffix is used: 3 for recall, 8 for the fight. Two
    // missing gates give the suffix of the stronger: self_resource turns 6 into 5.
    const Case cases[] = {
        {recall, {"wave_can_leave"}, {}, '0'},
        {recall, {"safe_reset"}, {"wave_can_leave"}, '2'},
        {recall, {}, {"wave_can_leave"}, '1'},
        {recall, {}, {}, '3'},
        {fight, {"local_numbers", "self_health"}, {}, '0'},
        {fight, {"safe_entry"}, {"self_health"}, '3'},
        {fight, {}, {"nearby_allies_ready", "self_resource"}, '5'},
        {fight, {}, {"nearby_allies_ready"}, '6'},
        {fight, {}, {}, '8'},
    };
    for (const Case& c : cases) {
        // The two functions share a signature, so the base text can pick which one is called.
        const auto key = (c.base == recall ? recall_variant_key : readiness_variant_key)(c.base, c.blocked, c.missing);
        EXPECT_EQ(key, fmt::format("{}.v{}", c.base, c.variant));
    }
    EXPECT_EQ(recall_variant_key("role_status.recall.go.{role}.{lane}", {}, {}), "") << "has no variants";
}

TEST(StatusVariants, TheGateThatWeighsMostNamesTheReason) {
    using Gates = std::vector<std::string_view>;
    struct Case {
        Gates blocked, missing;
        std::string_view gate, key;
    };
    // self_resource wins over wave_hp_mass although it is listed second, and the missing list is
    // ranked the same way. In the third case neither gate has a trade text, so no key results even
    // though the lists are not empty.
    const Case cases[] = {
        {{"wave_hp_mass", "self_resource"},
         {},
         "self_resource",
         "trade_copy.{role}.short_trade.blocked.self_resource.{lane}"},
        {{},
         {"self_health", "nearby_entrance_visibility"},
         "nearby_entrance_visibility",
         "trade_copy.{role}.short_trade.missing.nearby_entrance_visibility.{lane}"},
        {{"safe_entry"}, {"opponent_health"}, "", ""},
        {{}, {}, "", ""},
    };
    for (const Case& c : cases) {
        // An absent result is replaced by a default one, so "no key" can be compared as two empty
        // strings.
        const auto found = trade_copy_key(c.blocked, c.missing).value_or(TradeCopyKey());
        EXPECT_EQ(found.gate, c.gate);
        EXPECT_EQ(found.key, c.key);
    }
}

}
}
