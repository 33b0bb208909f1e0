#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// What may be kept of "proxyContext" and "gameflowObservations". What was reduced once stays as it is.
Json compact_environment_section(std::string_view section, const Json& value);

}
