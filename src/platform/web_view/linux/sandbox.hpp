#pragma once
#include "base/core/result.hpp"

namespace tarnivel {

// Whether web processes can be locked in here. The engine ends the whole program when one can't start in its sandbox,
// so it must be known before.
Result<> try_sandbox();

}
