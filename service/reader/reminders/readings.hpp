#pragma once
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

// What speaks for and against a way to understand a sentence: "he left this amount out", and how much of it
using Evidence = std::vector<std::pair<std::string_view, double>>;

// One such way: what he wants to hear, and when
struct Reading {
    std::string_view kind, text;
    Conditions conditions;
    Evidence evidence;
    double sureness = 0;  // of 1, among all ways
};

// All ways that make sense, the likeliest first. How much each piece of evidence weighs is learned from sentences whose
// meaning is known.
std::vector<Reading> readings_of(const std::vector<Word>& sentence);

}
