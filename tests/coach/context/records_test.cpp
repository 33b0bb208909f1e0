/*
 * Checks the builders that turn match data into JSON records: who a name belongs to, what an
 * objective is and when it comes, which quest tasks are active, and which runes each side carries.
 * Each test feeds small literal inputs and compares single fields or the whole serialized text.
 * Much of it concerns incomplete input, which must give a list of missing fields, a null or a
 * shorter list.
 */
#include <gtest/gtest.h>
#include "coach/context/identity.hpp"
#include "coach/context/live_rune_context.hpp"
#include "coach/context/objective_evidence.hpp"
#include "coach/context/quest_state.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(IdentityResolution, SaysWhichFieldsAreMissing) {
    const ParticipantIdentity known{
        .participant_key = "riot:foo", .team_id = "ORDER", .matched_by = "riotId", .confidence = 0.95};
    const std::string_view victim[] = {"victim"}, victim_with_role[] = {"victim", "role"};
    EXPECT_EQ(resolve_participant_identity(known, "Foo", victim)["resolved"], Json(true));
    // The identity has a key and a team but no role, so asking for "role" as well is what leaves
    // it incomplete.
    EXPECT_EQ(resolve_participant_identity(known, "Foo", victim_with_role)["missingFields"], Json::array({"role"}));
    // A blank raw name is reported even though the identity itself is known.
    EXPECT_EQ(resolve_participant_identity(known, " ", victim)["missingFields"], Json::array({"raw_name"}));

    ParticipantIdentity unknown = known;
    // This key is not empty, yet it counts as having no key.
    unknown.participant_key = "participant:unknown";
    EXPECT_EQ(resolve_participant_identity(unknown, "Foo", victim)["missingFields"], Json::array({"participantKey"}));

    // With a default identity the requested fields are listed in the order they were asked for.
    // The name " Foo" is not blank, so raw_name is not among them, and the display name keeps its
    // leading space.
    const Json none = resolve_participant_identity({}, " Foo", victim_with_role);
    EXPECT_EQ(none["missingFields"], Json::array({"victim", "role"}));
    EXPECT_EQ(none["matchedBy"], Json("fallback"));
    EXPECT_EQ(none["displayName"], Json(" Foo"));
    EXPECT_EQ(none["resolved"], Json(false));
}

TEST(ObjectiveEvidence, TellsTheKindOfObjectiveAndTheTimeLeft) {
    struct Case {
        const char *name, *id;
        double game_time;
        const char *type, *left;
    };
    // The second part of the id is the spawn time, and the time left is that minus the game time:
    // 1380 - 1320 gives 60.0, 1380 - 1400 is held at 0.0, and 0.25 is rounded to 0.3. An absent,
    // unreadable or infinite time gives null instead of a number. A name of no known kind, such as
    // Tower, is stored under "objective" as the name itself.
    const Case cases[] = {
        {"小龙", "dragon:1380:x", 1320, "dragon", "60.0"},  {"Elder Dragon", "dragon:1380", 1400, "dragon", "0.0"},
        {"大龙", "b:1500.25", 1500, "baron", "0.3"},        {"Baron Nashor", "b", 1500, "baron", "null"},
        {"Void Grubs", "g:soon", 400, "voidgrubs", "null"}, {"峡谷先锋", "h:inf", 800, "herald", "null"},
        {"Tower", "t:900", 800, "objective", R"("Tower")"},
    };
    for (const Case& c : cases) {
        const Json evidence = build_objective_evidence_snapshot({"objective", c.id, c.name, c.game_time}, {});
        EXPECT_EQ(evidence["windowType"], Json(c.type)) << c.name;
        EXPECT_EQ(evidence[c.type].to_text(), c.left) << c.name;
    }
    // The early window is open at 509.9 and closed at exactly 510.
    EXPECT_EQ(build_objective_evidence_snapshot({"objective", "", "drake", 509.9}, {})["earlyWindow"], Json(true));
    EXPECT_EQ(build_objective_evidence_snapshot({"objective", "", "drake", 510}, {})["earlyWindow"], Json(false));
    // For a kind other than "objective" the record holds the kill counts alone, even though the
    // name given is a dragon's.
    EXPECT_EQ(
        build_objective_evidence_snapshot({"teamfight", "a:1", "drake", 1}, {.baron_kills = 2}).to_text(),
        R"({"allyDragonKills":0,"baronKills":2,"dragonKills":0,"enemyDragonKills":0,"heraldKills":0,"voidMonsterKills":0})");
}

