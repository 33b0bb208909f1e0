#pragma once
#include <cstdint>
#include <string>
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

struct PayloadWishes {
    bool official_only = false;  // nothing that was recorded
    bool is_deep = false;
    bool with_minimap_track = false;
};

// What a match's sources answered, and whose match it was when they were asked. Both answers as pages get them.
struct FetchedMatch {
    std::int64_t game_id = 0;
    std::string account;
    Json detail, timeline;
    PayloadWishes wishes;
};

// The payload, with how far it can be trusted, what was recorded of the match, and its scenes; or why there is none.
// Reads recordings and the match database, and stores there what it has computed. Takes a while.
Json prepare_postgame_payload(const bridge::ServiceContext& context, const FetchedMatch& match);

}
