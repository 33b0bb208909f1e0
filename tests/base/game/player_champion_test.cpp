/*
 * Checks how a champion is recognised from a player's record, by number, by name or by the game's
 * internal name. Resolving gives one official spelling, while comparing uses a reduced key of
 * lower-case letters. A player's identity is the set of such keys, and matching looks a key up in
 * it.
 */
#include "base/game/player_champion.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(PlayerChampion, ResolvesTheChampionThatARecordNames) {
    struct Case {
        const char *record, *name;
    };
    // Number and name must agree: 103 is Ahri, so together with Annie the answer is empty rather
    // than a guess. A number that isn't whole is ignored and the name decides. An unknown name is
    // passed on as it stands, unless it consists of digits.
    const Case cases[] = {
        {R"({"championId": 103, "championName": "Ahri"})", "Ahri"},
        {R"({"championId": "62"})", "MonkeyKing"},
        {R"({"championId": 103, "championName": "Annie"})", ""},
        {R"({"championId": 103.5, "championName": "悟空"})", "MonkeyKing"},
        {R"({"championID": 2147483648})", ""},
        {R"({"championName": "4711"})", ""},
        {R"({"rawChampionName": "game_character_displayname_FiddleSticks"})", "Fiddlesticks"},
        {R"({"championName": "Newcomer"})", "Newcomer"},
        {R"({"name": "Wukong"})", ""},
        {R"("Annie")", "Annie"},
        {R"(null)", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(champion_name_of_player(parsed(c.record)), c.name) << c.record;
}

TEST(PlayerChampion, ComparesNamesInOneForm) {
    struct Case {
        const char *text, *key;
    };
    // Spaces, punctuation and the game's prefixes fall away. A name in Chinese characters leaves
    // an empty key, so it has to be resolved before it can be compared this way.
    const Case cases[] = {
        {" Lee Sin ", "leesin"},
        {"Kai'Sa", "kaisa"},
        {"Nunu & Willump", "nunuwillump"},
        {"game_character_displayname_Ahri", "ahri"},
        {"GameCharacterDisplayNameJinx", "jinx"},
        {"game_character_Jinx", "jinx"},
        {"安妮", ""},
        {"   ", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(normalize_champion_key(c.text), c.key) << c.text;
}

TEST(PlayerChampion, AnIdentityHoldsEachKeyOnce) {
    // Both names reduce to leesin, which must appear once, and the number under name adds nothing.
    const Json player =
        parsed(R"({"championName": "Lee Sin", "rawChampionName": "game_character_displayname_LeeSin", "name": 7})");
    EXPECT_THAT(champion_identity_from_json(player), testing::ElementsAre("leesin"));
    EXPECT_TRUE(player_matches_champion_key(player, "leesin"));
    // An empty key is what unreadable names reduce to. If it matched, they would fit any player.
    EXPECT_FALSE(player_matches_champion_key(player, ""));
    EXPECT_THAT(champion_identity_from_json(Json("Dr. Mundo")), testing::ElementsAre("drmundo"));
}

}
}
