/*
 * Checks which side is said to have priority in a lane, judged from its minion wave, the laners'
 * progress and the allies' state. One helper builds the readings, runs the estimate on them and
 * turns the result into a short text, so that a case is a few JSON fragments and an expected
 * string. A certain priority comes with its age, one that is merely presumed stands in brackets,
 * and an empty text means that nothing could be concluded. The clock is fixed; ages are given
 * relative to it.
 */
#include "coach/reminders/conditions/lane_priority.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now_ms = 100'000;

// The priority of a lane, or in brackets what it seems to have stayed
std::string priority(std::string_view lane, std::string_view wave, std::string_view more = "{}",
                     std::uint64_t evidence_age_ms = 100) {
    // By default nobody is over the river in top or mid, and this knowledge expires one
    // millisecond after now_ms. Bot has no entry, so its cases bring their own progress.
    Json readings = changed(parsed(R"({"laneCrossings": {
        "my": {"top": {"over": false, "expiresAtMs": 100001}, "mid": {"over": false, "expiresAtMs": 100001}},
        "enemy": {"top": {"over": false, "expiresAtMs": 100001}, "mid": {"over": false, "expiresAtMs": 100001}}}})"),
                            R"({"laneWaves": {}})");
    const Json changes = parsed(more);
    // Sets whole members: a new "enemy" also drops the default entry for the enemy's mid lane.
    for (const auto& [key, value] : changes["crossings"].members()) readings.member("laneCrossings").set(key, value);
    for (const char* key : {"waveMovement", "allyPositions", "allies"})
        if (changes.contains(key)) readings.set(key, changes[key]);
    readings.member("laneWaves").set(lane, parsed(wave));
    // The estimate has to run after the wave is in place, since it writes its result into that
    // same lane's entry.
    estimate_lane_wave_priority(readings, Json::object({{"observedAtMs", now_ms - evidence_age_ms}}), now_ms);
    const Json& found = std::as_const(readings)["laneWaves"][lane];
    // A certain priority goes first; the masked one is looked at only when there is none.
    if (const auto sure = found["priority"].as_text())
        return fmt::format("{} {}", *sure, found["priorityAgeMs"].to_text());
    return found["maskedPriority"].is_text() ? fmt::format("({})", *found["maskedPriority"].as_text()) : "";
}

TEST(LanePriority, IsConcludedFromLanersAndMinions) {
    // In "contact" the minions meet at 0.47, on our side of the middle, and the enemy pushes, so
    // the signs agree. "both" has the same contact but says that we push, and that contradiction
    // leaves no answer.
    const char *contact = R"({"ageMs": 500, "push": "enemy", "contact": 0.47, "contactAgeMs": 300})",
               *facing = R"({"crossings": {"laneProgress": {"mid": {"my": 0.45, "enemy": 0.53}}}})",
               *even = R"({"ageMs": 500, "push": "even", "positionSource": "screen_contact"})",
               *both = R"({"ageMs": 500, "push": "ally", "contact": 0.47, "contactAgeMs": 300,
                           "positionSource": "observed", "source": "dots", "bothFronts": true})",
               *bottom = R"({"ageMs": 500, "push": "enemy", "source": "dots", "meet": 0.4, "allyDots": 3})",
               *ours = R"({"ageMs": 500, "push": "ally", "source": "dots", "meet": 0.58, "enemyDots": 3})",
               *forward = R"({"crossings": {"bottomProgress": {"my": {"ADC": 0.5}, "enemy": {"ADC": 0.6}}}})",
               *recalled = R"({"crossings": {"bottomProgress": {"my": {"ADC": 0.5}, "enemy": {"ADC": 0.6}}},
                               "allies": {"SUPPORT": {"home": true, "expiresAtMs": 100001}}})";
    struct Case {
        const char *name, *lane, *wave, *more;
        std::uint64_t evidence_age_ms;
        const char* expected;
    };
    // The age given is that of the oldest evidence: with a wave of 500, a contact of 300 and a
    // frame of 700 it is 700, and with a frame of 100 it is the wave's 500. In the bottom lane,
    // allies at 0.3 and 0.5 are too far apart for a certain answer, so it goes into brackets.
    const Case cases[] = {
        {"minions meet at our side", "mid", contact, facing, 700, "priority_enemy 700"},
        {"evidence is too old", "mid", contact, facing, 2501, ""},
        {"two signs that disagree", "mid", both, facing, 100, ""},
        {"nobody pushes", "mid", even, "{}", 100, "priority_even 500"},
        {"but they walk", "mid", even, R"({"waveMovement": {"mid": "toward_us"}})", 100, ""},
        {"the bottom lane", "bot", bottom,
         R"({"crossings": {"bottomProgress": {"my": {"ADC": 0.4}, "enemy": {"ADC": 0.45}}}})", 100,
         "priority_enemy 500"},
        {"two who aren't together", "bot", bottom,
         R"({"crossings": {"bottomProgress": {"my": {"ADC": 0.3, "SUPPORT": 0.5}, "enemy": {"ADC": 0.45}}}})", 100,
         "(priority_enemy)"},
        {"ours", "bot", ours, forward, 100, "priority_ally 500"},
        {"an ally has gone home", "bot", ours, recalled, 100, ""},
    };
    for (const Case& c : cases) EXPECT_EQ(priority(c.lane, c.wave, c.more, c.evidence_age_ms), c.expected) << c.name;
}

