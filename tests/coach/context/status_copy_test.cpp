/*
 * Checks the table of status texts and the path from a key to a finished bubble. A key with
 * placeholders is looked up in the table, its placeholders are filled from a context, and the
 * resulting id, situation and options are written into bubble and note. The table is found by the
 * unfilled key, while the check for unconfirmed texts takes filled ones. A key without a row
 * yields empty text or null.
 */
#include "coach/context/status_copy.hpp"
#include <gtest/gtest.h>
#include <set>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// One wrong key, and an evaluator's status comes without words.
TEST(StatusCopy, HasEveryRowOnceAndWhole) {
    std::set<std::string_view> keys;
    std::ptrdiff_t unconfirmed = 0;
    for (const StatusCopyRow& row : status_copy_table()) {
        // insert reports false in second when the key is already there, which is how a duplicate
        // row shows up.
        EXPECT_TRUE(keys.insert(row.key).second) << row.key;
        EXPECT_FALSE(row.situation.empty() || row.options[0].empty() || row.options[1].empty()) << row.key;
        unconfirmed += row.is_unconfirmed;
    }
    // Both totals are exact, so adding or removing a row, or confirming a text, means changing
    // them here too.
    EXPECT_EQ(keys.size(), 274u);
    EXPECT_EQ(unconfirmed, 71);
    EXPECT_EQ(status_copy_texts("role_status.back_off.danger.{role}.{lane}"),
              std::pair(std::string_view("附近生存风险高"), std::string("后撤拉开 · 靠近队友")));
    // The same key with its placeholders filled in finds nothing, so callers must look up first
    // and render afterwards.
    EXPECT_EQ(status_copy_texts("role_status.back_off.danger.top.top").first, "");
    EXPECT_EQ(lookup_status_label("role_status.recall.prepare.{role}.{lane}", 3),
              "role_status.recall.prepare.{role}.{lane}.v3");
    // The number becomes the suffix .v3 only when such a row exists; there is no fourth variant,
    // so the result is empty.
    EXPECT_EQ(lookup_status_label("role_status.recall.prepare.{role}.{lane}", 4), "");
}

TEST(StatusCopy, KnowsTheTextsThatAreNotConfirmed) {
    for (const char* unconfirmed :
         {"top_status.recall.prepare.mid.v1", "trade_copy.adc.short_trade.missing.self_health.bot",
          "role_conclusion.missing.self_health+self_resource.mid.mid",
          "top_status.push_lane.prepare.top.stabilizing.v1", "jungle.supply_check.official.v0",
          "gank_window_go_top.verifying.v1"})
        EXPECT_TRUE(is_unconfirmed_copy(unconfirmed)) << unconfirmed;
    // Near misses of the keys above: another variant number, an empty part where the lane belongs,
    // and text after the end. A placeholder needs some content, and the key must match to its last
    // character.
    for (const char* confirmed :
         {"", "top_status.recall.prepare.mid.v2", "top_status.recall.prepare..v1", "top_status.recall.prepare.mid.v1.x",
          "jungle.supply_check.official.v2", "gank_window_go.top"})
        EXPECT_FALSE(is_unconfirmed_copy(confirmed)) << confirmed;
}

TEST(StatusCopy, FillsPlaceholders) {
    struct Case {
        StatusCopyContext context;
        const char* expected;
    };
    // Labels need an exact lower-case match: "bot" gives its own lane label, while "BOT" gets the
    // general one though {lane} still prints it as given. {role} is lower-cased. An empty lane
    // prints as unknown and an empty objective as other, but an empty role or action leaves
    // nothing.
    const Case cases[] = {
        {{"JUNGLE", "bot", "dragon_soul", "dive"}, "下路 小龙 越塔 jungle bot dragon_soul dive"},
        {{"", "BOT", "elder_dragon", "Dive"}, "目标路 资源 换血  BOT elder_dragon Dive"},
        {{"TOP", "", "", ""}, "目标路 资源 换血 top unknown other "},
    };
    for (const Case& c : cases)
        EXPECT_EQ(render_status_copy_text("{lane_label} {resource} {action_label} {role} {lane} {objective} {action}",
                                          c.context),
                  c.expected);
    // Names the renderer doesn't know stay in the text, braces included.
    EXPECT_EQ(render_status_copy_text("{state_key}{level}", {}), "{state_key}{level}");
}

TEST(StatusCopy, IsWrittenIntoBubbleAndNote) {
    Json status = parsed(R"({"statusBubble": {"stateKey": "x", "tone": "go"}, "status_bubble": 1,
        "coachNote": {"message": "old"}, "coach_note": {}})");
    // The lane is filled in already, so no row is found and null is returned. The status passed in
    // is left intact, since the next call uses it again.
    EXPECT_TRUE(compose_status_bubble_copy(status, "gank_window_go.top", {.lane = "top"}).is_null());
    status = compose_status_bubble_copy(status, "gank_window_go.{lane}", {.lane = "top"});
    // Both spellings end up with the same bubble, which keeps stateKey and tone and replaces the
    // number 1. The message is rewritten only where a note had one, so the empty coach_note gains
    // just a summary.
    EXPECT_EQ(status, parsed(R"({
        "statusBubble": {"stateKey": "x", "tone": "go", "copyId": "gank_window_go.top", "situation": "上路有抓人机会",
            "options": ["抓上路", "继续刷野"], "label": "上路有抓人机会", "short": "抓上路 · 继续刷野",
            "detail": "抓上路 · 继续刷野"},
        "status_bubble": {"stateKey": "x", "tone": "go", "copyId": "gank_window_go.top", "situation": "上路有抓人机会",
            "options": ["抓上路", "继续刷野"], "label": "上路有抓人机会", "short": "抓上路 · 继续刷野",
            "detail": "抓上路 · 继续刷野"},
        "coachNote": {"message": "上路有抓人机会 / 抓上路 · 继续刷野", "summary": "上路有抓人机会 / 抓上路 · 继续刷野"},
        "coach_note": {"summary": "上路有抓人机会 / 抓上路 · 继续刷野"}})"));
}

TEST(StatusCopy, NamesStateAndLevel) {
    Json bubble = parsed(R"({"botLevels": {"keyLevel": 6}})");
    apply_status_copy(bubble, "{state_key}.verifying.v0", {});
    // The bubble has no state key, so the placeholder becomes "unknown" instead of staying in the
    // id.
    EXPECT_EQ(bubble["copyId"], Json("unknown.verifying.v0"));
    constexpr const char* level_key = "bot_levels.enemy_pair_key_level_risk.{role}.level{level}";
    apply_status_copy(bubble, level_key, {.role = "ADC"});
    EXPECT_EQ(bubble["copyId"], Json("bot_levels.enemy_pair_key_level_risk.adc.level6"));
    // The decision under evidence now comes before the bubble's own level 6. Its level is the text
    // "3", not a number, so the result is level0 and not a return to 6.
    bubble.set("evidence", parsed(R"({"roleDecision": {"botLevels": {"keyLevel": "3"}}})"));
    apply_status_copy(bubble, level_key, {.role = "ADC"});
    EXPECT_EQ(bubble["copyId"], Json("bot_levels.enemy_pair_key_level_risk.adc.level0"));
}

}
}
