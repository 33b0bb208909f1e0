#include "services/diagnostics/reminder_summary.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(ReminderSummary, HasNoneOfThePlayersWords) {
    const char* library = R"({"looseRules": [{"text": "Marek, ward", "conditions": [{"kind": "at_time"}]}]})";
    // A run that can't read his settings keeps what it began with beside its own.
    const Json told =
        with_reminders_summed_up(parsed(fmt::format(R"({{"clientLocale": "en-US", "coachReminderLibraryV4": {0},
                                "standInBeganWith": {{"clientLocale": "en-US", "coachReminderLibraryV4": {0}}}}})",
                                                    library)));
    EXPECT_THAT(told.to_text(), testing::Not(testing::HasSubstr("Marek")));
    EXPECT_EQ(told["standInBeganWith"], parsed(R"({"clientLocale": "en-US", "coachReminderLibraryV4":
                                                   {"reminders": 1, "conditions": {"at_time": 1}}})"));
}

}
}