TEST(LanePriority, SeemsToStayWhileItIsHidden) {
    const char* over = R"({"crossings": {"enemy": {"top": {"over": true, "expiresAtMs": 100001}}}})";
    const auto seems = [&](std::uint64_t age_ms, std::uint64_t evidence_age_ms, const char* more) {
        return priority("top", fmt::format(R"({{"ageMs": {}, "push": "even"}})", age_ms), more, evidence_age_ms);
    };
    // A laner over the river gives his side the lane although the wave reads "even". Both ages
    // have a limit of their own: 600 and 700 pass, while raising either one to 800 ends it.
    EXPECT_EQ(seems(600, 700, over), "(priority_enemy)");
    EXPECT_EQ(seems(600, 800, over), "");
    EXPECT_EQ(seems(800, 700, over), "");
    EXPECT_EQ(seems(600, 700, R"({"crossings": {"my": {"top": {"over": true, "expiresAtMs": 100001}}}})"),
              "(priority_ally)");
}

TEST(LanePriority, MinionsSeenEarlierSpeakForTheirLaner) {
    const auto push = [](std::string_view changes) {
        // Both laners are occluded. The allied front at 0.55 lies ahead of our laner at 0.5 and
        // short of the enemy at 0.6, and it may be up to 1800 ms old.
        Json trace = parsed(R"({"ally": {"TOP": {"ageMs": 0, "progress": 0.5, "occluded": true}},
                                "enemy": {"TOP": {"ageMs": 400, "progress": 0.6, "occluded": true}},
                                "fronts": {"ally": [{"ageMs": 1800, "progress": 0.55}]}})");
        // Swaps whole members of the trace, so {"enemy": {}} really removes the enemy laner
        // instead of leaving him as he was.
        trace = changed(std::move(trace), changes);
        return priority(
            "top", R"({"ageMs": 700, "push": "ally"})",
            Json::object({{"crossings", Json::object({{"laneTrace", Json::object({{"top", trace}})}})}}).to_text());
    };
    // The age is the wave's 700; the older front supports the conclusion without making it older.
    EXPECT_EQ(push("{}"), "priority_ally 700");
    EXPECT_EQ(push(R"({"fronts": {"ally": [{"ageMs": 1801, "progress": 0.55}]}})"), "");
    EXPECT_EQ(push(R"({"ally": {"TOP": {"ageMs": 100, "progress": 0.5, "occluded": true}}})"), "") << "nobody is seen";
    EXPECT_EQ(push(R"({"enemy": {}})"), "") << "he isn't far enough for that";
}

}
}
