#include "service/reader/reminders/exceptions.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

using Place = std::span<const Word>::iterator;

bool excepts(const Word& word) { return word.as("excepting") && !word.as("hush"); }

bool ends_clause(const Word& word) { return means_any(word, {"stop", "ask", "forbid", "otherwise"}); }

// "除了 | 大龙 | 以外", "除了 | 大龙 | 其他龙": as far as he names what is meant
Place end_of_name(Place begin, Place end) {
    constexpr std::string_view closing[] = {"以外", "之外", "外", "的时候", "时"};
    const Place clause = std::find_if(begin, end, ends_clause);
    for (Place word = begin; word != clause; ++word)
        for (const std::string_view close : closing)
            if (std::string_view(word->text.data(), (clause - 1)->text.end()).starts_with(close))
                return std::find_if(word, clause, [&](const Word& next) {
                    return next.text.data() >= word->text.data() + close.size();
                });
    return begin == clause ? clause : begin + 1;
}

std::string joined(std::string_view before, std::string_view after) {
    return fmt::format("{}{}{}", trim(before), is_ascii(before) ? " " : "", trim(after));
}

}

std::optional<Exception> exception_in(std::string_view said, std::span<const Word> sentence) {
    constexpr std::ptrdiff_t most = 4;  // nobody says more of them, and each doubles the ways to read the rest
    const Place marker = std::ranges::find_if(sentence, excepts);
    if (marker == sentence.end() || std::ranges::count_if(sentence, excepts) > most) return {};
    const std::string_view kind = marker->as("excepting")->value;
    Place begin = marker, inside = std::find_if_not(marker, sentence.end(), excepts), end = inside;
    if (kind == "before") {
        // "提醒我 | 别说" forbids it.
        while (begin != sentence.begin() && !ends_clause(*(begin - 1))) --begin;
        if (begin == marker || (end != sentence.end() && !end->as("stop"))) return {};
    } else if (kind == "name") {
        end = end_of_name(inside, sentence.end());
    } else {
        // "Unless I'm dead | when Baron is up"
        const auto ends = [&](const Word& word) {
            return ends_clause(word) || (&word != &*inside && word.as("clause"));
        };
        end = std::find_if(inside, sentence.end(), ends);
    }
    if (begin == end) return {};
    const std::string_view words = between(begin->text.data(), (end - 1)->text.end()),
                           before = between(said.data(), begin->text.data());
    if (end != sentence.end() && end->as("otherwise")) ++end;
    const std::string_view after = end == sentence.end() ? "" : between(end->text.data(), said.end());
    Exception found{joined(before, after), "", std::string(words)};
    if (inside != sentence.end() && inside->as("before")) {
        found.is_wanted = true;
        ++inside;
    }
    if (kind != "before" && inside != sentence.end())
        found.moment = joined(joined(before, is_ascii(said) ? "when" : "如果"),
                              joined(between(inside->text.data(), words.end()), after));
    return found;
}

}
