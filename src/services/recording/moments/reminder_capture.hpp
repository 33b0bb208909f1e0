#pragma once
#include <cstdint>
#include <string_view>
#include "services/recording/moments/live_moments.hpp"

namespace tarnivel::recording {

struct Recorder;

// Where the reminders of this match are collected: only while it is recorded and played, by a user who has agreed to
// it.
SharedLiveMoments live_moments_of_game(const Recorder& recorder, std::int64_t game_id);

// The overlay's window, as far as it concerns pictures of it
class OverlayView {
public:
    virtual ~OverlayView() = default;
    virtual std::optional<OverlayPlace> place() const = 0;  // nothing while nobody can see it
    virtual Result<std::string> take_picture(const Scope& scope, const PageArea& area) const = 0;  // a PNG
};

// While a reminder shows, the overlay hands over how it looks and sounds. The payload names it by `gameId`, `fireId`
// and `ruleId`; its `action` is "check", "frame" (then answers {tick, sampled}), "confirm" or "audio". True when that
// was taken; null when it isn't wanted.
Json handle_reminder_capture(const Recorder& recorder, const OverlayView& overlay, const Json& payload,
                             const Scope& scope);
Json handle_reminder_capture(const Recorder& recorder, std::string_view window, const Json& payload,
                             const Scope& scope);

}
