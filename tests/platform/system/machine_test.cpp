#include "platform/system/machine.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(Memory, IsPartlyAvailable) {
    const auto available = available_memory_bytes();
    ASSERT_TRUE(available);
    EXPECT_GT(*available, 10'000'000u);
    EXPECT_LT(*available, physical_memory_bytes());
}

}
}
