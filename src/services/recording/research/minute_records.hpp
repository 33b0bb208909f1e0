#pragma once
#include <cstdint>
#include <map>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

inline constexpr std::uint64_t minute_ms = 60'000;

// What the minutes of a match hold, put together record by record: how many there are, and how the players' states
// change
class MinuteRecords {
public:
    explicit MinuteRecords(std::string_view source) : source_(source) {}
    void count(std::uint64_t time_ms);
    void add_state(std::uint64_t time_ms, const Json& shown);  // of a sample that was counted
    Json take();                                               // by time

private:
    std::string_view source_;
    std::map<std::uint64_t, Json> minutes_;
};

}
