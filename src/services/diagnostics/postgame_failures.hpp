#pragma once
#include <deque>
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// The latest reviews of matches that failed, as pages and the review itself report them. An area of the bridge's state.
class PostgameFailures {
public:
    void record_postgame_generation_error(Json record);  // another kind of record isn't kept
    Json snapshot() const;

private:
    std::deque<Json> recent_;
};

}
