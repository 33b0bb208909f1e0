#pragma once
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

// What a sentence for a reminder may mean by its likeness to known ones
namespace tarnivel::reader {

// "Dragon dead, go top" is a reminder where reminders are written, and elsewhere talk: there he must ask for one.
enum class WrittenIn { editor, talk };
double sureness_of_wish(const std::vector<Word>& sentence, WrittenIn place);  // of 1

// "Use quick cast": whether he tells himself what to do, and asks for nothing
bool is_order_to_himself(Part sentence);

// A kind of moment: of "kinds" in service/resources/reminders.json, "cant", or several at once
struct LikelyMoment {
    std::string_view kind;
    double sureness = 0;  // of 1
};
constexpr std::string_view several = "several";
std::vector<LikelyMoment> likely_moments(const std::vector<Word>& sentence, std::string_view text);

bool is_for_friend(std::string_view text);  // "follow her", "跟着她": he may well mean a teammate

// As if he had asked to hear something at this moment alone
std::vector<LikelyMoment> moments_in(Part when);

// The traits of all but that text: what he wants to hear says nothing about when.
std::vector<std::uint32_t> traits_of_moment(const std::vector<Word>& sentence, std::string_view text);

// What the sentence says besides that, the moment among it
std::vector<Word> without_text(std::string_view text, const std::vector<Word>& sentence);

bool names_something(Part part);  // "yell" and "if" are no moment by themselves
bool begins_in(std::string_view text, const Word& word);
bool is_amount(const Word& word);
bool is_count(const Word& word);  // of people and things, too

}
