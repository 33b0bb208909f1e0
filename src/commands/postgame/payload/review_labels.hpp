#pragma once
#include <string_view>

// How a review's documents name where their parts come from. The service knows these words.
namespace tarnivel::commands::review_labels {

inline constexpr std::string_view client = "tarnivel";
inline constexpr std::string_view on_demand = "tarnivel_on_demand_v1";
inline constexpr std::string_view official_on_demand = "tarnivel_on_demand_official_v1";
inline constexpr std::string_view timeline_summary = "tarnivel_timeline_summary";
inline constexpr std::string_view roster = "tarnivel-match-context-v1";
inline constexpr std::string_view own_context = "tarnivel-postgame-detail";
inline constexpr std::string_view generator = "tarnivel-app";

}
