#include "platform/system/idle_time.hpp"
#include <gtest/gtest.h>
#include "support/display.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(IdleTime, BeginsAnewWithEachMoveOfTheUser) {
    test::Display display;
    const test::Variable variable("DISPLAY", display.name());
    EXPECT_TRUE(test::eventually([] { return system_idle_ms() > 200u; }));
    const TimePoint moved = system_clock().now();
    display.move_pointer(300, 200);
    const auto idle = system_idle_ms();
    ASSERT_TRUE(idle);
    EXPECT_LE(*idle, std::uint64_t((system_clock().now() - moved) / 1ms) + 1);
}

TEST(IdleTime, IsUnknownWithoutADisplay) {
    const test::Variable variable("DISPLAY", ":none");
    EXPECT_EQ(system_idle_ms(), std::nullopt);
}

}
}
