#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include "commands/postgame/payload/match_roster.hpp"

// What the minutes of the official timeline tell about a match's economy.
namespace tarnivel::commands {

// {"t", "diff"}: our gold minus theirs. Of frames in which anybody is missing there is none.
Json::Items gold_trend(const Json& timeline, const MatchRoster& roster);

// The player and the lane's opponent after 10, 14, 15 and 20 minutes: "postgame_segmented_metrics_v1". Who isn't known
// has the number 0.
Json lane_economy_checkpoints(const Json& timeline, std::string_view source, std::int64_t focus, std::int64_t opponent);

// Adds what was there before and after each episode, and what happened in it.
void enrich_review_episodes(std::span<Json> episodes, const Json& timeline, std::span<const Json> events,
                            std::int64_t focus, const MatchRoster& roster);

}
