#pragma once
#include "service/reader/reminders/readings.hpp"

namespace tarnivel::reader {

// What the player hears when his moment has come
struct WordsToHear {
    std::string text;               // empty where he only wants to know that it has happened
    std::string_view heard;         // his own words for it, as they stand in the sentence
    bool are_own = false;           // they say what he asked for, and not only that it has happened
    std::string_view why, refusal;  // what he has to know of it, or why it can't be said: keys of the table's texts
};

// Of his sentence "words" are those that belong to the reminder itself.
WordsToHear words_to_hear(const Reading& reading, const std::vector<Word>& words, const std::vector<Word>& whole,
                          std::string_view said);

}
