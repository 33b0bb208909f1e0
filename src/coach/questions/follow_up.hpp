#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the last question was about: for a minute, the next one may be meant to go on from there. Times are those at
// which the match was read.
class QuestionFollowUp {
public:
    Json previous(std::string_view game_key, std::uint64_t read_at_ms) const;  // null when there is nothing
    void remember(std::string_view game_key, std::uint64_t read_at_ms, const Json& plan);

private:
    std::string game_key_;
    std::uint64_t read_at_ms_ = 0;
    Json context_;
};

}
