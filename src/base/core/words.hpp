#pragma once
#include <string>
#include <string_view>

// Words within texts that people write by hand
namespace tarnivel {

bool is_ascii(std::string_view text);

// The first place from there on where no ASCII letter touches the word; npos without one.
std::size_t find_word(std::string_view text, std::string_view word, std::size_t from = 0);

// Its words with one space between them, and of that the first characters
std::string clip_text(std::string_view text, std::size_t characters);

std::string letters_and_digits(std::string_view text);  // "Nunu & Lee-Sin": "nunuandleesin"

}
