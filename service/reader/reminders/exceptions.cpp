#include "service/reader/reminders/exceptions.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/left_out.hpp"

namespace tarnivel::reader {

namespace {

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

std::optional<Exception> exception_in(std::string_view said, Part sentence) {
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
    if (inside != sentence.end() && means_any(*inside, {"before", "not_before"})) {
        found.is_wanted = true;
        ++inside;
    }
    const std::string_view excepted = kind == "before"           ? between(words.data(), marker->text.data())
                                      : inside == sentence.end() ? ""
                                                                 : between(inside->text.data(), words.end());
    found.alone = is_ascii(said) ? fmt::format("tell me when {}", excepted) : fmt::format("{}提醒我", excepted);
    if (kind != "before" && inside != sentence.end())
        found.moment = joined(joined(before, is_ascii(said) ? "when" : "如果"), joined(excepted, after));
    return found;
}

std::optional<std::string> wanted_later(std::string_view said, Part sentence) {
    // "Before | 6", "not | 6 | yet", "还没 | 六级"
    const auto is_moment = [](const Word& word) { return means_any(word, {"level", "moment", "small"}); };
    const auto is_limit = [&](const Word& word) {
        const Part rest(&word + 1, sentence.data() + sentence.size());
        return means_any(word, {"before", "until"}) ||
               (word.as("negation") &&
                std::ranges::any_of(rest.first(std::min<std::size_t>(rest.size(), 2)), is_moment));
    };
    const auto ends = [](const Word& word) { return means_any(word, {"stop", "but", "later"}); };
    const auto refuses = [](const Word& word) { return means_any(word, {"no", "forbid"}); };
    const Place limit = std::ranges::find_if(sentence, is_limit), end = std::find_if(limit, sentence.end(), ends),
                next = std::find_if_not(end, sentence.end(), ends), begin = std::find_if_not(limit, end, is_limit);
    const Part refusal(sentence.begin(), end), rest(next, sentence.end());
    if (rest.size() < 2 || begin == end || std::ranges::none_of(refusal, refuses) || says_any(refusal, {"clause"}))
        return {};
    // "8分钟 | 之后", "after | 5 min"
    if (says_any(rest.first(2), {"after"}) && says_any(rest.first(2), {"time", "moment", "level"}))
        return fmt::format("{}{}", !is_ascii(said) && next->as("time") ? "开局" : "",
                           between(next->text.data(), said.end()));
    if (!(next - 1)->as("later")) return {};
    // "Mundo is six", "六级 | 之前", "前 | 五分钟"
    const bool is_said_first = limit != sentence.begin() && limit->text.ends_with("前");
    const std::string_view moment =
        is_said_first    ? between(said.data(), limit->text.data())
        : is_ascii(said) ? between(begin->text.data(), (std::find_if(begin + 1, end, refuses) - 1)->text.end())
                         : std::find_if(begin, end - 1, is_moment)->text;
    return joined(is_ascii(said) ? fmt::format("after {},", moment) : fmt::format("{}之后", moment),
                  between(next->text.data(), said.end()));
}

Part next_request(Part sentence) {
    const Place first = first_of(sentence, {"ask"}), end = sentence.end(),
                next =
                    first == end ? end : std::find_if(first + 1, end, [](const Word&word) { return word.as("ask"); });
    Place begin = next;
    while (begin > first && !means_any(*(begin - 1), {"stop", "and"})) --begin;
    if (next == end || begin <= first || std::none_of(sentence.begin(), begin, tells_when)) return {};
    return (begin - 1)->text.ends_with("when") || std::any_of(begin, end, tells_when) ? Part(begin, end) : Part();
}

}
