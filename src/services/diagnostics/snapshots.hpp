#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"

namespace tarnivel::diagnostics {

// When a sampling pass looks at the program, and what the game is doing then: the same for all who look in that pass.
struct SamplingMoment {
    std::uint64_t unix_ms = 0;
    TimePoint now;
    GamePhase phase{};  // the phase of the game that counts
    std::optional<std::int64_t> game_id;
};

// What each area of the program tells about itself at this moment, under the name that records give it, and already
// reduced to what may be kept. The areas lie above this one, so they come to it. One managed object.
class Snapshots {
public:
    // Asked from any thread, for support and every few seconds while the program runs: a source copies what is there
    // and waits for nobody. Those that read the disk say so at their registration, and only support asks them.
    using Source = std::function<Json()>;

    // Measures what can't be asked at any time, every five seconds on the thread of the checkpoints: it keeps what it
    // found, for a source that tells it. In the order of their registration.
    using Sampler = std::function<void(const SamplingMoment&)>;

    void add(std::string_view area, Source source);
    void add_sampler(std::string_view name, Sampler sampler);

    Json take(std::string_view area) const;  // null where nobody reports, or where that failed
    void sample(const SamplingMoment& moment) const;

private:
    Guarded<std::map<std::string, Source, std::less<>>> sources_;
    Guarded<std::vector<std::pair<std::string, std::shared_ptr<const Sampler>>>> samplers_;
};

}
