/*
 * Checks that progress events of a quest state become toasts once. take_progress_toasts reads the
 * state and a set of keys already told and adds to that set, so a second call with the same set
 * brings nothing.
 */
#include "coach/quests/progress_toasts.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json state_with(std::string_view task) {
    return parsed(fmt::format(R"({{"state": "available", "tasksById": {{"t": {}}}}})", task));
}

TEST(ProgressToasts, TellEachWinOfPointsOnce) {
    std::set<std::string, std::less<>> told;
    // Just the first event makes a toast: b has scorePoints 0, which wins over its points 3, the
    // third has no key to remember it by, and the last repeats a under another spelling.
    const Json state = state_with(R"({"name": "补刀", "rawScore": 12, "grade": "B", "progressEvents": [
        {"dedupeKey": "a", "scorePoints": 3, "label": "10 ahead"}, {"eventId": "b", "scorePoints": 0, "points": 3},
        {"scorePoints": 2}, {"dedupe_key": "a", "points": 3}]})");
    const std::vector<Json> toasts = take_progress_toasts(state, told);
    ASSERT_EQ(toasts.size(), 1);
    EXPECT_EQ(toasts[0]["title"], Json("✅ 补刀 +3分"));
    EXPECT_EQ(toasts[0]["reason"], Json("10 ahead"));
    EXPECT_EQ(toasts[0]["task_id"], Json("t"));
    EXPECT_EQ(toasts[0]["progressText"], Json("当前分数：12分·B"));
    EXPECT_THAT(take_progress_toasts(state, told), testing::IsEmpty());

    Json unavailable = state;
    unavailable.set("state", "unavailable");
    // Otherwise the keys told above would empty the list whatever the state says.
    told.clear();
    EXPECT_THAT(take_progress_toasts(unavailable, told), testing::IsEmpty());
}

TEST(ProgressToasts, SayHowFarTheTaskIs) {
    struct Case {
        const char *task, *text;
    };
    // A pending grade is left out of the text, and a currentProgressText in the detail replaces
    // the built one.
    for (const Case& c : {Case{R"("rawScore": 12, "grade": "pending")", "当前分数：12分"},
                          Case{R"("detail": {"currentProgressText": "half"}, "grade": "A")", "half"}}) {
        std::set<std::string, std::less<>> told;
        const Json state =
            state_with(fmt::format(R"({{{}, "progressEvents": [{{"eventId": "e", "points": 1}}]}})", c.task));
        EXPECT_EQ(take_progress_toasts(state, told).at(0)["progress_text"], Json(c.text));
    }
}

}
}
