/*
 * Asks for one rule id after another whether its notice may be spoken, with some lessons known to
 * the state.
 */
#include "coach/reminders/engine/notice_acceptance.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

TEST(NoticeAcceptance, ALessonIsSpokenWhileItsMomentLasts) {
    ReminderEngineState state;
    // The lesson mid-teach-1 is refused although last_match has it as true, so that entry alone
    // doesn't carry it.
    state.teaching_progress = {{"mid-teach-1", false}};
    state.last_match = {{"mid-teach-1", true}, {"opening-book-1", true}};
    struct Case {
        Json rule;
        bool holds;
    };
    const Case cases[] = {{{}, true},
                          {"r1", true},
                          {"mid-teach-1", false},
                          {"opening-book-1", true},
                          {"opening-book-2", false},
                          {"jungle-teach-1", false}};
    for (const Case& c : cases)
        EXPECT_EQ(notice_in_teaching_window(state, Json::object({{"ruleId", c.rule}})), c.holds) << c.rule.to_text();
}

}
}
