/*
 * Checks which details of a game event can be filled into a reminder and which objective the event
 * belongs to. Each case puts a single event into a small match of two players, reads it with
 * read_live_match and looks at the first event.
 */
#include "coach/reminders/conditions/event_captures.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

LiveMatch match_with(std::string_view event) {
    Json snapshot = parsed(R"({"activePlayer": {"summonerName": "Ann"}, "gameData": {"gameTime": 900.0},
        "allPlayers": [{"summonerName": "Ann", "championName": "Ahri", "team": "ORDER"},
                       {"summonerName": "Bob", "championName": "Zed", "team": "CHAOS"}]})");
    Json happened = parsed(event);
    // The time is set here for all cases and lies before the game time of 900, so the event has
    // already happened.
    happened.set("EventTime", 800.0);
    snapshot.set("events", Json::object({{"Events", Json::array({std::move(happened)})}}));
    return read_live_match(std::make_shared<const Json>(std::move(snapshot)));
}

// The side is that of the killer as seen by Ann, the active player: Bob gives "enemy", Ann gives
// "my". Players appear under their champion, and a detail the event lacks is left out instead of
// being empty. The results are compared as text, so the order of the keys counts too.
TEST(EventCaptures, TellOnlyWhatIsKnown) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"EventName": "ChampionKill", "KillerName": "Bob", "VictimName": "Ann"})",
         R"({"killer":"Zed","killerKey":"zed","side":"enemy","victim":"Ahri","victimKey":"ahri"})"},
        {R"({"EventName": "DragonKill", "KillerName": "Ann", "DragonType": "Fire"})",
         R"({"dragon":"Fire","killer":"Ahri","killerKey":"ahri","side":"my"})"},
        {R"({"EventName": "InhibRespawned"})", "{}"}};
    for (const auto& [event, expected] : cases) {
        const LiveMatch match = match_with(event);
        EXPECT_EQ(event_capture_params(match.events.at(0), match).to_text(), expected) << event;
    }
}

TEST(EventCaptures, OnlyTheElderDragonIsAnObjectiveOfItsOwn) {
    const auto objective = [](std::string_view event) { return event_objective_key(match_with(event).events.at(0)); };
    EXPECT_EQ(objective(R"({"EventName": "DragonKill", "DragonType": "Elder"})"), "elder");
    EXPECT_EQ(objective(R"({"EventName": "DragonKill", "DragonType": "Fire"})"), "dragon");
    EXPECT_EQ(objective(R"({"EventName": "HordeKill"})"), "voidgrubs");
    EXPECT_EQ(objective(R"({"EventName": "TurretKilled"})"), std::nullopt);
}

}
}
