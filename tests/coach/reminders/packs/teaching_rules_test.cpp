/*
 * Teaching cards become reminder rules, all of them or none. A single valid card serves as the
 * template, and each test lays its changes over it, then looks at the resulting rule or expects a
 * refusal. The role comes from the start of the card's id, and the conditions are phrases that
 * have to be readable.
 */
#include "coach/reminders/packs/teaching_rules.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const Json card = parsed(R"({"id": "jungle-teach-1", "text": "入侵对面野区", "source": "clip",
                             "conditions": ["我方某路压过河道至少10秒（且我在能赶到的半区）"]})");

// Converts one card, so the first rule is the only one of interest; nullopt means that the card
// was refused.
std::optional<Json> rule(std::string_view changes) {
    auto rules = teaching_cards_to_rules(Json::array({changed(card, changes)}));
    return rules ? std::optional((*rules)[0]) : std::nullopt;
}

TEST(TeachingRules, SayWhatCanBeSaid) {
    EXPECT_EQ(rule("{}"), parsed(R"({"id": "jungle-teach-1", "enabled": true, "roles": ["JUNGLE"], "op": "and",
        "text": "入侵对面野区", "sourceText": "入侵对面野区", "speak": true, "maxPerGame": 1, "cooldownSec": 180,
        "teachingSources": "clip", "conditions": [{"kind": "lane_over_river", "side": "my", "lane": "any",
                                                   "holdSeconds": 10, "selfNearby": true}]})"));
    // Exactly the longest subtitle that is kept. With one more letter the rule is still made, but
    // has no subtitle.
    const std::string subtitle(180, 'a');
    struct Case {
        std::string changes, pointer;
        Json value;
    };
    // A spokenText that only tells the player to check the minimap isn't spoken: the rule falls
    // back to the card's text, is muted and says why. Other spoken text is trimmed and replaces
    // the card's text.
    const Case cases[] = {
        {R"({"spokenText": " 去{lane} "})", "/text", "去{lane}"},
        {R"({"spokenText": "需要结合小地图判断"})", "/teachingMuteReason", "原卡只提供字幕"},
        {R"({"spokenText": "需要结合小地图判断"})", "/text", "入侵对面野区"},
        {R"({"spokenText": "需要结合小地图判断"})", "/speak", false},
        {fmt::format(R"({{"teachingSubtitle": "{}"}})", subtitle), "/teachingSubtitle", subtitle},
        {fmt::format(R"({{"teachingSubtitle": "{}a"}})", subtitle), "/teachingSubtitle", {}},
        {R"({"laneReachSeconds": 30})", "/conditions/0/teachingReachSeconds", 30},
    };
    for (const Case& c : cases) EXPECT_EQ(rule(c.changes).value_or(Json()).at_pointer(c.pointer), c.value) << c.changes;
}

TEST(TeachingRules, OneBadCardSpoilsThemAll) {
    // A good card goes first each time, so the refusal must come from the second and take the good
    // one with it. The reach is refused at 4 and 91 seconds, and also at 30 when the card is for
    // mid or its condition isn't about a lane.
    for (const char* changes : {R"({"id": "top-teach-1"})", R"({"id": "my-jungle-teach-1"})", R"({"text": 1})",
                                R"({"conditions": ["?"]})", R"({"conditions": []})", R"({"laneReachSeconds": 4})",
                                R"({"laneReachSeconds": 91})", R"({"id": "mid-teach-1", "laneReachSeconds": 30})",
                                R"({"conditions": ["我到六级"], "laneReachSeconds": 30})"})
        EXPECT_FALSE(teaching_cards_to_rules(
            Json::array({changed(card, R"({"id": "jungle-teach-2"})"), changed(card, changes)})))
            << changes;
    Json::Items cards;
    // The ids differ and each card is valid, so only their number can be at fault: nine are too
    // many, eight are accepted.
    for (int i = 0; i < 9; ++i) cards.push_back(changed(card, fmt::format(R"({{"id": "mid-teach-{}"}})", i)));
    EXPECT_FALSE(teaching_cards_to_rules(cards));
    cards.pop_back();
    EXPECT_TRUE(teaching_cards_to_rules(cards));
    EXPECT_FALSE(teaching_cards_to_rules(Json::array()));
}

}
}
