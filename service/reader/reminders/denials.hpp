#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What he says no to: "isn't | missing", "fewer than | 3 kills", "until | I'm 6"
struct Denials {
    std::string_view excluded;    // what the moment's phrase tells and he doesn't want, as he put it
    bool is_until = false;        // he wants it until then
    std::vector<bool> expressed;  // which words are a no that the phrase says as well, or what it denies
};

// `held` are the words that the phrase was filled with, or that name its kind. A phrase that is only near to what he
// means may leave out more.
Denials denials_in(Part when, std::string_view phrase, const std::vector<bool>& held, bool is_near_it);

// "我到6级" becomes "我等级小于6级", with how often that is said, from that phrase on; false where the program knows no
// opposite.
bool turn_round(Json& phrases, std::size_t first = 0);

}
