#include "coach/reminders/texts/rule_text.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(RuleText, SaysWhatIsKnownOrNothing) {
    const Json values =
        parsed(R"({"value1":{"diff":-1234,"leadSide":"enemy"},"value2":{"diff":99.5,"leadSide":"my"}})");
    const struct {
        const char *text, *params;
        std::optional<std::string> expected;
    } cases[] = {{" Ward now. ", "{}", "Ward now."},
                 {"{value1_lead} {value1}, {value2}{value3}", "{}", "Enemy team 1200, 100"},
                 {"{lane}: {objective}", R"({"lane":"top","objective":"herald"})", "Top: Rift Herald"},
                 {"{lane}", R"({"lane":"jungle"})", "a lane"},
                 {"{objective}", "{}", {}},
                 {"{position} has {item}", R"({"position":"JUNGLE","oppNewItems":true})", "Jungler has new items"},
                 {"{position}", R"({"position":"BOTTOM"})", {}},
                 {"{pit}", R"({"pit_zh":"x"})", {}},
                 {" 对面中单没露头，往前走之前先看一眼小地图。 ", R"({"position":"MID","roam_cue":"nearby"})",
                  "Enemy mid is right nearby. Hold back."},
                 {"Mine.", R"({"position":"MID","roam_cue":"nearby"})", "Mine."},
                 {"{no_such_fact}", "{}", {}},
                 {"{ } {中} {}", "{}", "{ } {中} {}"}};
    for (const auto& c : cases) {
        RuleMatchDetails details;
        details.params = parsed(c.params);
        const Json rule = Json::object({{"text", c.text}});
        EXPECT_EQ(render_custom_rule_text(rule, details, {values, {}, "ORDER", true}), c.expected) << c.text;
    }
}

TEST(RuleText, NamesThePlayerAndTheItem) {
    RuleMatchDetails details;
    details.matched_player = parsed(R"({"championName":"Ahri","team":"CHAOS","position":"MIDDLE"})");
    details.matched_item = parsed(R"({"displayName":"Zhonya's Hourglass"})");
    details.return_seconds = 11.6;
    const Json rule = parsed(R"({"text":"{position} {champion} bought {item}, back in {return}"})");
    EXPECT_EQ(render_custom_rule_text(rule, details, {{}, {}, "ORDER", true}),
              "Mid Ahri bought Zhonya's Hourglass, back in 12");
}

}
}
