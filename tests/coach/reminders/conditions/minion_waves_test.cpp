#include "coach/reminders/conditions/minion_waves.hpp"
#include <gmock/gmock.h>

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

Json match(double first_wave, int map = 11) {
    return Json::object(
        {{"gameData", Json::object({{"mapNumber", map}})},
         {"events", Json::object({{"Events", Json::array({Json::object(
                                                 {{"EventName", "MinionsSpawning"}, {"EventTime", first_wave}})})}})}});
}

TEST(MinionWaves, BringCannonsMoreAndMoreOften) {
    std::vector<double> cannons;
    for (const MinionWave& wave : minion_wave_schedule(0, 1540))
        if (wave.has_cannon && wave.spawns_at >= 720) cannons.push_back(wave.spawns_at);
    EXPECT_THAT(std::vector(cannons.begin(), cannons.begin() + 4), ElementsAre(720, 810, 865, 915));
    EXPECT_THAT(std::vector(cannons.end() - 3, cannons.end()), ElementsAre(1465, 1515, 1540));
}

TEST(MinionWaves, ACannonWaveHoldsForTenSeconds) {
    const Json usual = match(31.5);
    auto at = [&](int delay, double time) {
        return evaluate_cannon_wave(Json::object({{"value", delay}}), usual, time).matches;
    };
    EXPECT_EQ(at(0, 91.4), false);
    EXPECT_EQ(at(0, 91.5), true);
    EXPECT_EQ(at(0, 101.5), false);
    EXPECT_EQ(at(20, 111.5), true);
    EXPECT_EQ(evaluate_cannon_wave(Json::object(), usual, 95).wave, 3u);
    EXPECT_EQ(latest_minion_wave(usual, 95)->index, 3u);
    for (const Json& other : {match(65), match(30, 12), Json::object()})
        EXPECT_EQ(evaluate_cannon_wave(Json::object(), other, 95).matches, std::nullopt);
}

}
}
