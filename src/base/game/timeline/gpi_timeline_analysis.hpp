#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// An entry of the match list with what the match's timeline tells about its player. What the match itself already says
// stays, but for zeros that an older analysis left where it knew nothing.
Json build_gpi_timeline_analysis(const Json& entry, const Json& detail, const Json& timeline, std::string_view source,
                                 std::string_view puuid);

bool has_current_timeline_analysis(const Json& entry);  // not one of an earlier kind

bool has_meaningful_value(const Json& value);  // neither null nor a blank text

}
