#pragma once
#include <cstdint>

namespace tarnivel::bridge {

// Those whose drafts the backend knows: normal, ranked alone and ranked in a team.
constexpr bool is_supported_draft_queue(std::int64_t queue) { return queue == 400 || queue == 420 || queue == 440; }

}
