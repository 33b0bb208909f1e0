/*
 * Cooldown estimates are checked here from a champion's name to the seconds shown for each skill.
 * A test builds a player, puts him into a match alone and compares the ranges as one string.
 * Ranks, ability haste and runes are known only for the local player, so without an OwnState the
 * estimates have to span what is possible. Where the haste or the version is in doubt, they must
 * be null instead of a guess.
 */
#include "coach/facts/skills.hpp"
#include <gtest/gtest.h>
#include "base/game/item_haste.hpp"

namespace tarnivel::coach {
namespace {

LivePlayer champion(std::string key, std::initializer_list<std::uint64_t> items = {}) {
    // The empty vector says that the player has no items. Left unset, the items are unknown, and
    // then no time can be given.
    LivePlayer player{.champion = std::move(key), .level = 8, .items = std::vector<LiveItem>()};
    for (const std::uint64_t id : items) player.items->push_back({.id = id});
    return player;
}

// Of the local player where the game tells more
Json estimates(const LivePlayer& player, const std::optional<OwnState>& own = {}, GameMode mode = GameMode::classic) {
    LiveMatch match{.mode = mode, .players = {player}};
    if (own) match.own = *own;
    // The own state belongs to a place in players, so both are set together.
    if (own) match.own_place = 0;
    return estimate_skill_cooldowns(match.players[0], match, true);
}
std::string times(const Json& estimates) {
    std::string text;
    for (const Json& entry : estimates["entries"].items()) text += entry["estimatedAfterUseSecondsRange"].to_text();
    return text;
}

TEST(Skills, FindAChampionByItsNames) {
    // Other names lead to the same key, while an unknown or empty name gives null.
    const std::pair<const char*, Json> cases[] = {
        {"monkeyking", "MonkeyKing"}, {"wukong", "MonkeyKing"}, {"nunuwillump", "Nunu"}, {"nobody", {}}, {"", {}}};
    for (const auto& [name, key] : cases) EXPECT_EQ(skills_of_champion(name)["key"], key) << name;
}

// Estimates need haste, and that only counts when both documents are of one version.
TEST(Skills, AreOfTheVersionOfTheItemsHaste) { EXPECT_EQ(skill_catalog_version(), item_haste_catalog_version()); }

TEST(Skills, TakeAsLongAsTheirRankAndTheHasteAllow) {
    // The ranks are 2, not learned, unknown and one that can't be. Rank 0 gives null, and the last
    // two fall back to the full range. With 20 haste the last skill takes 80 / 1.2 = 67 to 120 /
    // 1.2 = 100 seconds.
    const OwnState own{.ability_haste = 20, .ranks = {2, 0, {}, 9}};
    EXPECT_EQ(times(estimates(champion("aatrox"))), "[6.0,14.0][12.0,20.0][5.0,9.0][80.0,120.0]");
    EXPECT_EQ(times(estimates(champion("aatrox"), own)), "[10.0,10.0]null[4.0,8.0][67.0,100.0]");
    EXPECT_EQ(times(estimates(champion("yuumi"))), "[7.0,7.0]null[10.0,10.0][100.0,120.0]");
    // This item shortens the last skill more than the others: 80 / 1.35 = 59, but 14 seconds only
    // become 12.
    EXPECT_EQ(times(estimates(champion("aatrox", {3118}))), "[5.0,12.0][10.0,17.0][4.0,8.0][59.0,89.0]");
    const LivePlayer with_hidden_items{.champion = "aatrox"};
    for (const LivePlayer& unknown : {champion("aatrox", {999999}), with_hidden_items, champion("")})
        EXPECT_EQ(times(estimates(unknown)), "nullnullnullnull");
}

TEST(Skills, AddUpHasteFromItemsRunesAndTheMode) {
    OwnState own{.rune_ids = std::vector<std::uint64_t>{8347, 8210, 5007}};
    const LivePlayer ahri = champion("ahri", {3158, 3161});
    const Json haste = estimates(ahri, own, GameMode::aram)["haste"];
    // A basic skill gets 28 + 25 = 53, the ult just the 28.
    const std::pair<const char*, Json> expected[] = {
        {"ordinary", 28.0},      {"basicBonus", 25.0},           {"skill", 53.0}, {"ult", 28.0}, {"spell", 98.0},
        {"runesObserved", true}, {"observedAbilityHaste", false}};
    for (const auto& [name, value] : expected) EXPECT_EQ(haste[name], value) << name;

    own.ability_haste = 2500;
    // The impossible value is dropped for the sum of items and runes. It is 28 in this mode too,
    // so ARAM added nothing to it above.
    EXPECT_EQ(estimates(ahri, own)["haste"]["ordinary"], Json(28.0)) << "what can't be doesn't count";
}

TEST(Skills, OfAnotherVersionHaveNoTimes) {
    const std::string version(skill_catalog_version());
    // Without its last part the version still matches.
    EXPECT_TRUE(are_skills_of(version.substr(0, version.rfind('.'))));
    EXPECT_FALSE(are_skills_of("16.1") || are_skills_of(std::nullopt));
    const LiveMatch match{.players = {champion("aatrox")}};
    // The false withholds times and image, but the champion is still named.
    const Json unknown = estimate_skill_cooldowns(match.players[0], match, false);
    EXPECT_EQ(times(unknown), "nullnullnullnull");
    EXPECT_EQ(unknown["championKey"], Json("Aatrox"));
    EXPECT_EQ(unknown["entries"][0]["image"], Json());
}

}
}
