#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::rooms {

// What the program knows of a draft
struct KnownDraft {
    Json client;  // as windows are told of it
    std::int64_t queue = 0;
    std::string focus_role, style;
    Json lane_correction;
    bool knows_history = false;  // what the player has played lately counts in its analysis
    Json analysis, inspector;
};

// What both teams have shown so far
Json build_share_visible_draft(const KnownDraft& draft, std::uint64_t now_ms);

}
