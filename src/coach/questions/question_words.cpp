/*
 * Brings a question into one searchable form, so that phrase tables can be matched by plain
 * substring search. Chinese text loses its spaces, since its words aren't set apart; other text
 * becomes upper-case words with one space around each, and shorthand such as "w/" is written out.
 * Both forms are made once in the constructor, and the lane search and other phrase checks read
 * them afterwards.
 */
#include "coach/questions/question_words.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/questions/combos/combo_phrases.hpp"

namespace tarnivel::coach {

namespace {

bool has_chinese(std::string_view text) {
    // One such character is enough, so a question that mixes in English words is handled as
    // Chinese throughout.
    return std::ranges::any_of(characters(text), [](char32_t c) { return c >= 0x4e00 && c <= 0x9fff; });
}

std::string without_surroundings(std::string core) {
    while (core.starts_with("那")) core.erase(0, std::string_view("那").size());
    // Goes round again after each cut, as removing one ending can bare another: 那怎么打呢？ loses 那,
    // then ？, and 呢 only in the second round, which leaves 怎么打.
    for (bool goes_on = true; goes_on;) {
        goes_on = false;
        for (const std::string_view end : {"呢", "吗", "？", "?", "。", "！", "!", "，", ","})
            if (core.ends_with(end)) {
                core.resize(core.size() - end.size());
                goes_on = true;
            }
    }
    return core;
}

// "Kill pressure w ignite" is "with Ignite", and "do I w ignite or e" speaks of the ability.
bool means_with(std::span<const std::string_view> words, std::size_t at) {
    constexpr std::string_view companions[] = {"IGNITE",  "FLASH", "EXHAUST", "GHOST", "SMITE",
                                               "BARRIER", "HEAL",  "CLEANSE", "TP",    "MY",
                                               "FULL",    "BOTH",  "JUST",    "BARON", "ITEMS"},
                               before_ability[] = {"I", "WE", "HE", "SHE", "TO",   "MY",  "OR", "AND",
                                                   "Q", "E",  "R",  "A",   "THEN", "USE", "MAX"};
    // The position is checked first because both neighbours are read. A W that opens or closes the
    // question stays the ability.
    if (words[at] != "W" || at == 0 || at + 1 == words.size() || is_one(words[at - 1], before_ability)) return false;
    return is_one(words[at + 1], companions) || is_one(words[at + 1], phrases::ultimate) ||
           !champion_key_from_alias(words[at + 1]).empty();
}

// "W/ ignite", "w/o ult", and "q/w/e"
std::string written_out(std::string_view token) {
    // Only a token that begins with "W/" is changed: "W/O" gives WITHOUT, "W/E" gives "W E",
    // "W/FLASH" gives "WITH FLASH". "Q/W/E" passes through, and its slashes become spaces later.
    if (!token.starts_with("W/")) return std::string(token);
    const std::string_view rest = token.substr(2);
    constexpr std::string_view out[] = {"O", "OUT"}, abilities[] = {"Q", "E", "R"};
    return is_one(rest, out)         ? "WITHOUT"
           : is_one(rest, abilities) ? "W " + std::string(rest)
                                     : fmt::format("WITH {}", rest);
}

// Expects upper case. "HE'S TOP, W/O FLASH?" becomes " HES TOP WITHOUT FLASH ".
std::string words_apart(std::string_view text) {
    std::string spaced;
    for (const std::string_view token : split_white_space(text)) {
        for (const char c : written_out(token)) {
            const auto letter = static_cast<unsigned char>(c);
            // An apostrophe vanishes and joins its word, while any other mark parts two words. The
            // percent sign is kept.
            if (c != '\'') spaced += is_ascii_letter(letter) || is_ascii_digit(letter) || c == '%' ? c : ' ';
        }
        spaced += ' ';
    }
    // The space in front, with the one after each word, lets a phrase like " TOP " match at the
    // very start and end too.
    std::string all = " ";
    const auto words = split_white_space(spaced);
    // Split anew, because a token may have become several words, and means_with has to see the
    // real neighbours.
    for (std::size_t i = 0; i < words.size(); ++i)
        all += std::string(is_one(words[i], phrases::ultimate) ? "R" : means_with(words, i) ? "WITH" : words[i]) + " ";
    return all;
}

}

// Finds a phrase anywhere in the text, whereas is_one below wants the whole text to be equal.
bool says(std::string_view text, Phrases phrases) {
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return text.contains(phrase); });
}
bool is_one(std::string_view text, Phrases phrases) { return std::ranges::find(phrases, text) != phrases.end(); }

QuestionWords::QuestionWords(std::string_view question) : is_chinese(has_chinese(question)) {
    const std::string upper = ascii_upper(question);
    // With the spaces gone, English phrases that carry them, such as " TOP ", can't match in a
    // Chinese question; only those without spaces can.
    all = is_chinese ? replace_all(replace_all(upper, " ", ""), "她", "他") : words_apart(upper);
    core = is_chinese ? without_surroundings(all) : std::string(trim(all));
}

// The result is ordered top, mid, bot and holds each lane once, however often it is said. Row i of
// both tables belongs to names[i].
std::vector<std::string_view> lanes_named(const QuestionWords& said) {
    constexpr std::string_view lanes[][5] = {{"上路", "上塔", " TOP ", " TOPLANE ", " TOPLANER "},
                                             {"中路", "中塔", " MID ", " MIDDLE ", " MIDLANE "},
                                             {"下路", "下塔", " BOT ", " BOTTOM ", " BOTLANE "}};
    constexpr std::string_view names[] = {"top", "mid", "bot"};
    std::vector<std::string_view> named;
    for (std::size_t i = 0; i < std::size(lanes); ++i)
        if (said.say(lanes[i])) named.push_back(names[i]);
    // The short forms are a last resort, tried only for Chinese when no lane is named in full.
    if (!named.empty() || !said.is_chinese) return named;
    // "抓上还是抓下": alone it may mean something else, "抓上去".
    constexpr std::string_view short_lanes[][4] = {
        {"抓上", "去上", "帮上", "推上"}, {"抓中", "去中", "帮中", "推中"}, {"抓下", "去下", "帮下", "推下"}};
    for (std::size_t i = 0; i < std::size(short_lanes); ++i)
        if (said.say(short_lanes[i])) named.push_back(names[i]);
    // One short form alone proves nothing and gives an empty list: 抓上去 holds 抓上 only, while 抓上还是抓下
    // gives top and bot.
    return named.size() > 1 ? named : std::vector<std::string_view>();
}

}
