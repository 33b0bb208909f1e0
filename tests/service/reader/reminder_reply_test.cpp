#include "service/reader/reminders/reminder_reply.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "support/reader/known.hpp"

namespace tarnivel::reader {
namespace {

Json reply(std::string_view said, std::string_view mode = "settings", const Json& match = {}) {
    return reply_to_reminder(Json::object({{"text", said}, {"mode", mode}, {"match", match}})).value_or(Json());
}
const Json& spec_of(const Json& reply) {
    return reply["branches"].is_array() ? reply["branches"][0]["spec"] : reply["spec"];
}

TEST(ReminderReply, SpeaksOfMomentsInTheProgramsOwnWords) {
    std::string unread;
    for (const std::string& line : sentences_in("tests/service/reader/meant_reminders.txt"))
        for (const char* mode : {"settings", "in_game"}) {
            const Json answer = reply(std::string_view(line).substr(0, line.rfind(" | ")), mode);
            if (std::string_view(text_of(answer["kind"])) == "clarify") continue;
            for (const Json& phrase : spec_of(answer)["conditions"].items()) {
                const auto condition = coach::parse_condition_phrase(text_of(phrase));
                if (!condition || !coach::is_valid_condition({}, *condition))
                    unread += fmt::format("{}\n    {}\n", line, text_of(phrase));
            }
        }
    EXPECT_EQ(unread, "");
}

}
}
