#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::mayhem {

// Whether offered augments are being read from the screen, how, and what stands in the way.
Json mayhem_ocr_status(const bridge::ServiceContext& context);

// The last failure was final, nothing has been read since, and it is fresh. `in_match`: a game was being watched.
bool recognition_has_failed(const Json& timeline, bool in_match, std::int64_t now_ms);

}
