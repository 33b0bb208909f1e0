/*
 * Checks that a completion method is brought to one spelling of its fields, with its id trimmed,
 * and that input of the wrong type gives nothing.
 */
#include "coach/quests/completion_methods.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(CompletionMethods, AreReadUnderAllTheirNames) {
    EXPECT_EQ(completion_method_entry(parsed(R"({"methodId": " m7 ", "name": "Ward river", "points": 15})")),
              parsed(R"({"id": "m7", "label": "Ward river", "scorePoints": 15})"));
    // Points written as text count as 0, not 15.
    EXPECT_EQ((*completion_method_entry(parsed(R"({"scorePoints": "15"})")))["scorePoints"], Json(0));
    EXPECT_FALSE(completion_method_entry("m7"));
    EXPECT_EQ(json_string_value("why"), Json("why"));
    EXPECT_FALSE(json_string_value(7));
}

}
}
