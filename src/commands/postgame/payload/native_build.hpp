#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// Pages hold a payload and send it back for a review. The stamp tells one that this very program has just made from one
// that lacks what only the program can add.
namespace tarnivel::commands {

struct BuiltPayload {
    std::int64_t game_id = 0;
    std::string_view account;
    std::int64_t now_ms = 0;
};
void stamp_native_build(Json& payload, const BuiltPayload& built);
bool take_native_build_stamp(Json& payload, const BuiltPayload& expected);  // it goes in any case

}
