#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "services/diagnostics/snapshots.hpp"

// How the game fills the screen, and on what: noted once for each match, for the last five
namespace tarnivel::diagnostics {

class GameDisplays {
public:
    // What is known at this moment: "windowMode", "exclusiveFullscreen", "monitorRefreshHz", "monitorGpu" and
    // "displays", each null while it can't be told.
    using Probe = std::function<Json()>;

    // Asks only until all of it is known, and a few times at most.
    void observe(const SamplingMoment& moment, const Probe& probe);
    Json snapshot() const;

private:
    std::optional<std::int64_t> game_id_;
    bool in_game_ = false;
    int probes_ = 0;
    std::deque<Json> matches_;
};

// What may be kept of "gameDisplayObservations". What was reduced once stays as it is.
Json project_game_display_observations(const Json& value);

}
