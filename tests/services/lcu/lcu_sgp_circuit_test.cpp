#include "services/lcu/lcu_sgp_circuit.hpp"
#include <gtest/gtest.h>
#include "support/client_link/running_link.hpp"

namespace tarnivel::lcu {
namespace {

TEST(SgpCircuit, OpensForAMinuteAfterThreeFailures) {
    ScriptedLink program;
    const auto fail_once = [&] { record_sgp_failure(program.link, "timeline", "down"); };
    fail_once();
    fail_once();
    EXPECT_FALSE(sgp_circuit_open(program.link));
    fail_once();
    EXPECT_TRUE(sgp_circuit_open(program.link));
    EXPECT_EQ(program.log.count("SGP requests are failing"), 1);

    program.clock.advance(30s);
    fail_once();
    EXPECT_EQ(program.log.count("SGP requests are failing"), 2);
    program.clock.advance(59s);
    EXPECT_TRUE(sgp_circuit_open(program.link)) << "counted from the last failure";
    program.clock.set_unix_ms(0);
    program.clock.advance(1s);
    EXPECT_FALSE(sgp_circuit_open(program.link)) << "whatever the wall clock says";

    fail_once();
    EXPECT_TRUE(sgp_circuit_open(program.link)) << "at once, without an answer in between";
    reset_sgp_circuit(program.link);
    EXPECT_FALSE(sgp_circuit_open(program.link));
    fail_once();
    EXPECT_FALSE(sgp_circuit_open(program.link));
}

}
}
