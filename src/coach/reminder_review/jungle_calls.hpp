#pragma once
#include <cstdint>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the coach called to the jungler in a finished match
struct RecordedJungleCalls {
    std::vector<Json> calls;       // {gameTimeMs, eventId, call, lane, objective, instance, reason, reasonDetail}
    bool lacks_copies = false;     // some of what he judged can't be told any more
    bool may_be_too_many = false;  // older recordings don't say how near a chance was
};
// Takes the events of the recording in their order. Where the calls themselves weren't kept, they are made once more
// of what the coach judged then.
RecordedJungleCalls recorded_jungle_calls(const std::vector<Json>& events, std::string_view game_id);

// The call as reminders hear of it at a later moment of the match; null once it is over.
Json jungle_call_at(const Json& call, std::uint64_t game_ms, std::uint64_t now_ms);

}
