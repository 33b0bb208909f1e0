/*
 * Checks what is said about the augments on offer and about the player's last death. An offer is
 * read from the overlay's data only if it is complete and belongs to the given moment, and its
 * cards are then known by slots counted from 0. A reply that chooses slots is checked against the
 * number of cards, and the chosen slots are put into words. The killer comes from the match's
 * events instead.
 */
#include "coach/questions/mayhem_answers.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// The four numbers differ, so mixing up two of them would show. In the JSON below, 3, 2, 5 and 4
// are the generations of identity, runtime, source and refresh.
constexpr MayhemMoment moment{.identity = 3, .session = 2, .platform = 5, .data = 4};

struct MayhemAnswers : testing::Test {
    std::optional<MayhemOffer> read(std::string_view locale = "en-US") const {
        return read_mayhem_offer(data, moment, locale);
    }

    // The cards are out of order and give their ids as a number, a string and an augment_id, and
    // all three have to be read. Goliath comes first here but is slot 1 by its offeredIndex.
    Json data = parsed(R"({"presentation": "overlay_mayhem_augments", "slotCount": 3,
        "runtime": {"panelVisible": true, "panelStatus": "visible", "mayhemIdentityGeneration": 3,
            "mayhemRuntimeGeneration": 2, "mayhemSourceGeneration": 5,
            "deliveryDiagnostic": {"schemaVersion": "mayhem_overlay_delivery_key_v1", "mayhemRuntimeGeneration": 2,
                                   "refreshGeneration": 4, "publishSeq": 9}},
        "currentAugments": [{"offeredIndex": 1, "id": 12, "name": "大力", "name_en": "Goliath"},
                            {"offeredIndex": 0, "id": "11", "name": "敏捷", "name_en": "Deft"},
                            {"offeredIndex": 2, "augment_id": 13, "name": "飞刀", "name_en": "Flying Daggers"}]})");
};

TEST_F(MayhemAnswers, NameTheBestAugment) {
    const auto offer = read();
    ASSERT_TRUE(offer);
    EXPECT_EQ(offer->publish_seq, 9u);
    EXPECT_EQ(mayhem_pick_text(*offer, {1}, "en-US"), "I'd pick Goliath.");
    EXPECT_EQ(mayhem_pick_text(*offer, {0, 2}, "en-US"), "Deft and Flying Daggers are tied.");
    EXPECT_EQ(mayhem_pick_text(*read("zh-CN"), {1}, "zh-CN"), "这三张里优先选大力。");
    MayhemOffer long_names = *offer;
    // A name of 90 letters is too long to say, so both tied cards are called by their sides: slot
    // 0 is left and slot 2 right.
    long_names.augments[0].name = std::string(90, 'x');
    EXPECT_EQ(mayhem_pick_text(long_names, {0, 2}, "en-US"), "Left and Right are tied.");
}

TEST_F(MayhemAnswers, NeedAllCardsOfThisMoment) {
    for (const char* changes :
         {R"({"presentation": "overlay_mayhem_heroes"})", R"({"currentAugments": []})", R"({"runtime": null})"}) {
        // Put back after each round, or the first change would still refuse the offer when the
        // later ones are tried.
        const Json before = data;
        data = changed(data, changes);
        EXPECT_FALSE(read()) << changes;
        data = before;
    }
    // One card with an unknown status spoils the whole offer, while cards without a status, as in
    // the other tests, are accepted.
    data.member("currentAugments").item(0).set("status", "unknown");
    EXPECT_FALSE(read()) << "one isn't rated";
    data.member("currentAugments").item(0).set("status", "good");
    EXPECT_TRUE(read());
    data.member("runtime").set("refreshing", true);
    EXPECT_FALSE(read());
}

TEST_F(MayhemAnswers, CheckTheOverlaysWord) {
    const auto choice = [](const char* reply) { return read_mayhem_choice(parsed(reply), 3); };
    EXPECT_EQ(choice(R"({"slots": [2, 0]})"), (std::vector<std::size_t>{0, 2}));
    // With three cards the slots are 0 to 2, so 3 is out of range. A slot named twice or a string
    // in place of a list is refused as well, not mended.
    for (const char* wrong :
         {R"({"slots": [3]})", R"({"slots": [1, 1]})", R"({"slots": "1"})", R"({"slots": [0, 1, 2, 0]})"})
        EXPECT_FALSE(choice(wrong)) << wrong;
}

TEST_F(MayhemAnswers, KnowTheKiller) {
    Json snapshot = parsed(R"({"gameData": {"gameTime": 200.0}, "activePlayer": {"riotId": "Me#1"},
        "allPlayers": [{"riotId": "Me#1", "riotIdGameName": "Me", "team": "ORDER", "championName": "Ahri"},
                       {"riotId": "They#1", "riotIdGameName": "They", "team": "CHAOS", "championName": "Zed",
                        "rawChampionName": "game_character_displayname_Zed"}],
        "events": {"Events": []}})");
    EXPECT_EQ(mayhem_killer_text(live_match(snapshot), "en-US"), "I haven't seen you die recently.");
    const auto dies_by = [&](const char* killer) {
        // Each call replaces the events by this one death, 10 s before the game time of 200, so it
        // counts as recent.
        snapshot.set("events", Json::object({{"Events", Json::array({Json::object({{"EventID", 1},
                                                                                   {"EventName", "ChampionKill"},
                                                                                   {"EventTime", 190.0},
                                                                                   {"KillerName", killer},
                                                                                   {"VictimName", "Me"}})})}}));
        return mayhem_killer_text(live_match(snapshot), "en-US");
    };
    EXPECT_EQ(dies_by("They"), "Zed killed you.");
    // This name is nobody's in allPlayers, so the death is told without a killer, whereas They is
    // found there and told as Zed.
    EXPECT_EQ(dies_by("Turret_T2_C"), "I saw you die, but couldn't identify the killer.");
}

}
}
