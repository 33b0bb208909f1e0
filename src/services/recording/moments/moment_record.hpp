#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What followed on a reminder, by the official record of the match
struct HighlightOutcome {
    std::uint64_t first_ms = 0;  // from the reminder to the first kill
    std::uint64_t last_ms = 0;   // and to the last one of that fight
    std::uint8_t kills = 0;      // the player's own
    std::uint8_t assists = 0;
    bool died = false;
    std::optional<std::string> lane;
    double cue_sec = 0;  // from the clip's start to the reminder

    Json to_json() const;
    static std::optional<HighlightOutcome> read(const Json& record);
    bool operator==(const HighlightOutcome&) const = default;
};

// What a clip shows and plays beside the match; the bits of `tracks`
namespace moment_tracks {
inline constexpr std::uint8_t overlay = 1, sound = 2, speech = 4;
}

// A few seconds of a match around a reminder that was seen or heard
struct Moment {
    std::string id;          // 32 hexadecimal digits
    std::string session;     // the recording that it is of
    std::int64_t game = 0;   // the match
    std::uint64_t date = 0;  // when the recording began, in Unix milliseconds
    std::uint64_t at = 0;    // of the game, in milliseconds
    double start = 0;        // seconds in the recording's video
    double end = 0;
    bool played = false;      // its sound was heard
    bool review = false;      // it was made from the review of an earlier match
    std::string kind;         // "roam", "cover", "review" or "other"
    bool standalone = false;  // has a clip of its own
    std::uint8_t tracks = 0;  // what that clip shows beside the match; 0 when it was cut from the video
    Json share;               // the reminder as a pack of one rule; null when it can't be passed on
    std::optional<HighlightOutcome> outcome;
    bool portable = false;  // the clip is an MP4 with a name for people
    bool pending = false;   // the clip has still to be made

    std::string document() const;  // as it is stored
    static std::optional<Moment> read(const Json& record);
    bool operator==(const Moment&) const = default;
};

}
