#include "coach/facts/skills.hpp"
#include <gtest/gtest.h>
#include "base/game/item_haste.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json estimates(const char* player, const char* active_player = "null", const char* game_data = "{}") {
    return estimate_skill_cooldowns(parsed(player), parsed(active_player), parsed(game_data), true);
}
std::string times(const Json& estimates) {
    std::string text;
    for (const Json& entry : estimates["entries"].items()) text += entry["estimatedAfterUseSecondsRange"].to_text();
    return text;
}

TEST(Skills, FindAChampionByTheFirstNameThatIsGiven) {
    const std::pair<const char*, Json> cases[] = {
        {R"({"championId":266})", "Aatrox"},
        {R"({"championKey":" ","championId":null,"championName":"Wukong"})", "MonkeyKing"},
        {R"({"rawChampionName":"game_character_displayname_MonkeyKing"})", "MonkeyKing"},
        {R"({"championName":"Nunu & Willump"})", "Nunu"},
        {R"({"championKey":true,"championName":"Aatrox"})", {}},
        {R"({"championKey":"Nobody","championName":"Aatrox"})", {}},
        {"{}", {}},
    };
    for (const auto& [player, key] : cases) EXPECT_EQ(skill_champion_key(parsed(player))["key"], key) << player;
}

// Estimates need haste, and that only counts when both documents are of one version.
TEST(Skills, AreOfTheVersionOfTheItemsHaste) { EXPECT_EQ(skill_catalog_version(), item_haste_catalog_version()); }

TEST(Skills, TakeAsLongAsTheirRankAndTheHasteAllow) {
    const struct {
        const char *player, *active_player, *expected;
    } cases[] = {
        {R"({"championKey":"Aatrox","items":[]})", "null", "[6.0,14.0][12.0,20.0][5.0,9.0][80.0,120.0]"},
        {R"({"championKey":"Aatrox","items":[]})",
         R"({"championStats":{"abilityHaste":20},"abilities":{"Q":{"abilityLevel":2},"W":{"abilityLevel":0},"R":{"abilityLevel":9}}})",
         "[10.0,10.0]null[4.0,8.0][67.0,100.0]"},
        {R"({"championKey":"Yuumi","items":[]})", "null", "[7.0,7.0]null[10.0,10.0][100.0,120.0]"},
        {R"({"championKey":"Aatrox","items":[{"itemID":3118}]})", "null", "[5.0,12.0][10.0,17.0][4.0,8.0][59.0,89.0]"},
        {R"({"championKey":"Aatrox","items":[{"itemID":999999}]})", "null", "nullnullnullnull"},
        {R"({"championKey":"Aatrox"})", "null", "nullnullnullnull"},
        {R"({"items":[]})", "null", "nullnullnullnull"},
    };
    for (const auto& c : cases) EXPECT_EQ(times(estimates(c.player, c.active_player)), c.expected) << c.player;
}

TEST(Skills, AddUpHasteFromItemsRunesAndTheMode) {
    const char* runes = R"({"championKey":"Ahri","level":8,"items":[{"itemID":3158},{"itemID":3161}],
        "fullRunes":{"generalRunes":[{"id":8347},{"id":8347},{"id":8210}],"statRunes":[{"id":5007}]}})";
    const Json haste = estimates(runes, "null", R"({"gameMode":"ARAM"})")["haste"];
    const std::pair<const char*, Json> expected[] = {
        {"ordinary", 28.0},      {"basicBonus", 25.0},           {"skill", 53.0}, {"ult", 28.0}, {"spell", 98.0},
        {"runesObserved", true}, {"observedAbilityHaste", false}};
    for (const auto& [name, value] : expected) EXPECT_EQ(haste[name], value) << name;

    const Json told = estimates(runes, R"({"championStats":{"abilityHaste":2500}})")["haste"];
    EXPECT_EQ(told["ordinary"], Json(28.0));  // what can't be doesn't count
}

TEST(Skills, OfAnotherVersionHaveNoTimes) {
    const Json player = parsed(R"({"championKey":"Aatrox","items":[]})");
    const std::string version(skill_catalog_version()), patch = version.substr(0, version.rfind('.'));
    EXPECT_EQ(player_skill_estimates(player, {}, patch)["patchVerified"], Json(true));
    for (const auto& other : {std::optional<std::string_view>(), std::optional<std::string_view>("16.1")}) {
        const Json unknown = player_skill_estimates(player, {}, other);
        EXPECT_EQ(times(unknown), "nullnullnullnull");
        EXPECT_EQ(unknown["championKey"], Json("Aatrox"));
        EXPECT_EQ(unknown["entries"][0]["image"], Json());
    }
}

}
}
