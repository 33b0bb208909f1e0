/*
 * Finds sides, levels, counts, health and creeps in a question by trying each place in the text as
 * the beginning of a number. The take functions cut what they recognise from the front of a view.
 * The searches give them a fresh copy, rest, at each place, so a failed try spoils nothing for the
 * next one. The first place that fits wins; sides and levels fall back on fixed phrases, and an
 * empty optional means that nothing was said.
 */
#include "coach/questions/said_numbers.hpp"
#include <algorithm>
#include <utility>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

using Words = std::pair<std::string_view, int>;
// No entry is the beginning of another, so their order is free. But "1" also fits the front of
// "15", so whoever takes a count has to look at what follows it.
constexpr Words counts[] = {{"1", 1},  {"2", 2},   {"3", 3},   {"4", 4},     {"5", 5},    {"一", 1},
                            {"二", 2}, {"两", 2},  {"俩", 2},  {"三", 3},    {"仨", 3},   {"四", 4},
                            {"五", 5}, {"ONE", 1}, {"TWO", 2}, {"THREE", 3}, {"FOUR", 4}, {"FIVE", 5}};
// "VERSUS" and "VS" have to stand before "V": take uses the first that fits, and "V" would leave
// "S 2" of "VS 2", where no count begins.
constexpr std::string_view against[] = {"打", "挑", "VERSUS", "VS", "V", "AGAINST"}, people[] = {"个", "人"},
                           them[] = {"他们", "对面", "对方", "敌方"};

// Takes one of the words from the beginning.
bool take(std::string_view& text, Phrases words) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    // Blanks in front are gone by now, even if nothing fits, so a word given to take can't begin
    // with one.
    const auto found = std::ranges::find_if(words, [&](std::string_view word) { return text.starts_with(word); });
    if (found == words.end()) return false;
    text.remove_prefix(found->size());
    return true;
}
// Gives 0 if no count stands in front, which no entry has as its value.
int take_count(std::string_view& text) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    const auto* found = std::ranges::find_if(counts, [&](const Words& count) { return text.starts_with(count.first); });
    if (found == std::end(counts)) return 0;
    text.remove_prefix(found->first.size());
    return found->second;
}

// A place behind the end is no digit, so callers may ask about the front of an empty rest.
bool is_digit(std::string_view text, std::size_t at) {
    return at < text.size() && is_ascii_digit(static_cast<unsigned char>(text[at]));
}
bool is_letter(std::string_view text, std::size_t at) {
    return at < text.size() && is_ascii_letter(static_cast<unsigned char>(text[at]));
}

// "三百", as far as anybody says of his health
int take_hundreds(std::string_view& text) {
    constexpr Words digits[] = {{"一", 1}, {"二", 2}, {"两", 2}, {"三", 3}, {"四", 4},
                                {"五", 5}, {"六", 6}, {"七", 7}, {"八", 8}, {"九", 9}};
    constexpr std::string_view hundred[] = {"百"};
    const auto* found = std::ranges::find_if(digits, [&](const Words& digit) { return text.starts_with(digit.first); });
    if (found == std::end(digits)) return 0;
    // Works on a copy, so that "三个", which has no "百", leaves the caller's text whole.
    std::string_view rest = text.substr(found->first.size());
    if (!take(rest, hundred)) return 0;
    text = rest;
    return found->second * 100;
}
int take_number(std::string_view& text) {
    constexpr std::size_t most_digits = 4;
    std::size_t size = 0;
    while (is_digit(text, size)) ++size;
    // More than four digits give 0, as a zero itself does, which also keeps the number well within
    // an int. The whole run of digits is cut off in any case.
    const auto number = size <= most_digits ? parse_u64(text.substr(0, size)) : std::nullopt;
    text.remove_prefix(size);
    return static_cast<int>(number.value_or(0));
}

// "五个都来了", "three of them are coming": how many he faces; 0 where he doesn't say
int many_come(std::string_view all) {
    constexpr std::string_view of_them[] = {"个都",   "个人都",   "个一起",   "个来",
                                            "个人来", "OF THEM ", "ENEMIES ", "COMING "};
    // Goes byte by byte. Inside a Chinese sign nothing can fit, since no entry begins with a
    // middle byte of UTF-8. "五个都来了" gives 5 at once: "五" is the count and "个都" follows.
    for (std::size_t at = 0; at < all.size(); ++at) {
        if (at > 0 && (is_digit(all, at - 1) || is_letter(all, at - 1))) continue;
        std::string_view rest = all.substr(at);
        if (const int count = take_count(rest); count > 1 && take(rest, of_them)) return count;
    }
    return 0;
}

// "300 hp", "就剩三百多血"
std::optional<int> number_before(std::string_view all, Phrases units) {
    constexpr std::string_view about[] = {"多", "来", "点"};
    for (std::size_t at = 0; at < all.size(); ++at) {
        // Otherwise "1300血" could be read as 300 from its second digit.
        if (at > 0 && is_digit(all, at - 1)) continue;
        std::string_view rest = all.substr(at);
        const int amount = is_digit(all, at) ? take_number(rest) : take_hundreds(rest);
        if (amount == 0) continue;
        // The result doesn't matter, as such a word may be absent. "就剩三百多血" gives 300: "三百" is
        // taken, "多" dropped, and "血" is the unit.
        take(rest, about);
        // A unit that runs on into more letters is another word: "60 FARMING" doesn't count as
        // "FARM".
        if (take(rest, units) && !is_letter(rest, 0)) return amount;
    }
    return {};
}

}

