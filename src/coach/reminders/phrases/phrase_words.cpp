/*
 * Cuts short Chinese phrases into pieces and reads numbers, durations and quotes out of them. The
 * take functions shorten the view they are given and tell whether they did, so callers chain them
 * and go on with what is left. Larger readers split at a separator and pass the halves down: a
 * duration at 分钟 or 分, a number at 百 and then at 十. No text is copied on the way: returned views
 * point into the caller's text or into the word tables, so the caller's text must outlive them.
 */
#include "coach/reminders/phrases/phrase_words.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view quote_pairs[][2] = {{"「", "」"}, {"“", "”"}, {"\"", "\""}};

// A mark at the text's end that doesn't belong to what it says; empty when there is none
std::string_view punctuation_at(std::string_view text,
                                bool (std::string_view::*stands_there)(std::string_view) const noexcept) {
    // The mark itself is returned because its length differs: a Chinese mark takes three bytes in
    // UTF-8, an ASCII one a single byte, and the caller cuts off exactly that many.
    for (std::string_view mark : {"，", "。", "！", "？", ",", ".", ";", "!", "?", ":", "："})
        if ((text.*stands_there)(mark)) return mark;
    return {};
}

std::optional<int> chinese_digit(std::string_view text) {
    constexpr PhraseWord digits[] = {{"〇", "0"}, {"零", "0"}, {"一", "1"}, {"二", "2"}, {"两", "2"}, {"三", "3"},
                                     {"四", "4"}, {"五", "5"}, {"六", "6"}, {"七", "7"}, {"八", "8"}, {"九", "9"}};
    const auto digit = meaning_of(digits, text);
    return digit ? std::optional(digit->front() - '0') : std::nullopt;
}
// A digit that multiplies or is added must not be zero, so "零百" and "二十零" are refused.
std::optional<int> chinese_factor(std::string_view text) {
    const auto digit = chinese_digit(text);
    return digit == 0 ? std::nullopt : digit;
}

// Either side of 十 may be missing: "十五" has nothing before it, which counts as 1 and gives 15,
// while "二十" has nothing after it and gives 20. A side that is there but isn't a single digit from
// 1 to 9 refuses the whole text.
std::optional<int> below_hundred(std::string_view text) {
    const auto tens = split_once(text, "十");
    if (!tens) return chinese_digit(text);
    const auto before = tens->first.empty() ? 1 : chinese_factor(tens->first);
    const auto after = tens->second.empty() ? 0 : chinese_factor(tens->second);
    return before && after ? std::optional(*before * 10 + *after) : std::nullopt;
}

// "一百零五" splits into 一 and 零五; the 零 comes off and 五 is added as a unit, giving 105. "一百一十五" has
// no 零, so 一十五 is read as tens and units, giving 115. A 百 without a digit before it isn't a
// number.
std::optional<int> chinese_number(std::string_view text) {
    const auto hundreds = split_once(text, "百");
    if (!hundreds) return below_hundred(text);
    const auto before = chinese_factor(hundreds->first);
    std::string_view rest = hundreds->second;
    if (!before) return {};
    if (rest.empty()) return *before * 100;
    const bool has_no_tens = take_start(rest, "零") || take_start(rest, "〇");
    // "一百五" may mean 105 or 150.
    if (!has_no_tens && !rest.contains("十")) return {};
    const auto after = has_no_tens ? chinese_factor(rest) : below_hundred(rest);
    return after ? std::optional(*before * 100 + *after) : std::nullopt;
}

}

bool take_start(std::string_view& text, std::string_view word) {
    if (!text.starts_with(word)) return false;
    text.remove_prefix(word.size());
    return true;
}

bool take_end(std::string_view& text, std::string_view word) {
    if (!text.ends_with(word)) return false;
    text.remove_suffix(word.size());
    return true;
}

std::optional<std::string_view> meaning_of(PhraseWords words, std::string_view text) {
    const auto found = std::ranges::find(words, text, &PhraseWord::word);
    return found == words.end() ? std::nullopt : std::optional(found->meaning);
}

// The first entry that fits wins and is cut off, so in a table a longer word must stand before one
// it begins with.
std::optional<std::string_view> take_meaning(PhraseWords words, std::string_view& text) {
    const auto found = std::ranges::find_if(words, [&](const PhraseWord& each) { return take_start(text, each.word); });
    return found == words.end() ? std::nullopt : std::optional(found->meaning);
}

// Splits at the first occurrence and drops the separator. Either half may be empty, which callers
// tell apart from no separator at all.
std::optional<TextHalves> split_once(std::string_view text, std::string_view separator) {
    const std::size_t at = text.find(separator);
    if (at == text.npos) return {};
    return TextHalves{text.substr(0, at), text.substr(at + separator.size())};
}

std::string_view without_trailing(std::string_view text, std::span<const std::string_view> endings) {
    // The condition does the work: each round takes one ending off. No ending may be empty, as an
    // empty one fits forever.
    while (std::ranges::any_of(endings, [&](std::string_view ending) { return take_end(text, ending); })) {
    }
    return text;
}

