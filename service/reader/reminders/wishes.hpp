#pragma once
#include "service/reader/reminders/readings.hpp"

namespace tarnivel::reader {

// How often and how long, which is said beside the reminder itself
struct Settings {
    std::optional<double> cooldown, delay;
    bool is_for_match = false;
    std::uint64_t most = 0;  // times in a match; 0 without a limit
};

// A reminder as he may have meant it
struct Wish {
    std::string_view kind;
    Conditions conditions;
    std::string text;  // with its no
    Settings settings;
    bool has_own_text = false;
    double sureness = 0;  // of 1, among all
    Evidence evidence;
};

// The likeliest first
std::vector<Wish> likely_wishes(std::string_view said);

}