std::optional<SidesSaid> sides_said(const QuestionWords& said) {
    constexpr std::string_view me_against_two[] = {"打得过俩", "打得过两", "打俩", "打两个"},
                               alone[] = {"我一个人", "我自己一个",  "就我一个",    "只有我一个", "我单独",
                                          " ALONE ",  " BY MYSELF ", " ON MY OWN ", " JUST ME "},
                               both_of_them[] = {"他俩",       "他们俩",      "他们两个",       "对面俩",
                                                 " BOTH LOW ", " THEM BOTH ", " BOTH OF THEM ", " THEYRE BOTH "};
    const std::string_view all = said.all;
    for (std::size_t at = 0; at < all.size(); ++at) {
        if (at > 0 && (is_digit(all, at - 1) || is_letter(all, at - 1))) continue;  // "15打…", "S2V…"
        std::string_view rest = all.substr(at);
        SidesSaid sides;
        sides.own = take_count(rest);
        if (sides.own == 0) continue;
        while (take(rest, people)) {
        }
        if (!take(rest, against)) continue;
        take(rest, them);
        sides.enemy = take_count(rest);
        // "3打5" gives 3 and 5. In "1V25" a digit follows the 2, so it isn't taken for two enemies.
        if (sides.enemy > 0 && !is_digit(rest, 0) && !is_letter(rest, 0)) return sides;
    }
    // Only without a pair of numbers do phrases decide. "打俩" leaves himself out, so his side is 1;
    // enemies counted by many_come are used only if he also says that he is alone.
    if (said.say(me_against_two)) return SidesSaid{1, 2};
    if (const int many = said.say(alone) ? many_come(all) : 0; many > 0) return SidesSaid{1, many};
    return said.say(both_of_them) ? std::optional(SidesSaid{0, 2}) : std::nullopt;
}

std::optional<int> ultimate_level_said(const QuestionWords& said) {
    constexpr std::string_view sixteen[] = {"十六", "16", " SIXTEEN "}, eleven[] = {"十一", "11", " ELEVEN "},
                               six[] = {"六级", "六了", "六没", "到六", "6级", "6了", "6没", "到6", " 6 ", " SIX "};
    // Sixteen and eleven come before six because "十六级" contains "六级" and "16级" contains "6级".
    if (said.say(sixteen)) return 16;
    if (said.say(eleven)) return 11;
    return said.say(six) ? std::optional(6) : std::nullopt;
}

std::optional<int> count_said(std::string_view question, std::string_view thing) {
    constexpr std::string_view each[] = {"个", "把", "件", "颗", "瓶", "MORE ", "EXTRA "},
                               end[] = {"?", "？", "吗", "呢", "吧", "要多少", "多少钱", "OF THEM", "OF THOSE"};
    const std::string all = ascii_upper(question), name = ascii_upper(thing);
    for (std::size_t at = 0; at < all.size(); ++at) {
        if (at > 0 && (is_digit(all, at - 1) || is_letter(all, at - 1))) continue;
        std::string_view rest = std::string_view(all).substr(at);
        const int count = take_count(rest);
        // A count of one is passed over, and so is the first digit of a longer number such as
        // "25".
        if (count < 2 || is_digit(rest, 0) || is_letter(rest, 0)) continue;
        take(rest, each);
        rest = trim(rest);
        // The count is his if the thing follows, or nothing, or the question's end. In "2 potions
        // and 3 wards", asked for "wards", the 2 fails at "POTIONS" and the 3 is returned.
        if (rest.empty() || rest.starts_with(name) || take(rest, end)) return count;
    }
    return {};
}

std::optional<int> level_said(const QuestionWords& said) {
    constexpr int lowest = 2, highest = 18;
    constexpr std::string_view others[] = {"ITEM", "件", "MIN", "分", "GOLD", "块", "CS", "刀", "KILL", "个", "V", "/"};
    for (std::size_t at = 0; at < said.all.size(); ++at) {
        if (!is_digit(said.all, at) || (at > 0 && (is_digit(said.all, at - 1) || is_letter(said.all, at - 1))))
            continue;
        std::string_view rest = std::string_view(said.all).substr(at);
        const int level = take_number(rest);
        // A number that counts something else is passed over and the search goes on: "with 2 items
        // at 11" gives 11.
        if (level >= lowest && level <= highest && !take(rest, others)) return level;
    }
    // Levels in words, such as "十一", are found only here.
    return ultimate_level_said(said);
}

std::optional<int> health_said(const QuestionWords& said) {
    constexpr std::string_view health[] = {"血", "滴血", "HP", "HEALTH"};
    // "30%血" isn't read as 30 health, as "%" stands between number and unit; health_percent_said
    // takes that one.
    return number_before(said.all, health);
}

std::optional<int> health_percent_said(const QuestionWords& said) {
    constexpr std::string_view of_health[] = {"%血", "%的血", "% HP", "% HEALTH", "PERCENT HP", "PERCENT HEALTH"};
    return number_before(said.all, of_health);
}

std::optional<int> creeps_said(const QuestionWords& said) {
    constexpr std::string_view creeps[] = {"刀", "个兵", "CS", "CREEPS", "MINIONS", "FARM"};
    constexpr int fewest = 20;  // "7 cs a minute"
    const auto number = number_before(said.all, creeps);
    // Only the first number with such a unit is judged; if it's below 20, no later one is tried.
    return number && *number >= fewest ? number : std::nullopt;
}

}
