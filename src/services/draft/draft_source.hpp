#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::draft {

// Which line-up advice is about: the draft that is on or, once the match runs, the one that is played.
struct DraftSource {
    Json session;  // in the shape of a champion-select session
    bool in_match = false;
};
std::optional<DraftSource> draft_source_payload(const bridge::ServiceContext& context);
bool is_drafting(const bridge::BridgeState& state);

// Names the signed-in user together with the client's player; none while one of them is missing.
std::optional<std::string> draft_account_digest(const bridge::ServiceContext& context);

}
