#pragma once

namespace tarnivel::test {

// Runs the tests that the arguments chose. On a machine that was busy for a moment, one that waits for real windows may
// fail without a fault: such ones are tried once more when TN_SECOND_TRIES names a file, which then gets their names, a
// line each. ./test shows them at its end.
int run_tests();

}
