#pragma once
#include <optional>
#include <span>
#include <string>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "Ward every 3 minutes | unless I'm dead": what he wants, and when he doesn't
struct Exception {
    std::string rest;  // the sentence without it
    std::string
        moment;  // as if he wanted it right then: "ward every 3 minutes when I'm dead"; empty where that is no moment
    std::string words;       // "unless I'm dead"
    bool is_wanted = false;  // "but not | before | level 9": then he wants it
};
std::optional<Exception> exception_in(std::string_view said, std::span<const Word> sentence);

}
