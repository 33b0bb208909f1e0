/*
 * Recognises the short sentences that steer the lesson and finds the words to answer them with. A
 * line is first brought to a bare form, then looked up whole in one table, which also decides
 * which actions have a reply of their own.
 */
#include "coach/voice/narration_commands.hpp"
#include <algorithm>
#include <string>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// `text` must be written in the form that `compared` gives, lower case and without spaces, or it
// can never match.
struct Phrase {
    std::string_view text, action;  // as it is compared
};
constexpr Phrase phrases[] = {
    {"上一段", "previous"},      {"previoussection", "previous"}, {"下一段", "next"},
    {"nextsection", "next"},     {"skipsection", "skip"},         {"跳过本段", "skip"},
    {"暂停主线", "pause"},       {"暂停讲解", "pause"},           {"pausemainline", "pause"},
    {"pausenarration", "pause"}, {"继续主线", "resume"},          {"继续讲解", "resume"},
    {"续讲主线", "resume"},      {"resumemainline", "resume"},    {"continuenarration", "resume"}};

// Without the marks at the end, spaces and one "please"
std::string compared(std::string_view line) {
    constexpr std::u32string_view marks = U"。！？.!?";
    // "请 Next Section!" loses its mark, then its spaces, then the 请, and is lowered to
    // "nextsection", which means "next". Spaces go before the 请 is looked for, so one after it
    // does no harm.
    std::vector<char32_t> all = characters(trim(line));
    while (!all.empty() && marks.contains(all.back())) all.pop_back();
    std::string text;
    for (const char32_t c : all)
        if (!is_white_space(c)) append_character(text, c);
    constexpr std::string_view please = "请";
    if (text.starts_with(please)) text.erase(0, please.size());
    return ascii_lower(text);
}

}

std::optional<std::string_view> parse_mainline_command(std::string_view line) {
    // Only the whole line counts: "next section now" becomes "nextsectionnow" and is no command.
    const auto* const found = std::ranges::find(phrases, compared(line), &Phrase::text);
    return found == std::end(phrases) ? std::nullopt : std::optional(found->action);
}

std::string_view mainline_command_reply(std::string_view action, bool was_done, bool in_english) {
    // The text's key is built from the action, so one that isn't in the table gets the refusal
    // instead of a key that may not exist.
    const bool is_known = std::ranges::find(phrases, action, &Phrase::action) != std::end(phrases);
    return native_text(locale_for(in_english),
                       was_done && is_known ? fmt::format("lesson.{}", action) : "lesson.refused");
}

}
