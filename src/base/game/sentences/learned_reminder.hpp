#pragma once
#include <span>
#include <string>
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// With people joined
std::vector<Word> words_of_reminder(std::string_view text);

constexpr std::string_view several = "several";  // moments at once

// "Ahead in levels" for "behind in levels": they are said in much the same words. Empty for most kinds.
std::string_view opposite_of(std::string_view kind);

// What a sentence for a reminder means by its likeness to known ones
struct LearnedReminder {
    std::string_view kind;  // of "kinds" in resources/service/reminders.json, else "cant" or "no_reminder"
    double sureness = 0;    // of 1
    std::string_view text;  // what he wants to hear; empty where he only wants to know that it has happened
    bool may_be_opposite = false;
};
// "Dragon dead, go top" is a reminder where reminders are written, and elsewhere talk: there he must ask for one.
enum class WrittenIn { editor, talk };
LearnedReminder recognize_reminder(const std::vector<Word>& sentence, WrittenIn place);

// What else it may be where it is no more than likely that nobody can know when that is
LearnedReminder known_moment(const LearnedReminder& unseen, const std::vector<Word>& sentence);

// The traits of all but that text: what he wants to hear says nothing about when.
std::vector<std::uint32_t> traits_of_moment(const std::vector<Word>& sentence, std::string_view text);

// What the sentence says besides that, the moment among it
std::vector<Word> without_text(const LearnedReminder& reminder, const std::vector<Word>& sentence);

// What he wants to hear where the moment alone would say nothing: the likeliest words for it, however unlikely
std::string_view likeliest_text(const std::vector<Word>& sentence);

// As if he had asked to hear something at this moment alone, and that is none of some kinds
LearnedReminder moment_in(std::span<const Word> when, Words others = {});

bool names_something(std::span<const Word> part);  // "yell" and "if" are no moment by themselves
bool begins_in(std::string_view text, const Word& word);

// What is said of a moment for which he left no words: "Baron is up"
std::string usual_text(std::string_view kind, const std::vector<Word>& sentence, std::string_view language);

}