TEST(QuestState, ListsTheTasksUnderWay) {
    const char* tasks =
        R"("tasksById": {"a": {"status": "active"}, "b": {"status": "done"}, "c": {"status": "active"}})";
    struct Case {
        const char* list;
        std::vector<std::string> expected;
    };
    // Without a list, the tasks whose status is active are taken. With ["c", "b", 5], b drops out
    // because it is done and 5 because it is no string. In the last case the camelCase entry wins
    // by being present, so its wrong type yields nothing and the valid snake_case list is not
    // consulted.
    const Case cases[] = {
        {"", {"a", "c"}},
        {R"(, "active_task_ids": ["c", "b", 5])", {"c"}},
        {R"(, "activeTaskIds": "a", "active_task_ids": ["a"])", {}},
    };
    // Each list fragment starts with its own comma because it is spliced in behind tasksById. The
    // doubled braces in the format string become the braces of the object.
    for (const Case& c : cases)
        EXPECT_EQ(quest_task_ids(parsed(fmt::format("{{{}{}}}", tasks, c.list))), c.expected) << c.list;
    EXPECT_EQ(quest_task_ids({}), std::vector<std::string>());
}

TEST(LiveRunes, ListsEverybodyAndBothTeamsByRole) {
    const Json snapshot = parsed(R"({"activePlayer": {"team": "ORDER"}, "allPlayers": [
        {"championName": "Ahri", "team": "ORDER", "position": "MIDDLE", "runes": {"keystone": {"id": 8005}}},
        {"championName": "Zed", "team": "CHAOS", "position": "MIDDLE", "runes": {"keystone": {"displayName": " Electrocute "}}},
        {"championName": "Yone", "team": "CHAOS", "position": "MIDDLE",
         "runes": {"primaryRuneTree": {"id": 8100, "rawDisplayName": "perk_tree"}}},
        {"championName": "Vi", "team": "CHAOS", "position": "", "runes": {"keystone": {"id": 1}}},
        {"championName": "Lux", "team": "CHAOS", "runes": {"keystone": {}}},
        {"championName": "Bot", "team": "CHAOS"}]})");
    LiveMatch match = live_match(snapshot);
    match.players[0].role = MatchRole::top;  // as the player has corrected it
    const Json runes = build_live_rune_context(match);
    // Six players go in and four come out: Lux has an empty keystone and Bot has no runes at all.
    EXPECT_EQ(runes["players"].size(), 4u);
    // Ahri stays under MID although her role was changed to top above, so the key follows the
    // position in the snapshot. Her keystone has only an id, hence the empty name beside it.
    EXPECT_EQ(runes["allyRunes"]["MID"].to_text(),
              R"({"championName":"Ahri","keystone":"","keystoneId":8005,"role":"MID","side":"ally","team":"ORDER"})");
    EXPECT_EQ(runes["players"][1]["keystone"], Json("Electrocute"));
    // Zed and Yone share MID, so one entry remains. Vi has no position and can't be filed by role,
    // though she does count in the players list.
    EXPECT_EQ(runes["enemyRunes"].size(), 1u);
    EXPECT_EQ(runes["enemyRunes"]["MID"]["primaryRuneTreeRawDisplayName"], Json("perk_tree")) << "the later one";

    // Without an active player there is no own team to compare with, so nobody gets a side and
    // both maps stay empty, while the list of players is unaffected.
    const Json no_sides = build_live_rune_context(live_match(changed(snapshot, R"({"activePlayer": null})")));
    EXPECT_EQ(no_sides["players"].size(), 4u);
    EXPECT_FALSE(no_sides["players"][0].contains("side"));
    EXPECT_TRUE(no_sides["allyRunes"].empty() && no_sides["enemyRunes"].empty());
}

}
}
