#include "coach/reminders/conditions/event_captures.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(EventCaptures, TellOnlyWhatIsKnown) {
    const Json roster = parsed(R"([{"summonerName":"Ann","championName":"Ahri"}])");
    const struct {
        const char *event, *team, *expected;
    } cases[] = {{R"({"KillerName":"Minion","VictimName":"Ann"})", "CHAOS",
                  R"({"side":"enemy","victim":"Ahri","victimKey":"ahri"})"},
                 {R"({"KillerName":"Ann","DragonType":"Fire"})", "ORDER",
                  R"({"dragon":"Fire","killer":"Ahri","killerKey":"ahri","side":"my"})"},
                 {R"({"KillerName":"Minion"})", "", "{}"}};
    for (const auto& c : cases)
        EXPECT_EQ(event_capture_params(parsed(c.event), c.team, "ORDER", roster.items()).to_text(), c.expected);
}

TEST(EventCaptures, OnlyTheElderDragonIsAnObjectiveOfItsOwn) {
    EXPECT_EQ(event_objective_key(parsed(R"({"EventName":"DragonKill","DragonType":"Elder"})")), "elder");
    EXPECT_EQ(event_objective_key(parsed(R"({"EventName":"DragonKill","DragonType":"elder"})")), "dragon");
    EXPECT_EQ(event_objective_key(parsed(R"({"EventName":"HordeKill"})")), "voidgrubs");
    EXPECT_EQ(event_objective_key(parsed(R"({"EventName":"TurretKilled"})")), std::nullopt);
}

}
}
