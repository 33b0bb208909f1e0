#include "service/reader/reminders/likely_texts.hpp"
#include <algorithm>
#include <cmath>
#include <functional>
#include "base/core/text.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/learned_meanings.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/negations.hpp"

namespace tarnivel::reader {

namespace {

// How likely each stretch of the sentence is for him to hear: its first word, those inside, and its last one, with
// nothing of it outside
class TextLikelihood {
public:
    explicit TextLikelihood(const std::vector<Word>& sentence) : tokens(tokens_of(sentence)), likely_(tokens.size()) {
        static const LearnedMeanings learned(document("reminder_texts.learned"));
        for (std::size_t i = 0; i < tokens.size(); ++i) {
            likely_[i] = learned.chances("part", traits_at(tokens, i));
            for (double& chance : likely_[i]) chance = std::log(std::max(1e-4, chance));
            for (const Part part : {alone, first, inside, last}) likely_[i][part] -= likely_[i][outside];
        }
    }

    LikelyText of(std::size_t begin, std::size_t end) const {
        double sum = begin == end ? likely_[begin][alone] : likely_[begin][first] + likely_[end][last];
        for (std::size_t i = begin + 1; i < end; ++i) sum += likely_[i][inside];
        return {{tokens[begin].text.data(), tokens[end].text.end()}, sum};
    }

    const std::vector<Token> tokens;

private:
    enum Part { alone, first, inside, last, outside };  // "a" to "e" in the document
    std::vector<std::vector<double>> likely_;
};

// “小龙还有三十秒到达战场”: what stands in quotes is what he wants to hear, all of it.
std::string_view quoted_in(std::span<const Word> sentence) {
    const auto is_quote = [](const Word& word) { return reads(word, {"\"", "“", "”", "「", "」"}); };
    const auto open = std::ranges::find_if(sentence, is_quote);
    if (open == sentence.end()) return {};
    const auto close = std::find_if(open + 1, sentence.end(), is_quote);
    if (close == sentence.end() || close - open < 2 ||
        std::find_if(close + 1, sentence.end(), is_quote) != sentence.end())
        return {};
    std::vector<Word> rest(sentence.begin(), open);
    rest.insert(rest.end(), close + 1, sentence.end());
    return names_something(rest) ? std::string_view(open[1].text.data(), (close - 1)->text.end()) : std::string_view();
}

}

std::vector<LikelyText> likely_texts(const std::vector<Word>& sentence) {
    constexpr std::size_t most = 5;
    if (const std::string_view plain = quoted_in(sentence); !plain.empty()) return {{plain, 0}};
    const TextLikelihood likelihood(sentence);
    const std::size_t count = likelihood.tokens.size();
    // "说下 | 去偷龙": it begins and ends with whole words.
    const auto parts = [&](std::size_t at) {
        if (at == 0 || at >= count) return true;
        const Word &last = *likelihood.tokens[at - 1].word, &next = *likelihood.tokens[at].word;
        return &last != &next && !(last.as("not_before") && next.as("not_before"));
    };
    // "问问我要 | 不要去": that asks whether, and forbids nothing.
    const auto parts_question = [&](std::size_t at) {
        constexpr std::string_view no = "不";
        const char* place = likelihood.tokens[at].text.data();
        const std::string_view before = between(sentence.front().text.data(), place),
                               rest = between(place, sentence.back().text.end());
        return rest.starts_with(no) && rest.size() > no.size() && before.ends_with(rest.substr(no.size(), no.size()));
    };
    // "Ward | at 8, | 12 and 16 minutes"
    const auto parts_list = [&](std::size_t last) {
        const Word* word = likelihood.tokens[last].word;
        return &sentence.back() - word > 1 && is_amount(*word) && means_any(word[1], {"stop", "and"}) &&
               is_amount(word[2]);
    };
    std::vector<LikelyText> texts;
    for (std::size_t begin = 0; begin < count; ++begin)
        for (std::size_t end = begin; end < count; ++end)
            if (parts(begin) && parts(end + 1) && !parts_question(begin) && !parts_list(end) &&
                likelihood.tokens[end].key != ",")
                texts.push_back(likelihood.of(begin, end));
    std::ranges::stable_sort(texts, std::greater{}, &LikelyText::likelihood);
    if (texts.size() > most) texts.resize(most);
    for (LikelyText& text : texts) text.text = with_second_no(sentence, text.text);
    // "Remind me | in", "remind me | not to" say nothing.
    std::erase_if(texts, [&](const LikelyText& text) {
        return std::ranges::all_of(sentence, [&](const Word& word) {
            return !begins_in(text.text, word) || means_any(word, {"ask", "joint", "in", "at", "clause", "negation"});
        });
    });
    texts.push_back({});
    std::ranges::stable_sort(texts, std::greater{}, &LikelyText::likelihood);
    return texts;
}

}
