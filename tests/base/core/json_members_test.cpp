#include "base/core/json_members.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(JsonMembers, AreErasedAtEveryDepth) {
    Json document =
        parsed(R"([{"raw": {"a": 1}, "b": {"raw": 1, "c": [{"raw": 2, "d": 3}, "raw", null]}, "e": {}}, 1])");
    erase_members(document, [](const Json::Member& member) { return member.key == "raw"; });
    EXPECT_EQ(document, parsed(R"([{"b": {"c": [{"d": 3}, "raw", null]}, "e": {}}, 1])"));
}

}
}
