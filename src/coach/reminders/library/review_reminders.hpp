#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include "coach/reminders/library/library.hpp"

// A player can save a reminder from the review of a match. When it plays in a later one, the review of the first is
// told. Both give null when nothing of that kind has happened.
namespace tarnivel::coach {

struct ReviewPlayback {
    std::span<const ReviewSource> sources;
    const Json& rules;  // in force
    std::string_view game_id, fire_id;
    std::optional<double> game_time;
    std::uint64_t now_ms = 0;
};
Json review_notice_started_record(const ReviewPlayback& playback, const Json& card, const Json& receipt);
Json review_sound_started_record(const ReviewPlayback& playback, std::string_view rule_id, std::string_view sound);

}