// White space can hide marks and marks can hide white space, as in "。 ！", so both are cut until a
// round finds no mark at either end.
std::string_view normalize_phrase(std::string_view text) {
    for (;;) {
        text = trim(text);
        const std::string_view first = punctuation_at(text, &std::string_view::starts_with);
        text.remove_prefix(first.size());
        // The end is looked at only after the start was cut; a text that is a single mark is empty
        // by then and isn't cut twice.
        const std::string_view last = punctuation_at(text, &std::string_view::ends_with);
        text.remove_suffix(last.size());
        if (first.empty() && last.empty()) return text;
    }
}

std::string_view condition_phrase_core(std::string_view text) {
    text = trim(text);
    for (std::string_view word : {"请在", "等到", "当", "如果", "在"})
        if (take_start(text, word)) break;
    text = trim(text);
    // 之后 stands before 后, otherwise a 之 would be left over. "当我死亡的时候" becomes "我死亡".
    for (std::string_view word : {"的时候", "之后", "时", "后"})
        if (take_end(text, word)) break;
    return trim(text);
}

std::optional<TextHalves> unquote(std::string_view text) {
    for (const auto& [opening, closing] : quote_pairs) {
        std::string_view rest = text;
        if (!take_start(rest, opening)) continue;
        // The quote ends at the first closing mark behind the opening. What follows is normalized,
        // so a full stop after the quote leaves an empty second half, which callers take as
        // "nothing but the quote".
        if (const auto quoted = split_once(rest, closing))
            return TextHalves{quoted->first, normalize_phrase(quoted->second)};
    }
    return {};
}

std::string_view unquoted_whole(std::string_view text) {
    const auto quoted = unquote(text);
    return quoted && quoted->second.empty() ? quoted->first : text;
}

bool has_quote(std::string_view text) {
    return std::ranges::any_of(quote_pairs,
                               [&](const auto& pair) { return text.contains(pair[0]) || text.contains(pair[1]); });
}

// Signs, points and inner spaces all refuse the text, and so does an empty one.
std::optional<std::int64_t> read_digits(std::string_view text) {
    const bool is_plain = !text.empty() && std::ranges::all_of(text, is_ascii_digit);
    return is_plain ? parse_i64(text) : std::nullopt;
}

std::optional<std::int64_t> read_count(std::string_view text) {
    text = trim(text);
    // A plus is allowed before digits only; "+十五" falls through to the Chinese reader and is
    // refused there.
    if (const auto number = read_digits(text.starts_with('+') ? text.substr(1) : text)) return number;
    return chinese_number(text);
}

std::optional<std::int64_t> read_seconds(std::string_view text) {
    constexpr std::int64_t longest = 1'000'000'000;  // more than any match lasts, and sums of it don't overflow
    text = trim(text);
    // An unreadable part counts as 0 for the comparison and then passes on as nothing.
    const auto number = [](std::string_view part) {
        const auto count = read_count(part);
        return count.value_or(0) > longest ? std::nullopt : count;
    };
    // The unit is required, so a bare "90" isn't a duration.
    const auto seconds = [&](std::string_view part) {
        return take_end(part, "秒钟") || take_end(part, "秒") ? number(part) : std::nullopt;
    };
    // 分钟 is tried first, as splitting "两分钟" at 分 would leave 钟 where seconds are expected. "1分30秒"
    // gives 1 * 60 + 30 = 90.
    auto minutes = split_once(text, "分钟");
    if (!minutes) minutes = split_once(text, "分");
    if (!minutes) return seconds(text);
    const std::string_view rest = trim(minutes->second);
    const auto whole = number(minutes->first), more = rest.empty() ? 0 : seconds(rest);
    return whole && more ? std::optional(*whole * 60 + *more) : std::nullopt;
}

bool is_question_text(std::string_view text) {
    const auto ends = [&](std::string_view word) { return text.ends_with(word); };
    const auto has = [&](std::string_view word) { return text.contains(word); };
    return std::ranges::any_of(Words{"?", "？", "吗", "呢"}, ends) ||
           std::ranges::any_of(Words{"为什么", "怎么", "如何"}, has);
}

// Callers overwrite the fields their phrase names; the others stay at the player himself and "at
// least".
Json own_condition(std::string_view kind) {
    return Json::object({{"kind", kind}, {"team", "my"}, {"position", "self"}, {"compare", "gte"}});
}

bool gold_direction_pending(std::string_view phrase) {
    constexpr std::int64_t most = 100'000;
    if (!take_start(phrase, "全队装备经济差") && !take_start(phrase, "对位装备经济差")) return false;
    // A missing or unreadable number counts as one above the limit, so it fails the same
    // comparison as a number that is too large.
    return take_end(phrase, "金（领先或落后待确认）") && read_digits(phrase).value_or(most + 1) <= most;
}

}
