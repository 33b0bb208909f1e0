/*
 * Checks the panel about the lane opponent's skills and items, and the merging of an older panel
 * with a newer one. match() builds the game around one or two other players, and panel() asks for
 * it in a given role. Unless exactly one opponent fits the role in a game of the expected kind,
 * the same bare answer must come back.
 */
#include "coach/guidance/enemy_skill_panel.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// The braces are doubled for fmt. Without a second player an empty object takes the place, and it
// must not be taken for an opponent.
Json match(std::string_view opponent, std::string_view other = "{}") {
    return parsed(fmt::format(
        R"({{"gameData": {{"mapNumber": 11, "gameMode": "CLASSIC", "gameTime": 600}}, "activePlayer": {{"riotId": "Me#1"}},
             "allPlayers": [{{"riotId": "Me#1", "team": "ORDER", "championName": "Lux", "position": "MIDDLE"}}, {}, {}]}})",
        opponent, other));
}

Json panel(const Json& snapshot, std::string_view role = "MID") {
    const Json context = Json::object();
    // A label that isn't known becomes the unknown role, so "mid" in small letters finds nobody.
    const MatchRole own = is_match_role_label(role) ? match_role_named(role) : MatchRole::unknown;
    return build_enemy_skill_panel({read_live_match(snapshot), context, own, 600, 1000, "7"}, "16.15");
}

// Level 18 is the highest accepted, as 19 is refused below. The item with id 0 has to vanish from
// the list.
constexpr const char* ahri = R"({"team": "CHAOS", "championName": "Ahri", "position": "MIDDLE", "level": 18,
    "items": [{"itemID": 1056, "count": 2}, {"itemID": 0}]})";

TEST(EnemySkillPanel, ShowsTheOneOpponent) {
    const Json shown = panel(match(ahri));
    EXPECT_EQ(shown["available"], Json(true));
    EXPECT_EQ(shown["championKey"], Json("ahri"));
    EXPECT_EQ(shown["items"], parsed(R"([{"id": 1056, "count": 2}])"));
    EXPECT_EQ(shown["skillEstimates"]["entries"].size(), 4u);

    // An unreadable item makes the whole list null, since an empty one would claim that he owns
    // nothing. The panel itself stays available.
    const Json odd = panel(match(changed(parsed(ahri), R"({"items": [{"itemID": "?"}]})").to_text()));
    EXPECT_EQ(odd["available"], Json(true));
    EXPECT_TRUE(odd["items"].is_null());
}

TEST(EnemySkillPanel, SaysNothingOfWhoCannotBeTold) {
    // Names neither role nor champion, so nothing of a doubtful opponent leaks out.
    const Json nothing = parsed(R"({"schemaVersion": "enemy_skill_context_v1", "available": false, "observedAtMs": 1000,
        "grantsActionPermission": false})");
    EXPECT_EQ(panel(match(ahri, ahri)), nothing) << "two of them";
    EXPECT_EQ(panel(match(ahri), "TOP"), nothing);
    EXPECT_EQ(panel(match(ahri), "mid"), nothing);
    EXPECT_EQ(panel(match(changed(parsed(ahri), R"({"level": 19})").to_text())), nothing);
    EXPECT_EQ(panel(changed(match(ahri), R"({"gameData": {"mapNumber": 12, "gameMode": "CLASSIC", "gameTime": 1}})")),
              nothing);
}

TEST(EnemySkillPanel, DoesNotGoBackInTime) {
    const auto at = [](double time, int observed) {
        return parsed(fmt::format(R"({{"available": true, "gameId": "7", "role": "MID", "championKey": "ahri",
            "gameTime": {}, "observedAtMs": {}}})",
                                  time, observed));
    };
    // Only a later game time replaces what is there. At the same time the first one stays, though
    // the second was observed later.
    EXPECT_EQ(merge_enemy_skill_context(at(10, 1), at(9, 2)), at(10, 1));
    EXPECT_EQ(merge_enemy_skill_context(at(10, 1), at(10, 2)), at(10, 1));
    EXPECT_EQ(merge_enemy_skill_context(at(10, 1), at(11, 2)), at(11, 2));
    // Another gameId wins even with an earlier time, 9 against 10, because times of different
    // games can't be compared.
    const Json other = changed(at(9, 2), R"({"gameId": "8"})");
    EXPECT_EQ(merge_enemy_skill_context(at(10, 1), other), other);
}

}
}
