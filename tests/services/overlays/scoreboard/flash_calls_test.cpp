/*
 * Checks how calls of an enemy's flash are read from chat and how the enemies are put in the order
 * of the scoreboard. The chat is compared with an earlier reading, so that a line counts only when
 * it is new, and its text is matched against the names of the roster. The roster itself comes from
 * the live match and the lanes that are already known, and its positions tell which enemy stands
 * in a row.
 */
#include "services/overlays/scoreboard/flash_calls.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::overlays {
namespace {

using Lines = std::vector<std::string>;
using testing::ElementsAre;

// Ahri and Ahrima share "the Fox", so that name points to nobody. Lux is known to have no flash,
// while for Ahri it is left open.
const std::vector<ScoreboardRosterEntry> enemies{
    {.champion = "Zed", .aliases = {"Zed", "影流之主", "劫"}, .has_flash = true},
    {.champion = "Ahri", .aliases = {"Ahri", "the Fox"}},
    {.champion = "Ahrima", .aliases = {"Ahrim", "the Fox"}, .has_flash = true},
    {.champion = "Lee Sin", .aliases = {"Lee Sin"}, .has_flash = true},
    {.champion = "Lux", .aliases = {"Lux"}, .has_flash = false},
};
// The champions found, joined by commas in the order of their lines. An empty string means that no
// call was understood.
std::string named(const Lines& before, const Lines& now, std::size_t clicks = 1) {
    std::string names;
    for (const auto& enemy : find_flash_calls_in_chat(before, now, enemies, clicks))
        names += (names.empty() ? "" : ",") + enemy.champion;
    return names;
}

TEST(FlashCalls, AreUnderstoodAsPlayersWriteThem) {
    struct Case {
        const char *line, *named;
    };
    // The sender's own champion before the colon isn't the one called. "ahrimid" begins with both
    // "Ahri" and "Ahrim", and the longer name wins. Questions, "ready" and times such as 30s or
    // 3:20 are no calls, but a bare 3 after the word does no harm.
    const Case cases[] = {
        {"[12:34] Ally (Ahri): Zed flash", "Zed"},
        {"[12:34] Ally（阿狸）：影流之主 闪现", "Zed"},
        {"A: lee-sin - Flash!", "Lee Sin"},
        {"A: zed flash 3", "Zed"},
        {"A: ahrimid flash", "Ahrima"},
        {"A: the fox flash", ""},
        {"A: lux flash", ""},
        {"A: flashy zed", ""},
        {"A: flash", ""},
        {"A: zed flash?", ""},
        {"A: zed 有闪", ""},
        {"A: zed flash ready", ""},
        {"A: zed flash 30s", ""},
        {"A: zed flash 3:20", ""},
        {"İİİİ zed flash", ""},  // its small letters are longer
    };
    // The earlier reading isn't empty, so the line counts as new by comparison and not by the
    // rules for a first reading.
    for (const Case& c : cases) EXPECT_EQ(named({"[00:01] x: hi"}, {c.line}), c.named) << c.line;
}

TEST(FlashCalls, OnlyNewLinesCount) {
    EXPECT_EQ(named({"[01:10] A: hi"}, {"[01:10] A: hi", "[01:12] B: zed flash"}), "Zed");
    EXPECT_EQ(named({"A: zed flash"}, {"A: zed flash"}), "");
    EXPECT_EQ(named({"A: zed flash"}, {"A: zed flash", "A: Zed Flash"}), "Zed") << "said twice";
    const Lines stamped{"[03:01] x: ahri flash", "[03:02] y: zed flash", "[03:02] z: lee sin flash"};
    // Without an earlier reading only lines with the latest time count, here 03:02.
    EXPECT_EQ(named({}, stamped), "Zed,Lee Sin") << "of the last moment";
    const Lines plain{"x: ahri flash", "y: zed flash", "z: lee sin flash", "x: hi", "x: ho"};
    // Lines without times are limited by the number of clicks, and by four at most. Nine clicks
    // still leave out the first of the five lines.
    EXPECT_EQ(named({}, plain, 0), "");
    EXPECT_EQ(named({}, plain, 9), "Zed,Lee Sin") << "the last four";
}

TEST(ScoreboardRoster, StandsInTheOrderOfTheRows) {
    Json snapshot = parsed(R"({"activePlayer": {"summonerName": "me"}, "allPlayers": [
        {"summonerName": "me", "team": "ORDER", "championName": "Ahri", "position": "MIDDLE"},
        {"team": "CHAOS", "championName": "Jinx", "position": "BOTTOM"},
        {"team": "CHAOS", "championName": "Vi", "position": ""},
        {"team": "CHAOS", "championName": "Zed", "position": "middle",
         "summonerSpells": {"summonerSpellOne": {"displayName": "Flash"}}},
        {"team": "CHAOS", "championName": "Lulu", "position": "UTILITY"}]})");
    const auto roster = [&](std::string_view lanes = "{}") {
        std::string text;
        for (const auto& enemy : build_scoreboard_roster(live_match(snapshot), parsed(lanes)))
            text += fmt::format("{}{}{} ", enemy.position, enemy.champion, enemy.has_flash == true ? "+" : "");
        return text;
    };
    // TOP, JUNGLE, MID, ADC, SUPPORT is the order, and whoever has no position comes last. The
    // plus marks a known flash.
    EXPECT_EQ(roster(), "MIDZed+ ADCJinx SUPPORTLulu Vi ");
    // A known lane places Vi, whom the game gives no position. Garen isn't among the players, so
    // his lane adds nobody.
    EXPECT_EQ(roster(R"({"JUNGLE": {"championKey": "Vi"}, "TOP": "Garen"})"), "JUNGLEVi MIDZed+ ADCJinx SUPPORTLulu ");

    snapshot.set("activePlayer", {});
    EXPECT_EQ(roster(), "") << "whose enemies?";
    // Without the active player, the lane that names Zed shows which team is the enemy.
    EXPECT_EQ(roster(R"({"MID": "Zed"})"), "MIDZed+ ADCJinx SUPPORTLulu Vi ");
    snapshot = {};
    // With no players at all, the lanes alone make the roster, and a blank name is skipped.
    EXPECT_EQ(roster(R"({"MID": "Zed", "TOP": " "})"), "MIDZed ") << "the game tells of nobody yet";
}

// Rows count from 0, so 2 is MID. A row without a placed enemy gives null, and Vi, who has no
// position, isn't put there by guess.
TEST(ScoreboardRoster, ARowIsTheEnemyOfItsRole) {
    const std::vector<ScoreboardRosterEntry> known{
        {.champion = "Garen", .position = "TOP"}, {.champion = "Zed", .position = "MID"}, {.champion = "Vi"}};
    EXPECT_EQ(enemy_in_row(known, 2)->champion, "Zed");
    EXPECT_EQ(enemy_in_row(known, 1), nullptr) << "the jungler isn't placed, and nobody moves up";
}

}
}
