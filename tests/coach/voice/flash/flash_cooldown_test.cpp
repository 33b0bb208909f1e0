/*
 * Checks how long Flash is estimated to be gone, given the rune evidence at hand. The first test
 * hands bare player JSON straight to the estimator; the second stores usual runes in a FlashRoom,
 * reports a Flash and reads the resulting timer. The expected seconds follow 300 * 100 / (100 +
 * haste), rounded to the nearest: 18 haste gives 254.
 */
#include "coach/voice/flash/flash_cooldown.hpp"
#include <gtest/gtest.h>
#include "coach/voice/flash/flash_room.hpp"

namespace tarnivel::coach {
namespace {

FlashCooldown cooldown_of(const char* player, bool is_aram, const FlashRuneReference* reference) {
    // The estimator gets a pointer into match, so match has to stay alive until the result has
    // been returned by value.
    const LiveMatch match = live_match(Json::object({{"allPlayers", Json::array({parsed(player)})}}));
    return estimate_flash_cooldown(&match.players[0], is_aram, reference);
}

TEST(FlashCooldown, RestsOnTheBestEvidence) {
    const FlashRuneReference popular{"16.1", true, 60};
    // The two differ in the secondary tree alone: 8000 settles the haste at 0, while 8300 leaves
    // it open, so the popular page decides.
    constexpr const char *half_known = R"({"runes": {"keystone": {"id": 8112}, "primaryRuneTree": {"id": 8100},
                                                     "secondaryRuneTree": {"id": 8000}}})",
                         *maybe = R"({"runes": {"keystone": {"id": 8112}, "primaryRuneTree": {"id": 8100},
                                                "secondaryRuneTree": {"id": 8300}}})";
    struct Case {
        const char* player;
        bool is_aram;
        const char* expected;  // seconds, haste, known haste, source
    };
    // Haste from the popular page counts in the second figure but not in the third, which holds
    // what live data proves. In ARAM that page is left aside: 70 haste gives 176, and the 18 of a
    // selected 8347 makes it 88, so 159.6 becomes 160.
    const Case cases[] = {
        {"{}", false, "254 18 0 popular_rune_page"},
        {"{}", true, "176 70 70 unknown"},
        {half_known, false, "300 0 0 live_rune_trees"},
        {maybe, false, "254 18 0 popular_rune_page"},
        {R"({"fullRunes": {"generalRunes": [{"id": 8347}]}})", false, "254 18 18 live_selected_runes"},
        {R"({"fullRunes": {"generalRunes": [{"id": 8347}]}})", true, "160 88 88 live_selected_runes"},
        {R"({"runes": {"perkIds": [8112, 8126, 8138, 8135, 8304, 8345]}})", false, "300 0 0 live_selected_runes"},
    };
    for (const Case& c : cases) {
        const FlashCooldown cooldown = cooldown_of(c.player, c.is_aram, &popular);
        EXPECT_EQ(fmt::format("{} {} {} {}", cooldown.seconds, cooldown.summoner_haste, cooldown.known_summoner_haste,
                              cooldown.rune_source),
                  c.expected)
            << c.player;
    }
    EXPECT_EQ(estimate_flash_cooldown(nullptr, false, nullptr).seconds, 300U);
    // 10 haste: 300 / 1.10 is 272.7, rounded to 273.
    EXPECT_EQ(cooldown_of(R"({"items": [{"itemID": 3158}]})", false, nullptr).seconds, 273U) << "with his boots";
}

TEST(FlashCooldown, TakesUsualRunesOfThisLineUpOnly) {
    const Json good = parsed(R"({"role": "MID", "champion": "Ahri", "pickRate": 55.5, "sourcePatch": "16.1",
                                 "selectedRuneIds": [8112, 8126, 8138, 8135, 8304, 8347]})");
    struct Case {
        const char* changes;
        bool is_taken;
    };
    const Case cases[] = {
        {"{}", true},
        {R"({"champion": "狐狸"})", true},
        {R"({"champion": "Zed"})", false},
        {R"({"role": "mid"})", false},
        {R"({"pickRate": 0})", false},
        {R"({"pickRate": 101})", false},
        {R"({"sourcePatch": ""})", false},
        {R"({"selectedRuneIds": [8112, 8126, 8138, 8135, 8304, 8304]})", false},
        {R"({"selectedRuneIds": [8112, 8126, 8138, 8135, 8304, 8347, 8345]})", false},
    };
    for (const Case& c : cases) {
        FlashRoom room;
        const Json document = Json::object({{"references", Json::array({changed(good, c.changes)})}});
        // Another game's document is refused. For the current game the call returns true even when
        // the entry is left out, so the timer has to show whether it was taken.
        EXPECT_FALSE(room.state.store_flash_rune_references("7002", room.roster, document));
        EXPECT_TRUE(room.state.store_flash_rune_references("7001", room.roster, document));
        const Json timer = room.say("enemy mid no flash")["timer"];
        EXPECT_EQ(timer["runeSource"], Json(c.is_taken ? "popular_rune_page" : "unknown")) << c.changes;
        EXPECT_EQ(timer["cooldownSeconds"], Json(c.is_taken ? 254 : 300));

        // A new enemy in MID drops the stored runes at the next tick, but the running timer keeps
        // its estimate: one game second later 254 is 253.
        room.roster.set("MID", "Zed");
        room.tick(601);
        EXPECT_TRUE(room.state.rune_references.empty());
        EXPECT_EQ(room.running(), fmt::format("Ahri {}", c.is_taken ? 253 : 299));
    }
}

}
}
