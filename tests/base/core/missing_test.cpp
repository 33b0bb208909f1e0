/*
 * Checks what a function without an implementation returns: missing adapts to the return type,
 * with an error, an empty optional or an empty container.
 */
#include "base/core/missing.hpp"
#include <gmock/gmock.h>
#include "base/core/json.hpp"

namespace tarnivel {
namespace {

Result<int> number() { return missing<"test: a number">(); }
// Both an error and an empty optional would fit this type; the error is expected.
Result<std::optional<int>> maybe_number() { return missing<"test: maybe a number">(); }
std::optional<std::string> text() { return missing<"test: a text">(); }
std::vector<int> numbers() { return missing<"test: numbers", std::vector<int>>(); }

TEST(Missing, GivesTheHonestNothingOfEachReturnType) {
    EXPECT_EQ(number().error().text(), "not_available");
    EXPECT_EQ(maybe_number().error().text(), "not_available");
    EXPECT_EQ(text(), std::nullopt);
    EXPECT_TRUE(numbers().empty());
}

TEST(Missing, IsKnownBeforeAnythingCallsIt) {
    // A superset, since this list also takes in names from elsewhere, such as "test: maybe a
    // number" above.
    EXPECT_THAT(missing_functions(), testing::IsSupersetOf({"test: a number", "test: a text", "test: numbers"}));
}

}
}
