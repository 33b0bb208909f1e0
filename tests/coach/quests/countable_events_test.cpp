/*
 * Checks which match events are kept for counting and that the choice is remembered for a list
 * already seen.
 */
#include "coach/quests/countable_events.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(CountableEvents, LeavesOutWhatOthersDoToOthers) {
    const auto all = std::make_shared<const std::vector<Json>>(std::vector<Json>{
        parsed(R"({"id": "his", "eventType": "champion_kill_participated", "evidence": {"playerParticipated": true}})"),
        parsed(
            R"({"id": "an ally's", "eventType": "champion_kill_participated", "evidence": {"playerParticipated": false}})"),
        parsed(R"({"id": "inferred", "eventType": "champion_kill_participated",
                   "evidence": {"rawEventName": "QuestSyntheticChampionKill"}})"),
        parsed(R"({"id": "tower", "eventType": "tower_taken", "evidence": {"allyTower": true}})"),
        parsed(R"({"id": "lost tower", "eventType": "tower_taken", "evidence": {"allyTower": false}})"),
        parsed(R"({"id": "their dragon", "eventType": "objective_taken", "evidence": {"allyObjective": false}})"),
        parsed(R"({"id": "death", "eventType": "player_death", "evidence": {}})")});
    CountableEvents events;
    std::vector<std::string> ids;
    for (const Json& event : *events.of(all)) ids.emplace_back(event["id"].as_text().value());
    // An event is dropped when its evidence says the player took no part, but kept when that flag
    // is missing, as in "inferred". A lost tower goes, while a dragon the enemy took stays.
    EXPECT_THAT(ids, testing::ElementsAre("his", "inferred", "tower", "their dragon", "death"));
    EXPECT_EQ(events.of(all), events.of(all)) << "chosen once";
    // The same object is asked about another list, so what it remembered of the first must not
    // come back.
    EXPECT_EQ(events.of(std::make_shared<const std::vector<Json>>())->size(), 0u);
}

}
}
