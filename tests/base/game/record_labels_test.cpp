/*
 * Checks the translation of Chinese labels into English inside JSON records, which are changed in
 * place. Fixed phrases are replaced as a whole, and composed ones are taken apart into time,
 * subject and outcome and put together again.
 */
#include "base/game/record_labels.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(RecordLabels, AreReadInEnglish) {
    struct Case {
        const char *chinese, *english;
    };
    // A text is translated completely or left as it was. "+1" is read as 1 and gives the singular
    // "game", while x is no number and changes nothing. The same holds for a beginning that is no
    // clock time, and for a lane where an objective is expected before the colon.
    const Case cases[] = {
        {"已打出", "Success"},
        {"下路", "Bot"},
        {"连续完成 3 局", "Complete 3 games in a row"},
        {"连续完成 +1 局", "Complete 1 game in a row"},
        {"连续完成 x 局", "连续完成 x 局"},
        {"这局不是打野，挑战不记录", "You are not playing Jungle this game, so the challenge is not recorded."},
        {"你参与了上路击杀或助攻。", "You got a kill or assist in top lane."},
        {"你参与了敌方上路击杀或助攻。", "You got a kill or assist on the enemy top laner."},
        {"敌方打野最近在左半区露头", "敌方打野最近在左半区露头"},
        {"12:30 出现无收益阵亡。", "12:30: died without a trade."},
        {"08:15 小龙资源时机 · 已控到", "08:15 Dragon timing · Secured"},
        {"12:30 上路对拼 · 已打出", "12:30 Top lane fight · Success"},
        {"开局 上路对拼 · 已打出", "开局 上路对拼 · 已打出"},
        {"小龙：敌方打野暂时不在资源侧，人数领先，可以先占资源区。",
         "Dragon: The enemy jungler is not on the objective side right now, You have more players, so take the "
         "objective area first."},
        {"上路：人数领先，可以先占资源区。", "上路：人数领先，可以先占资源区。"},
    };
    for (const Case& c : cases) {
        // The label stands under title at the top of the record, a place where labels are
        // translated.
        Json record = Json::object({{"title", c.chinese}});
        localize_lane_labels(record);
        EXPECT_EQ(record["title"], Json(c.english));
    }
}

TEST(RecordLabels, AreFoundWhereverTheyStandAndNothingElseIsTouched) {
    // The name of a member and its place decide, not its text. The same word is translated as
    // laneLabel but stays as label and as the title inside summary. The number in the list has to
    // survive.
    Json document = parsed(R"({"items": [{"laneLabel": "上路", "label": "上路"}], "evidence_labels": ["小龙", 7],
                               "summary": {"title": "上路"}})");
    localize_lane_labels(document);
    EXPECT_EQ(document, parsed(R"({"items": [{"laneLabel": "Top", "label": "上路"}], "evidence_labels": ["Dragon", 7],
                                   "summary": {"title": "上路"}})"));
}

}
}
