/*
 * Recognises a question by its whole wording, after case, white space and common marks are gone,
 * so a sentence that merely contains a known phrase stays `other`. Optional openings are cut from
 * the front of a view, and what remains has to equal a listed ending.
 */
#include "coach/questions/question_phrase.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// In lower case, without white space and marks
std::string bare_words(std::string_view question) {
    std::u32string words;
    // Goes by characters, not bytes, because the Chinese marks take several bytes in UTF-8.
    for (char32_t c : characters(question))
        if (!is_white_space(c) && !std::u32string_view(U"!,.?！，？。").contains(c)) words += c;
    return to_lower(from_characters(words));
}

// Takes away the first of these that the text begins with.
bool skip_one_of(std::string_view& text, Words words) {
    // The first match wins, so a longer phrase has to stand before its own beginning, as 海克斯符文
    // does before 海克斯.
    const auto* found = std::ranges::find_if(words, [&](std::string_view word) { return text.starts_with(word); });
    if (found == words.end()) return false;
    text.remove_prefix(found->size());
    return true;
}

bool asks_for_augment(std::string_view text) {
    if (one_of(text, {"whichaugmentshouldipick", "whichaugmentshouldichoose", "whichoftheseaugmentsshouldipick"}))
        return true;
    if (!skip_one_of(
            text, {"眼前这三张", "眼前这四张", "当前三张", "当前四张", "这三张", "这三个", "这四张", "这四个", "这些"}))
        return false;
    // Both parts may be absent, so the results are ignored: 这三个海克斯该选哪个 loses 这三个, 海克斯 and 该, and
    // 选哪个 is left to match.
    skip_one_of(text, {"海克斯符文", "强化符文", "海克斯", "符文", "强化"});
    skip_one_of(text, {"应该", "该"});
    return one_of(text, {"选哪一个", "选哪个", "选哪张", "怎么选", "选什么", "选哪项"});
}

}

QuestionPhrase classify_question_phrase(std::string_view question) {
    const std::string words = bare_words(question);
    // `text` only views `words`, which must live as long as it is used.
    std::string_view text = words;
    skip_one_of(text, {"搭子", "kelvra", "tisu"});
    if (one_of(text, {"谁杀了我", "谁击杀了我", "刚才谁杀了我", "刚刚谁杀了我", "是谁击杀了我", "我被谁击杀了",
                      "刚才是谁杀了我", "我刚才被谁杀了", "whokilledme", "whojustkilledme"}))
        return QuestionPhrase::who_killed_me;
    return asks_for_augment(text) ? QuestionPhrase::augment_choice : QuestionPhrase::other;
}

}
