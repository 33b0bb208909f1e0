#include "base/core/env_flags.hpp"
#include <gtest/gtest.h>
#include "support/surroundings.hpp"

namespace tarnivel {

TEST(EnvFlags, KnowsWhatCountsAsOn) {
    for (const char* on : {"1", "on", "yes", "true", " YES\t", "True", "\u3000on"})
        EXPECT_TRUE(is_switched_on(on)) << on;
    for (const char* off : {"", "0", "2", "off", "no", "false", "on off", "11"})
        EXPECT_FALSE(is_switched_on(off)) << off;
}

TEST(EnvFlags, TheFirstSwitchOfAListDecides) {
    const test::Variable a("TN_TEST_A", "0"), b("TN_TEST_B", "on"), c("TN_TEST_C", "1"), d("TN_TEST_D", std::nullopt);
    EXPECT_EQ(first_switched_on({"TN_TEST_D", "TN_TEST_A", "TN_TEST_B", "TN_TEST_C"}), "TN_TEST_B");
    EXPECT_EQ(first_switched_on({"TN_TEST_A", "TN_TEST_D"}), std::nullopt);
    EXPECT_EQ(env_or("TN_TEST_D", "none"), "none");
    EXPECT_EQ(env("TN_TEST_A"), "0");
}

}
