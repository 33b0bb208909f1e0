/*
 * Traces how reminders fired in a match become highlight clips. A rule's conditions name one
 * target, a fired reminder becomes a MomentCandidate if it reached the player, the official record
 * gives it a HighlightOutcome if a fight followed, and the planner turns both into a stretch of
 * video. OfficialMatch builds a record that counts, which the tests then change to find each
 * limit. Candidates and kills are timed in milliseconds, segments and clip windows in seconds.
 */
#include <gtest/gtest.h>
#include <sstream>
#include "services/recording/moments/highlight_kind.hpp"
#include "services/recording/moments/highlight_outcome.hpp"
#include "services/recording/moments/moments_job.hpp"
#include "support/parsed.hpp"

namespace tarnivel::recording {
namespace {

// A kind comes back only if the conditions together name a single lane or position: the same lane
// twice is fine, mid and top together are not. Case matters, so Mid fails. lane_over_river counts
// only for the player's own side and next to enemy_jungler_unseen, and enemy_role_unseen needs the
// roam mode.
TEST(Highlights, ARuleWarnsOfOneThing) {
    struct Case {
        const char* conditions;
        std::optional<std::string> kind;
    };
    const Case cases[] = {
        {R"([{"kind": "jungle_call", "call": "countergank", "lane": "mid"}])", "mid"},
        {R"([{"kind": "jungle_call", "call": "countergank", "lane": "mid"},
             {"kind": "jungle_call", "call": "countergank", "lane": "mid"}])",
         "mid"},
        {R"([{"kind": "jungle_call", "call": "countergank", "lane": "mid"},
             {"kind": "jungle_call", "call": "countergank", "lane": "top"}])",
         {}},
        {R"([{"kind": "jungle_call", "call": "countergank", "lane": "Mid"}])", {}},
        {R"([{"kind": "jungle_call", "call": "gank", "lane": "mid"}])", {}},
        {R"([{"kind": "lane_over_river", "side": "my", "lane": "bot"}])", {}},
        {R"([{"kind": "lane_over_river", "side": "my", "lane": "bot"}, {"kind": "enemy_jungler_unseen"}])", "bot"},
        {R"([{"kind": "lane_over_river", "side": "enemy", "lane": "bot"}, {"kind": "enemy_jungler_unseen"}])", {}},
        {R"([{"kind": "enemy_role_unseen", "team": "enemy", "mode": "roam", "position": "SUPPORT"}])", "SUPPORT"},
        {R"([{"kind": "enemy_role_unseen", "team": "enemy", "mode": "roam", "position": "ADC"}])", {}},
        {R"([{"kind": "enemy_role_unseen", "team": "enemy", "position": "MID"}])", {}},
        {R"({"kind": "jungle_call", "call": "countergank", "lane": "mid"})", {}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(highlight_kind_for_conditions(Json::object({{"conditions", parsed(c.conditions)}})), c.kind)
            << c.conditions;
}

// The player is 1 (of 1 to 5), the enemy jungler 7 and the enemy in the middle 8.
struct OfficialMatch {
    // Roles repeat every five ids: for id 7, (7 - 1) % 5 = 1 makes a jungler, and being above 5
    // puts him in team 200.
    OfficialMatch() {
        constexpr const char* roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
        Json players = Json::array();
        for (int id = 1; id <= 10; ++id)
            players.push(Json::object(
                {{"participantId", id}, {"teamId", id <= 5 ? 100 : 200}, {"teamPosition", roles[(id - 1) % 5]}}));
        record =
            Json::object({{"focusParticipantId", 1}, {"participants", std::move(players)}, {"kills", Json::array()}});
    }
    // Returns itself so that kills can be chained. The time counts from the reminder, so 5000 is
    // stored as 605'000. One number serves as both x and y.
    OfficialMatch& kill(std::uint64_t after_ms, int killer, int victim, std::vector<int> assistants = {},
                        double place = 6000) {  // in the middle lane
        record.member("kills").push(Json::object({{"timestamp", at + after_ms},
                                                  {"killerId", killer},
                                                  {"victimId", victim},
                                                  {"assistingParticipantIds", assistants},
                                                  {"x", place},
                                                  {"y", place}}));
        return *this;
    }
    // Empty if no fight counts. The spelling of the target picks the rule: mid is a lane under
    // threat from the jungler, MID an enemy role that roams.
    std::optional<HighlightOutcome> after(const char* target) const {
        return compute_highlight_outcome(record, {.clip_target = target, .at = at});
    }

