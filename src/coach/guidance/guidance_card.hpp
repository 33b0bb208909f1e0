#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The card of "tarn:live-guidance-update", as it is made of what the backend or an evaluator has to tell. Readers know
// its fields under one name or the other, so both are there.
namespace tarnivel::coach {

// A tip of the backend. The trigger is for tips that name none.
Json build_tip_card(const Json& tip, std::string_view trigger, std::uint64_t now_ms);
// A status that the authority has chosen
Json build_status_card(const Json& status, std::uint64_t now_ms);

// Takes away what the overlays show of a status.
struct StatusClear {
    std::string role;
    std::optional<double> game_time;  // none before the first tick
    std::string_view reason;
    Json status_version;     // from the status authority
    Json position_estimate;  // of a player whose icon is hidden; else null
};
Json build_status_clear_card(const StatusClear& clear, std::uint64_t now_ms);

// What the backend says itself: a tip can come with the word that it isn't to be shown.
bool should_display_tip(const Json& tip);

std::string_view payload_locale(const Json& payload);               // "en-US" or "zh-CN"
std::string_view normalize_guidance_source(std::string_view text);  // "ai", "ai_strategy" or "rule"

}
