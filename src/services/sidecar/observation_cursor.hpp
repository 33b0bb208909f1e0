#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

// Every frame that the sidecar serves says which one it is. By that frames are put in order.
namespace tarnivel::sidecar {

// When the picture was taken, in Unix milliseconds
struct CaptureWindow {
    std::uint64_t started_ms = 0, ended_ms = 0;
    bool operator==(const CaptureWindow&) const = default;
};
// No window where the frame names none; an error where what it names can't be one.
Result<std::optional<CaptureWindow>> capture_window(const Json& document);

// One run of the sidecar
struct ObservationSource {
    std::string instance_id;
    std::uint64_t generation = 0;
    bool operator==(const ObservationSource&) const = default;
};

struct ObservationCursor {
    std::string frame_id;
    std::optional<double> game_time, timestamp_ms;
    std::optional<CaptureWindow> captured;
    std::optional<ObservationSource> source;
    std::uint64_t sequence = 0;  // counts within a source

    bool operator==(const ObservationCursor&) const = default;  // the same frame
};

std::optional<ObservationCursor> parse_observation_cursor(const Json& document);

// False for pictures that are older than three seconds or come from the future.
bool observation_time_is_fresh(const Json& document, std::uint64_t now_ms);

bool cursor_is_newer(const ObservationCursor& cursor, const ObservationCursor& previous);

// Equal texts for cursors of the same source, sequence, frame and time; only for comparison.
std::string observation_cursor_key(const ObservationCursor& cursor);

}