    static constexpr std::uint64_t at = 600'000;
    Json record;
};

TEST(Highlights, OnlyAFightWithTheEnemyWhomItWarnedOfCounts) {
    // The return type is deduced as a value, so the match is copied before the temporary goes,
    // although kill() returns a reference.
    const auto first_kill = [](std::uint64_t after_ms) { return OfficialMatch().kill(after_ms, 1, 7); };
    struct Case {
        const char* name;
        OfficialMatch match;
        const char* target = "mid";
        bool counts = false;
    };
    const auto changed = [&](auto change) {
        OfficialMatch match = first_kill(5000);
        change(match.record);
        return match;
    };
    // Both ends of the span count: 1500 to 25'000 ms after the reminder for the jungler, and up to
    // 12'000 for one who roams. The player and the enemy warned of must both take part. The
    // spoiled records at the end give no outcome, though their kill alone would count.
    const Case cases[] = {
        {.name = "the jungler dies", .match = first_kill(5000), .counts = true},
        {.name = "the jungler helps", .match = OfficialMatch().kill(5000, 8, 1, {7}), .counts = true},
        {.name = "as early as may be", .match = first_kill(1500), .counts = true},
        {.name = "too early", .match = first_kill(1499)},
        {.name = "as late as may be", .match = first_kill(25'000), .counts = true},
        {.name = "too late", .match = first_kill(25'001)},
        {.name = "without the jungler", .match = OfficialMatch().kill(5000, 1, 8)},
        {.name = "without the player", .match = OfficialMatch().kill(5000, 2, 7)},
        {.name = "in another lane", .match = first_kill(5000), .target = "top"},
        {.name = "the one who roams", .match = OfficialMatch().kill(12'000, 1, 8), .target = "MID", .counts = true},
        {.name = "he came too late", .match = OfficialMatch().kill(12'001, 1, 8), .target = "MID"},
        {.name = "no target that is known", .match = first_kill(5000), .target = "ADC"},
        {.name = "an assistant of the other team is no record", .match = OfficialMatch().kill(5000, 1, 7, {8})},
        {.name = "a victim that helped", .match = OfficialMatch().kill(5000, 1, 7, {7})},
        {.name = "nine players", .match = changed([](Json& r) {
                                     auto players = r.member("participants").take_items();
                                     players.pop_back();
                                     r.set("participants", std::move(players));
                                 })},
        {.name = "six against four",
         .match = changed([](Json& r) { r.member("participants").item(9).set("teamId", 100); })},
        {.name = "two enemy junglers",
         .match = changed([](Json& r) { r.member("participants").item(9).set("teamPosition", "JUNGLE"); })},
        {.name = "an unknown player", .match = changed([](Json& r) { r.set("focusParticipantId", nullptr); })},
    };
    for (const Case& c : cases) EXPECT_EQ(c.match.after(c.target).has_value(), c.counts) << c.name;
}

TEST(Highlights, AFightGoesOnWhileItsKillsAreNear) {
    // Each kill is measured from the one before it, not from the first: 8 seconds apart is near
    // enough, while 27'001 lies 9001 ms after the last. The assist is the kill at 10'000.
    const HighlightOutcome won{.first_ms = 2000, .last_ms = 18'000, .kills = 2, .assists = 1, .lane = "mid"};
    const auto three = [] { return OfficialMatch().kill(2000, 1, 7).kill(10'000, 2, 8, {1}).kill(18'000, 1, 6); };
    EXPECT_EQ(three().after("mid"), won);
    EXPECT_EQ(three().kill(27'001, 1, 9).after("mid"), won) << "too long after the last one";
    // 2200 more on both axes is about 3111 in a straight line; the time, 2 seconds later, would be
    // near enough.
    EXPECT_EQ(three().kill(20'000, 1, 9, {}, 6000 + 2200).after("mid"), won) << "too far from it";
    EXPECT_EQ(three().kill(20'000, 2, 9, {3}).after("mid"), won) << "not the player's";
    // The kills are given out of order and have to be sorted by time. The player's death at 8000
    // ends the fight, so the kill at 9000 no longer counts.
    EXPECT_EQ(OfficialMatch().kill(8000, 8, 1, {7}).kill(2000, 1, 7).kill(9000, 1, 9).after("mid"),
              (HighlightOutcome{.first_ms = 2000, .last_ms = 8000, .kills = 1, .died = true, .lane = "mid"}));
}

// The reminders are 100 seconds apart, so none sees the kills of another. 0 and 2 have equal
// fights of two kills, 1 has a single kill and 3 has none.
TEST(Highlights, TheBestComesFirst) {
    OfficialMatch match;
    match.kill(5000, 1, 7).kill(8000, 1, 8);
    match.kill(105'000, 1, 7);
    match.kill(205'000, 1, 7).kill(208'000, 1, 8);
    std::vector<MomentCandidate> candidates;
    for (std::uint64_t i = 0; i < 4; ++i)
        candidates.push_back({.key = {fmt::format("{}", i), "r"}, .clip_target = "mid", .at = match.at + i * 100'000});
    LiveMoments moments;  // the third one was seen
    moments.add({"2", "r"}, Json(), 1000);
    LiveMoment* seen = moments.taking({"2", "r"}, 1000);
    seen->pending = LiveFrame{std::make_shared<const std::string>("x"), 1000, {}, 1000};
    ASSERT_TRUE(moments.confirm_frame(*seen, Json::object({{"tick", 1000}}), 1000));
    rank_highlight_candidates(candidates, match.record, moments);
    std::string order;
    for (const MomentCandidate& candidate : candidates) order += candidate.key.fire_id;
    // 2 goes before 0 because it was seen, 0 before 1 because of its second kill, and 3 is dropped
    // for want of a fight.
    EXPECT_EQ(order, "201");
}

// A reminder needs proof that it got through: its own sound played within 10 seconds of firing, or
// a text that was shown without being spoken.
TEST(MomentCandidates, OnlyWhatReachedThePlayer) {
    struct Case {
        const char* name;
        const char* fired;
        const char* sound = "";
        const char* found = "";  // kind, time, whether its sound was heard
    };
    constexpr const char* bell = R"("delivery": {"sound": "bell", "speak": true})";
    const auto with_bell = [&](const char* rest) { return fmt::format("{}, {}", bell, rest); };
    // These need names, because the cases below keep bare c_str() pointers into them. 21600000 ms
    // is six hours and still passes; 0 doesn't.
    const std::string
        plain = with_bell(R"("gameTimeMs": 5000)"),
        longest = with_bell(R"("gameTimeMs": 21600000)"), beyond = with_bell(R"("gameTimeMs": 21600001)"),
        none = with_bell(R"("gameTimeMs": 0)"),
        roam = with_bell(R"("gameTimeMs": 5000, "conditionKinds": ["enemy_role_unseen:roam:MID"])"),
        cover = with_bell(R"("gameTimeMs": 5000, "conditionKinds": ["enemy_jungler_unseen", "lane_over_river"])"),
        review = with_bell(R"("gameTimeMs": 5000, "fromReview": true)"),
        lane =
            with_bell(R"("gameTimeMs": 5000, "conditionKinds": ["enemy_role_unseen:roam:MID"], "clipTarget": "mid")"),
        position = with_bell(R"("gameTimeMs": 5000, "clipTarget": "SUPPORT")"),
        other = with_bell(R"("gameTimeMs": 5000, "clipTarget": "BOTTOM")");
    constexpr const char *heard = R"("sound": "bell", "gameTimeMs": 15000)",
                         *last = R"("sound": "bell", "gameTimeMs": 21600000)";
    // A heard moment takes the time of its sound, 15'000, not that of its firing, 5000; a silent
    // text keeps its own. A clipTarget outranks the conditionKinds, so mid turns a roaming
    // condition into cover, while BOTTOM decides nothing and leaves other.
    const Case cases[] = {
        {"heard", plain.c_str(), heard, "other 15000 heard"},
        {"heard too late", plain.c_str(), R"("sound": "bell", "gameTimeMs": 15001)"},
        {"heard before", plain.c_str(), R"("sound": "bell", "gameTimeMs": 4999)"},
        {"another sound", plain.c_str(), R"("sound": "gong", "gameTimeMs": 6000)"},
        {"never heard", plain.c_str()},
        {"the longest match", longest.c_str(), last, "other 21600000 heard"},
        {"beyond it", beyond.c_str(), last},
        {"no time", none.c_str(), heard},
        {"roaming", roam.c_str(), heard, "roam 15000 heard"},
        {"covering", cover.c_str(), heard, "cover 15000 heard"},
        {"from a review", review.c_str(), heard, "review 15000 heard"},
        {"a lane decides", lane.c_str(), heard, "cover 15000 heard"},
        {"a position decides", position.c_str(), heard, "roam 15000 heard"},
        {"others don't", other.c_str(), heard, "other 15000 heard"},
        {"a silent text", R"("gameTimeMs": 5000, "delivery": {"speak": false, "showText": true})", "", "other 5000"},
        {"spoken, but nobody heard it", R"("gameTimeMs": 5000, "delivery": {"speak": true, "showText": true})"},
    };
    for (const Case& c : cases) {
        // A sound belongs to a reminder through these ids, so both records are given the same
        // ones.
        constexpr const char* key = R"("gameId": 7001, "recordingSessionId": "s", "fireId": "f", "ruleId": "r")";
        std::stringstream lines;
        lines << "no record\n"
              << fmt::format(R"({{"schemaVersion": "coach_reminder_fired_v1", "surfaceAdmitted": true, {}, {}}})", key,
                             c.fired)
              << "\r\n";
        if (*c.sound)
            lines << fmt::format(R"({{"schemaVersion": "coach_reminder_sound_v1", "status": "played", {}, {}}})", key,
                                 c.sound)
                  << "\n";
        std::string found;
        for (const MomentCandidate& one : gather_moment_candidates(lines, 7001, "s", LiveMoments()))
            found += fmt::format("{} {}{}", one.kind, one.at, one.played ? " heard" : "");
        EXPECT_EQ(found, c.found) << c.name;
    }
}

// Game and video together, the video 100 seconds behind, but for a gap of the match between 700 and 800 seconds
const Json segments = parsed(R"([
    {"startSec": 100, "endSec": 700, "clockSegments":
        [{"startSec": 100, "endSec": 700, "mediaStartSec": 0, "mediaEndSec": 600}]},
    {"startSec": 800, "endSec": 900, "clockSegments":
        [{"startSec": 800, "endSec": 850, "mediaStartSec": 600, "mediaEndSec": 650},
         {"startSec": 850, "endSec": 900, "mediaStartSec": 650, "mediaEndSec": 680}]}])");

// A clip runs from 8 seconds before the reminder to 4 after its fight: 192 to 214 in the match,
// less 100, is 92 to 114 in the video. cue_sec is where the reminder falls within the clip.
TEST(MomentPlanning, ClipsShowAReminderAndItsFightWithoutAGap) {
    const auto candidate = [](std::uint64_t at_sec, std::uint64_t last_ms = 10'000) {
        return MomentCandidate{.outcome = HighlightOutcome{.last_ms = last_ms}, .at = at_sec * 1000};
    };
    const auto planned = [](const std::vector<MomentCandidate>& candidates) {
        std::string windows;
        // The outcome is read without a check, so each candidate given here must have one.
        for (const PlannedClip& clip : plan_moment_clips(candidates, segments))
            windows += fmt::format("{}-{}@{} ", clip.window.start, clip.window.end, clip.candidate.outcome->cue_sec);
        return windows;
    };
    EXPECT_EQ(planned({candidate(200)}), "92-114@8 ");
    EXPECT_EQ(planned({candidate(107)}), "") << "before the video";
    EXPECT_EQ(planned({candidate(690)}), "") << "into the gap";
    EXPECT_EQ(planned({candidate(200, 39'000)}), "") << "longer than a clip may be";
    // The clip would need 862 to 884, where 50 seconds of the match take only 30 of the video.
    EXPECT_EQ(planned({candidate(870)}), "") << "the video ran slower than the match";
    // 215 is left out because its window, 207 to 229, overlaps the first; 400 because two clips
    // are already planned.
    EXPECT_EQ(planned({candidate(200), candidate(215), candidate(300), candidate(400)}), "92-114@8 192-214@8 ");
    // Without a fight the clip ends 12 seconds after the reminder, at 212 in the match.
    EXPECT_EQ(plan_moment_clips({{.at = 200'000}}, segments).at(0).window.end, 112);
}

}
}
