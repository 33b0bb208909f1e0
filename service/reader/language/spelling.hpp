#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::reader {

// The smallest part of a sentence that can mean something: an English word, a number in digits, a Chinese character or
// a mark. `text` stands in the sentence; `key` is the form in which words are compared, "spawns" and "spawning" alike.
struct Piece {
    std::string_view text;
    std::string key;
    bool is_word = false;    // of letters
    bool is_number = false;  // of digits
};

std::vector<Piece> split_pieces(std::string_view text);

// "輔助" as "辅助": what the program knows of Chinese stands in simplified characters.
std::string in_simplified_characters(std::string_view text);

// Whether one is the other with a slip of the finger: a letter too many, too few, another one, or two that changed
// places
bool is_one_slip_away(std::string_view a, std::string_view b);

}
