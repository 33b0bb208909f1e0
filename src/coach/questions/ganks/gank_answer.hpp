#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct GankRiskAnswer {
    std::string voice_line, caption;
    Json facts;  // {grade, basis, …}
};
// How likely the player is to be ganked, by the match's facts; none where they say nothing of him.
std::optional<GankRiskAnswer> assess_gank_risk(const Json& facts, std::string_view locale);

}
