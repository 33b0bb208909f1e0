/*
 * Finds the English for a Chinese message in three attempts: as a whole text, through templates
 * with places in braces, and as a list of timings. The table is built from a JSON resource on
 * first use and is shared by all later calls. A place can hold a message itself, so filling a
 * template may call authoring_message again for the piece that stands there.
 */
#include "coach/reminders/phrases/reply_texts.hpp"
#include <algorithm>
#include <map>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

// A text with places for others
struct Template {
    std::string zh, en;
};
struct Messages {
    // std::less<> lets a string_view be looked up without building a string for it.
    std::map<std::string, std::string, std::less<>> whole;
    std::vector<Template> templates;  // the longest first, as some begin alike
};

const Messages& messages() {
    static const Messages all = [] {
        Messages made;
        const Json texts = json_resource("texts/authoring.json");
        for (const auto& [key, languages] : texts.members()) {
            std::string zh(text_of(languages["zh"])), en(text_of(languages["en"]));
            if (zh.contains('{'))
                made.templates.push_back({std::move(zh), std::move(en)});
            else
                made.whole.emplace(std::move(zh), std::move(en));
        }
        // Length is counted in bytes and includes the names of the places. Templates of equal
        // length keep the order in which they were read.
        std::ranges::stable_sort(made.templates, std::greater(), [](const Template& each) { return each.zh.size(); });
        return made;
    }();
    return all;
}

// "冷却45秒，延迟5秒"
std::optional<std::string> timing_in_english(std::string_view text) {
    constexpr PhraseWord names[] = {{"冷却", "cooldown"}, {"延迟", "delay"}};
    std::string english;
    // The second half holds what is still to be read, so the loop starts with the whole text there
    // and ends after the clause behind the last comma.
    for (std::optional<TextHalves> parts = TextHalves{"", text}; parts;) {
        const std::string_view rest = parts->second;
        parts = split_once(rest, "，");
        std::string_view clause = parts ? parts->first : rest;
        const auto name = take_meaning(names, clause);
        // One clause that doesn't fit refuses the whole text. "冷却45秒，延迟5秒" becomes "45s cooldown,
        // 5s delay".
        if (!name || !take_end(clause, "秒") || !read_digits(clause)) return {};
        english += fmt::format("{}{}s {}", english.empty() ? "" : ", ", clause, *name);
    }
    return english;
}

// What the reminder says stays as it is, and when it speaks again stands behind it.
std::string speech_in_english(std::string_view text) {
    std::string_view timing = text;
    // The last bracket is the one that counts, so brackets within the speech stay. If it doesn't
    // hold timings, the text is returned as it was.
    const std::size_t open = text.rfind("（");
    if (open == text.npos || !take_end(timing, "）")) return std::string(text);
    const auto english = timing_in_english(timing.substr(open + std::string_view("（").size()));
    return english ? fmt::format("{} ({})", text.substr(0, open), *english) : std::string(text);
}

// The place's name decides how strict it is: "n" must be digits and "reason" a known message, or
// the template doesn't fit. An unknown "message" and places of other names are passed on as they
// are.
std::optional<std::string> place_in_english(std::string_view place, std::string_view text) {
    if (place == "n") return read_digits(text) ? std::optional(std::string(text)) : std::nullopt;
    if (place == "speech") return speech_in_english(text);
    if (place == "reason") return authoring_message(text);
    return place == "message" ? authoring_message(text).value_or(std::string(text)) : std::string(text);
}

// Walks the template and the text side by side. With "每{n}秒" and "每30秒", 每 is taken off, the next
// fixed piece is 秒, and so n is 30.
std::optional<std::string> fill(const Template& form, std::string_view text) {
    std::string english = form.en;
    std::string_view zh = form.zh;
    while (const auto place = split_once(zh, "{")) {
        if (!take_start(text, place->first)) return {};
        // Each opening brace in a template must have its closing one, as the result is used
        // without a check.
        const auto after = split_once(place->second, "}");
        const std::string_view literal = after->second.substr(0, after->second.find('{'));
        // A place with no fixed piece behind it takes all the remaining text; otherwise the value
        // ends at the first occurrence of that piece.
        const std::size_t end = literal.empty() ? text.size() : text.find(literal);
        if (end == text.npos) return {};
        const auto value = place_in_english(after->first, text.substr(0, end));
        if (!value) return {};
        // Values are put in by name, so the English text may have its places in another order or
        // repeat one.
        english = replace_all(std::move(english), fmt::format("{{{}}}", after->first), *value);
        text.remove_prefix(end);
        zh = after->second;
    }
    // What is left of both must be equal, so a text that goes on beyond the template doesn't fit.
    return text == zh ? std::optional(std::move(english)) : std::nullopt;
}

}

std::optional<std::string> authoring_message(std::string_view text) {
    if (const auto found = messages().whole.find(text); found != messages().whole.end()) return found->second;
    // A template whose fixed pieces fit but whose places can't be read gives nothing, and the next
    // one is tried.
    for (const Template& form : messages().templates)
        if (auto english = fill(form, text)) return english;
    return timing_in_english(text);
}

}
