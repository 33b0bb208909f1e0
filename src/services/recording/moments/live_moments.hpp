#pragma once
#include <compare>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "services/recording/moments/overlay_screenshot.hpp"

// How the reminders of a match looked and sounded. A recording collects that in memory, within bounds; after the match
// a few of them become moments. All times are monotonic milliseconds, by the clock of the recording's video.
namespace tarnivel::recording {

struct LiveMomentKey {
    std::string fire_id;
    std::string rule_id;
    auto operator<=>(const LiveMomentKey&) const = default;
};
std::optional<LiveMomentKey> live_moment_key(const Json& record);

struct LiveFrame {
    std::shared_ptr<const std::string> image;  // a PNG as text; frames that look alike share it
    std::uint64_t time_ms = 0;
    GameRect rect{};
    std::uint64_t sampled = 0;  // when the picture was taken
};

struct LiveAudio {
    std::string data;  // a WebM as text
    std::uint64_t start_ms = 0;
    double volume = 0;
    bool speech = false;  // the spoken line, else the reminder's sound
};

struct LiveMoment {
    std::vector<LiveFrame> frames;
    std::vector<LiveAudio> audio;
    Json rule;  // null until it is known
    std::uint64_t delivered_at_ms = 0;
    std::optional<LiveFrame> pending;  // until the page confirms that it hadn't changed meanwhile
    bool sound = false;                // it came with a sound
    bool spoken = false;               // and was spoken

    const LiveAudio* audio_of(bool speech) const;
};

class LiveMoments {
public:
    // False when it is full, or the reminder was known.
    bool add(const LiveMomentKey& key, const Json& delivery, std::uint64_t now_ms);
    void keep_rule(const LiveMomentKey& key, const Json& rule);  // the first one counts

    const LiveMoment* find(const LiveMomentKey& key) const;
    LiveMoment* taking(const LiveMomentKey& key, std::uint64_t now_ms);  // none when nothing more is taken for it

    // These take what a page hands over, or refuse it.
    bool confirm_frame(LiveMoment& moment, const Json& payload, std::uint64_t now_ms);
    bool add_audio(LiveMoment& moment, const Json& payload, std::uint64_t now_ms);

private:
    std::uint64_t room() const;

    std::map<LiveMomentKey, LiveMoment> moments_;
    std::uint64_t bytes_ = 0;
};
using SharedLiveMoments = std::shared_ptr<Guarded<LiveMoments>>;  // whoever asks for several things keeps the lock

bool takes_frame(const LiveMoment& moment, std::uint64_t now_ms);
// The last frame again, while it is young and the page says that nothing has changed since
std::optional<LiveFrame> repeated_frame(const LiveMoment& moment, const GameRect& rect, std::uint64_t sampled,
                                        std::uint64_t now_ms);

}
