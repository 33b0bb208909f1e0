#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// What may be kept of "systemResources". What was reduced once stays as it is.
Json compact_system_resources(const Json& value);

}
