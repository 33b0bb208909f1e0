#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::rooms {

// What the draft's analysis has found, and who plays: for friends who follow the draft.
Json build_share_dashboards(const Json& analysis, std::string_view focus_role, const Json& inspector,
                            std::uint64_t now_ms);

}
