#pragma once
#include <string>
#include <string_view>

namespace tarnivel::reader {

// What a player hears who has said no words of his own: "Their mid is missing" for "对面中单已经20秒没露头", by
// resources/usual_words.json. Empty for a phrase that isn't there.
std::string usual_words(std::string_view phrase, std::string_view language);

// "You have {my_cs} CS" for "my cs", which he wants to be told at that moment; empty for other words
std::string told_figure(std::string_view wanted, std::string_view moment, std::string_view language);

}
