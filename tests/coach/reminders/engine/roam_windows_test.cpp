/*
 * Lets an enemy wander on the map and checks when roam_windows says that he threatens the player.
 * A rule must ask for his position first; each pass then describes a frame with his last sighting
 * and the player's own place. The memory is kept from pass to pass, so a test tells a history and
 * not single frames. For a position, null means unknown, false closed and true open.
 */
#include "coach/reminders/engine/roam_windows.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/conditions/condition_evaluation.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

struct RoamWindows : testing::Test {
    // Places in the match's list of players, in which the player himself is number 2.
    static constexpr std::size_t enemy_top = 5, enemy_mid = 7;

    WatchedMatch match;
    ConditionMemory memory;

    void watch(std::string_view position) {
        match.rules = Json::array({Json::object({{"enabled", true}, {"conditions", Json::array({roam(position)})}})});
    }
    static Json roam(std::string_view position) {
        return Json::object(
            {{"kind", "enemy_role_unseen"}, {"mode", "roam"}, {"team", "enemy"}, {"position", position}});
    }
    Json windows() {
        return match.ask([&](const ConditionContext& context) { return roam_windows(memory, context); });
    }

    // One pass over a frame of this moment, on which the enemy was seen so long ago
    Json pass(double game_time, std::size_t enemy, MapPoint at, double age, MapPoint self) {
        match.game_time = game_time;
        const Json person = Json::object({{"index", enemy},
                                          {"key", enemy == enemy_mid ? "zed" : "camille"},
                                          {"speed", 345},
                                          {"sighted", Json::object({{"ageS", age}, {"x", at.x}, {"y", at.y}})}});
        // The frame and the battlefield carry the time of the pass, so they are current. Only the
        // age of the sighting lies in the past.
        match.readings =
            Json::object({{"minimapFrameTime", game_time},
                          {"selfCurrentPosition", Json::object({{"x", self.x}, {"y", self.y}, {"ageSec", 0.0}})},
                          {"battlefield", Json::object({{"gameTime", game_time},
                                                        {"team", "ORDER"},
                                                        {"observationCurrent", true},
                                                        {"enemies", Json::array({person})},
                                                        {"allies", allies}})}});
        return windows();
    }
    Json allies = Json::array();
};

TEST_F(RoamWindows, AreAskedForByRules) {
    EXPECT_TRUE(windows().is_null());
    watch("TOP");
    EXPECT_EQ(windows(), parsed(R"({"TOP": null})")) << "nobody has seen him leave, or stay";
    match.player(enemy_top).set("isDead", true);
    EXPECT_EQ(windows(), parsed(R"({"TOP": false})"));
    match.player(2).set("isDead", true);
    EXPECT_EQ(windows(), parsed(R"({"TOP": null})")) << "a dead player isn't threatened";
}

// An enemy who stands in the middle of the map and then walks to the player, until he has reached him
struct Walk {
    // Both in seconds. With 2 and 0.25, eight passes go by for each new sighting.
    double seen_every = 1, passes_every = 1;
};
struct AWalk : RoamWindows, testing::WithParamInterface<Walk> {};

TEST_P(AWalk, OpensTheWindowOnce) {
    constexpr double begins = 3, speed = 380;
    const MapPoint self{3600, 11200}, lane{7400, 7400};
    // The way is 3800 units along each axis, about 5374 in all. At 380 a second it takes some 14.1
    // s, so with the 3 s of standing the walk ends after about 17.1 s.
    const double way = distance(self, lane);
    watch("MID");
    std::vector<double> opened_at;
    bool was_open = false;
    double seen_at = 0;
    MapPoint seen = lane;
    for (double time = 0; time < begins + way / speed; time += GetParam().passes_every) {
        // Between sightings the old place is passed on with a growing age, up to 1.75 s with
        // Walk{2, 0.25}. The small allowance keeps rounding from putting a sighting off to the
        // next pass.
        if (time - seen_at >= GetParam().seen_every - 0.001) {
            seen_at = time;
            // The share of the way already walked, held at 0 while he still stands. At 8 s it is 5
            // * 380 / 5374, about 0.35.
            const double part = std::max(time - begins, 0.0) * speed / way;
            seen = {lane.x + part * (self.x - lane.x), lane.y + part * (self.y - lane.y)};
        }
        const Json found = pass(600 + time, enemy_mid, seen, time - seen_at, self);
        // The answer must be known in every pass, the first included; a null would end the test
        // here.
        const bool is_open = found["MID"].as_bool().value();
        // Measured from where he was last seen, which can be behind where he has got to by now.
        const double away = distance(seen, self);
        if (is_open && !was_open) opened_at.push_back(away);
        const Json cue = is_open ? Json(away > 1600 ? "approaching" : "nearby") : Json();
        EXPECT_EQ(found["cues"]["MID"], cue) << away;
        was_open = is_open;
    }
    EXPECT_TRUE(was_open);
    // A single matcher means that the window opened exactly once, with him seen between 2300 and
    // 3700 units away.
    EXPECT_THAT(opened_at, ElementsAre(testing::AllOf(testing::Le(3700), testing::Ge(2300))));
}
// The first four get a new sighting in each pass; the others also have passes that only repeat an
// old one.
INSTANTIATE_TEST_SUITE_P(Seen, AWalk,
                         testing::Values(Walk{0.25, 0.25}, Walk{0.5, 0.5}, Walk{1, 1}, Walk{2, 2}, Walk{0.5, 0.25},
                                         Walk{1, 0.25}, Walk{2, 0.25}, Walk{2, 1}));

}
}
