/*
 * Tests the table that says, for each second of a match, where each player may have been and how
 * sure that is. The fixture makes an official timeline with chosen places and events, sends it
 * through the payload builder to get the coach timeline, and collects minimap sightings in a block
 * that stays between calls within a test. build_position_candidates() joins the two, and the tests
 * compare the grade of single cells. Because the block is shared, the order of sightings and
 * questions matters.
 */
#include "commands/postgame/records/position_candidates.hpp"
#include <gtest/gtest.h>
#include "reviewed_match.hpp"

namespace tarnivel::commands {
namespace {

// Who is reviewed is the third of the first team, on Ahri; Vi and Jinx are with her, Syndra and LeeSin against her.
struct Positions : testing::Test {
    // The table is built from the coach timeline, not from the official one, so a test also
    // depends on what the payload builder keeps of places and events.
    static Json timeline_of(const Json& official, double seconds = 120) {
        return test::reviewed_match(official, seconds)["postgame_authority"]["coach_timeline_v1"];
    }
    // The official timeline, with one player's places alone
    static Json frames(std::initializer_list<std::tuple<int, int, int>> places, const Json::Items& events = {},
                       int participant = 2) {
        Json list = Json::array();
        for (const auto& [time, x, y] : places)
            list.push(
                Json::object({{"timestamp", time},
                              {"events", Json::array()},
                              {"participantFrames",
                               Json::object({{std::to_string(participant),
                                              Json::object({{"position", Json::object({{"x", x}, {"y", y}})}})}})}}));
        // A last frame without places holds the events whatever their time, so each event counts
        // by its own timestamp. It also means no place is known officially after the last one
        // given.
        list.push(Json::object({{"timestamp", 120'000}, {"events", events}, {"participantFrames", Json::object()}}));
        return Json::object({{"frames", std::move(list)}});
    }
    static Json event(const char* type, int participant, int time) {
        // A kill names the dead as victimId, other events name their player as participantId. Both
        // carry the place (5000, 5000), which gives a victim an exact last place.
        const char* who = std::string_view(type) == "CHAMPION_KILL" ? "victimId" : "participantId";
        return Json::object({{"type", type},
                             {who, participant},
                             {"timestamp", time},
                             {"position", Json::object({{"x", 5000}, {"y", 5000}})}});
    }
    // Passes every check by default, and its frame id "f" is the same as in see(). Tests then
    // spoil one field at a time.
    static Json point(const char* champion, double x, double y, double confidence = 0.9) {
        return Json::object({{"champion", champion},
                             {"x", x},
                             {"y", y},
                             {"confidence", confidence},
                             {"xy_valid", true},
                             {"source_frame_id", "f"}});
    }
    // Adds one minimap sample to the block, seen by participant 3. Whether Vi is dead is stated
    // apart from the points, so a sample may say that she lives without showing her.
    void see(int time, Json::Items points, bool vi_is_dead = false) {
        Json sample =
            Json::object({{"time_ms", time},
                          {"self_state", Json::object({{"participant_id", 3}})},
                          {"players", Json::array({Json::object({{"participant_id", 2}, {"is_dead", vi_is_dead}})})},
                          {"visual_observation", Json::object({{"source_frame_id", "f"}, {"usable", true}})}});
        sample.set("minimap_points", std::move(points));
        block.member("samples").push(std::move(sample));
    }
    Json candidates(const Json& official, double seconds = 120) {
        return build_position_candidates(timeline_of(official, seconds), block, 7001);
    }
    // A row has the cells of participants 1 to 5 at index 1 and those of 6 to 10 at index 2, each
    // a pair of number and content. The text at the end differs from null, so a missing cell can't
    // pass for a player whose place is unknown.
    static Json cell(const Json& found, int second, int participant) {
        for (const Json& entry : found["rows"][second][participant <= 5 ? 1 : 2].items())
            if (entry[0] == Json(participant)) return entry[1];
        return "no such cell";
    }
    // Joins the grades with spaces, so that one text comparison shows a whole stretch of time.
    static std::string grades(const Json& found, int participant, std::initializer_list<int> seconds) {
        std::string text;
        for (const int second : seconds) {
            const Json at = cell(found, second, participant);
            text += (text.empty() ? "" : " ") + std::string(at["grade"].as_text().value_or("?"));
        }
        return text;
    }

    Json block = parsed(R"({"game_id": 7001, "focus_participant_id": 3, "samples": []})");
};

TEST_F(Positions, SayHowSureTheyAre) {
    see(40'000, {point("vi", 3000, 3000), point("syndra", 9000, 9000)});
    const Json found = candidates(frames({{0, 1000, 1000}, {20'000, 3000, 1000}}));
    EXPECT_EQ(found["rows"].size(), 121u);
    EXPECT_EQ(cell(found, 0, 2), parsed(R"({"grade": "exact", "x": 1000.0, "y": 1000.0, "observation_ms": 0})"));
    // Halfway between 0 and 20 seconds, x is halfway between 1000 and 3000, and both times are
    // given as the observation.
    EXPECT_EQ(cell(found, 10, 2),
              parsed(R"({"grade": "between", "x": 2000.0, "y": 1000.0, "observation_ms": [0, 20000]})"));
    // An official place still counts as exact one second away but not two. A sighting at 40
    // seconds holds from 38 to 42, and 22 lies between the two.
    EXPECT_EQ(grades(found, 2, {21, 22, 38, 42, 43}), "exact between seen seen unknown");
    EXPECT_TRUE(cell(found, 39, 9).is_null());
    // An ally's sighting also counts for the two seconds before it, an enemy's only from its own
    // time on. After that the last place stays, with its growing age: 100'000 - 40'000 = 60'000.
    EXPECT_TRUE(cell(found, 39, 8).is_null()) << "not yet seen";
    EXPECT_EQ(cell(found, 100, 8), parsed(R"({"x": 9000.0, "y": 9000.0, "last_seen_ms": 40000, "age_ms": 60000})"));
}

TEST_F(Positions, NeverLeadFromOneLifeIntoTheNext) {
    struct Case {
        const char* name;
        Json::Items events;
        const char* grades;  // at 9, 10, 11, 12 and 19 seconds
    };
    const Case cases[] = {
        {"one walk", {}, "between between between between exact"},
        {"home in between", {event("ITEM_PURCHASED", 2, 10'400)}, "unknown unknown unknown unknown exact"},
        {"another's purchase", {event("ITEM_PURCHASED", 1, 10'400)}, "between between between between exact"},
        {"dead", {event("CHAMPION_KILL", 2, 10'400)}, "between exact unknown unknown unknown"},
        {"dead at that very second", {event("CHAMPION_KILL", 2, 11'000)}, "between exact exact unknown unknown"},
    };
    for (const Case& c : cases) {
        const Json found = candidates(frames({{0, 3000, 3000}, {20'000, 6000, 6000}}, c.events));
        EXPECT_EQ(grades(found, 2, {9, 10, 11, 12, 19}), c.grades) << c.name;
    }

    // The game says for a moment yet that he lives, and then he is back.
    see(12'000, {}, false);
    // Dead from 16 to 22 seconds, alive again from 24. These samples are added after the loop
    // because its cases count on an empty block.
    for (int time = 16'000; time <= 30'000; time += 2000) see(time, {}, time < 24'000);
    see(32'000, {point("vi", 700, 700)});
    see(33'000, {point("vi", 800, 800)});
    const Json found = candidates(frames({{0, 3000, 3000}, {20'000, 6000, 6000}}, {event("CHAMPION_KILL", 2, 10'400)}));
    // Being alive again isn't enough for a place: 26 and 29 stay unknown. 30 is within two seconds
    // of the sighting at 32, while 36 is three after the last one at 33.
    EXPECT_EQ(grades(found, 2, {20, 26, 29, 30, 36}), "unknown unknown unknown seen unknown");
}

TEST_F(Positions, TakeOnlyWhatTheMinimapShowedForSure) {
    struct Case {
        const char* name;
        Json::Items points;
        bool counts;
        std::string_view change = "{}";  // of the first point
    };
    // Several cases mark a limit from one side: confidence 0.3 counts and 0.29 doesn't, points 60
    // apart are too close and 60.5 are not. Sightings that contradict each other are all dropped
    // instead of one being chosen.
    const Case cases[] = {
        {"sure", {point("Vi", 3000, 3000, 0.3)}, true},
        {"hardly recognised", {point("vi", 3000, 3000, 0.29)}, false},
        {"beyond the map", {point("vi", 14'821, 3000)}, false},
        {"an enemy's colour", {point("vi", 3000, 3000)}, false, R"({"team": "enemy"})"},
        {"bound to another", {point("vi", 3000, 3000)}, false, R"({"participant_id": 4})"},
        {"known by looks alone", {point("vi", 3000, 3000)}, false, R"({"appearance_only": true})"},
        {"of another picture", {point("vi", 3000, 3000)}, false, R"({"source_frame_id": "g"})"},
        {"one over the other", {point("vi", 3000, 3000), point("jinx", 3060, 3000)}, false},
        {"side by side", {point("vi", 3000, 3000), point("jinx", 3060.5, 3000)}, true},
        {"in two places", {point("vi", 3000, 3000), point("vi", 9000, 3000)}, false},
    };
    for (const Case& c : cases) {
        block.set("samples", Json::array());
        Json::Items points = c.points;
        const Json change = parsed(c.change);
        for (const auto& [key, value] : change.members()) points.front().set(key, value);
        see(40'000, std::move(points));
        // The single official place at 0 seconds is too far off to matter at 40, so the grade
        // there comes from the sighting alone.
        EXPECT_EQ(grades(candidates(frames({{0, 1, 1}})), 2, {40}), c.counts ? "seen" : "unknown") << c.name;
    }

    block.set("samples", Json::array());
    see(40'000, {point("syndra", 1000, 1000)});
    // 6501 units in 6 seconds are about 1084 a second, so this sighting is dropped and 40 seconds
    // stays the last. At 47 the same way takes 7 seconds, about 929 a second, and counts.
    see(46'000, {point("syndra", 7501, 1000)});
    EXPECT_EQ(cell(candidates(frames({{0, 1, 1}})), 50, 8)["last_seen_ms"], 40'000) << "nobody runs that fast";
    see(47'000, {point("syndra", 7501, 1000)});
    EXPECT_EQ(cell(candidates(frames({{0, 1, 1}})), 50, 8)["last_seen_ms"], 47'000);
}

TEST_F(Positions, AreReadFromTheVideoToo) {
    const auto at = [](int time, double x, double confidence, const char* champion = "vi", const char* team = "ally") {
        Json seen = point(champion, x, 2000, confidence);
        seen.set("team", team);
        return Json::object({{"time_ms", time}, {"points", Json::array({std::move(seen)})}});
    };
    // Of two equal places at 30 seconds the surer one, 0.7, is kept. At 50 the places differ by
    // 100, so neither is. Syndra is an enemy, so her sighting at 70 in an ally's colour doesn't
    // replace the one at 60.
    block.set("postgame_video_minimap",
              Json::array({at(30'000, 2000, 0.5), at(30'000, 2000, 0.7), at(50'000, 2000, 0.9), at(50'000, 2100, 0.9),
                           at(60'000, 2000, 0.9, "syndra", "enemy"), at(70'000, 2000, 0.9, "syndra", "ally")}));
    const Json found = candidates(frames({{0, 1, 1}}));
    EXPECT_EQ(cell(found, 31, 2), parsed(R"({"grade": "seen", "x": 2000.0, "y": 2000.0, "observation_ms": 30000,
                                             "confidence": 0.7, "source": "postgame_video_minimap"})"));
    EXPECT_EQ(grades(found, 2, {29, 32, 50}), "unknown unknown unknown") << "two places at 50 seconds";
    EXPECT_EQ(cell(found, 80, 8)["last_seen_ms"], 60'000);
}

TEST_F(Positions, NeedAMatchOfTenThatIsTheSame) {
    const Json timeline = timeline_of(frames({{0, 1000, 1000}}));
    struct Case {
        const char* name;
        std::function<void(Json& timeline, Json& block)> change;
        std::size_t rows;
    };
    // A row stands for each full second from 0 on, so 120 seconds make 121 rows and 1.5 make two.
    // Two hours is the longest match allowed, and 0.0004 seconds, less than half a millisecond,
    // counts as none.
    const Case cases[] = {
        {"as it is", [](Json&, Json&) {}, 121},
        {"two hours", [](Json& t, Json&) { t.member("match").set("gameDuration", 7200); }, 7201},
        {"a second and a half", [](Json& t, Json&) { t.member("match").set("gameDuration", 1.5); }, 2},
        {"longer", [](Json& t, Json&) { t.member("match").set("gameDuration", 7200.0006); }, 0},
        {"no time at all", [](Json& t, Json&) { t.member("match").set("gameDuration", 0.0004); }, 0},
        {"another match", [](Json&, Json& b) { b.set("game_id", 7002); }, 0},
        {"another player", [](Json&, Json& b) { b.set("focus_participant_id", 2); }, 0},
        {"eleven", [](Json& t, Json&) { t.member("match").member("participants").push(Json::object()); }, 0},
        {"a name for a champion",
         [](Json& t, Json&) { t.member("match").member("participants").item(1).set("championName", "Lee Sin"); }, 0},
        {"six in a team", [](Json& t, Json&) { t.member("match").member("participants").item(9).set("teamId", 100); },
         0},
    };
    for (const Case& c : cases) {
        // Each case changes copies, so it differs from the good match in one thing only.
        Json changed = timeline, observed = block;
        c.change(changed, observed);
        EXPECT_EQ(build_position_candidates(changed, observed, 7001)["rows"].size(), c.rows) << c.name;
    }
    EXPECT_TRUE(candidates(frames({})).is_null()) << "nobody was ever seen";
}

}
}
