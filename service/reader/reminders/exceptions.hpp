#pragma once
#include <optional>
#include <string>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "Ward every 3 minutes | unless I'm dead": what he wants, and when he doesn't
struct Exception {
    std::string rest;        // the sentence without it
    std::string moment;      // as if he wanted it then: "ward when I'm dead"; empty where that is no moment
    std::string words;       // "unless I'm dead"
    std::string alone;       // "tell me when I'm dead"
    bool is_wanted = false;  // "but not | before | level 9": then he wants it
};
std::optional<Exception> exception_in(std::string_view said, Part sentence);

// "Not before 8 minutes, but after that …", "六级之前别开团，六级以后…": what is wanted from then on, which is told
// with that time. Until then he refuses it.
std::optional<std::string> wanted_later(std::string_view said, Part sentence);

// "When he dies say push, when he's back | say leave": what makes another reminder, and may be nothing
Part next_request(Part sentence);

}
