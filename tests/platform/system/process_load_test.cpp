#include "platform/system/process_load.hpp"
#include <gtest/gtest.h>
#include "platform/system/child_process.hpp"

namespace tarnivel {
namespace {

TEST(ProcessLoad, IsLoweredAndReadBack) {
    const ProcessHandle process = start_detached({.path = "sleep", .arguments = {"60"}}).value();
    EXPECT_EQ(cpu_priority(process), CpuPriority::other);
    ASSERT_TRUE(lower_priority(process));
    EXPECT_EQ(cpu_priority(process), CpuPriority::below_normal);
    EXPECT_GT(working_set_bytes(process).value_or(0), 10'000u);

    ASSERT_TRUE(process.end());
    ASSERT_TRUE(process.wait(Scope().within(10s)));
    EXPECT_FALSE(working_set_bytes(process));
}

}
}
