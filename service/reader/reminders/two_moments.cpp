#include "service/reader/reminders/two_moments.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/said_counts.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/words_of_moment.hpp"

namespace tarnivel::reader {

namespace {

bool joins(const Word& word) {
    return reads(word, {"but", "但", "但是", "而"}) ||
           means_any(word, {"and", "or", "stop", "clause", "when", "then", "whenever"});
}

// "I die | before 10 minutes", "10分钟之前 | 死了": English says it before the time, Chinese after it.
bool limits_next(const Word& word) {
    return means_any(word, {"every", "until"}) || (is_ascii(word.text) && means_any(word, {"before", "after"}));
}
bool limits_last(const Word& word) { return means_any(word, {"before", "after"}) && !limits_next(word); }

// Beside something that happens, a time before which it counts goes on until then.
std::string_view kind_beside(std::string_view kind, Part words) {
    return kind == "at_time" && says_any(words, {"before", "until", "low"}) ? "until_time" : kind;
}

// "Before minute 10, if I die" comes when he dies, and "every 30 seconds until minute 14" as often as he says.
void drop_intervals(Json& phrases, std::size_t begin, std::size_t end) {
    Json kept = Json::array();
    const auto all = std::as_const(phrases).items();
    for (std::size_t i = 0; i < all.size(); ++i)
        if (i < begin || i >= end || !text_of(all[i]).starts_with("每隔")) kept.push(all[i]);
    phrases = std::move(kept);
}

Part without_joints(Part part) {
    while (!part.empty() && joins(part.front()) && !limits_next(part.front())) part = part.subspan(1);
    // "小龙 | 在" says that it is there.
    while (!part.empty() && joins(part.back()) && !part.back().as("spawn")) part = part.first(part.size() - 1);
    return part;
}

}

LikelyMoment MomentsOfParts::likeliest(Part part) {
    std::vector<Word> words(part.begin(), part.end());
    if (const auto known = known_.find(words); known != known_.end()) return known->second;
    LikelyMoment best;
    for (const LikelyMoment& moment : moments_in(part))
        if (!one_of(moment.kind, {several, "cant"}) && moment.sureness > best.sureness) best = moment;
    return known_.emplace(std::move(words), best).first->second;
}

std::vector<TwoMoments> two_moments_of(std::string_view text, const std::vector<Word>& sentence,
                                       MomentsOfParts& known) {
    constexpr double hardly = 0.25;
    const std::vector<Word> when = words_of_moment(several, text, sentence);
    std::vector<TwoMoments> all;
    for (std::size_t at = 1; at < when.size(); ++at) {
        if (!joins(when[at]) && !limits_next(when[at]) && !limits_last(when[at - 1])) continue;
        const Part first = without_joints(Part(when).first(at)), second = without_joints(Part(when).subspan(at));
        if (!names_something(first) || !names_something(second)) continue;
        const LikelyMoment one = known.likeliest(first), other = known.likeliest(second);
        TwoMoments two{{}, std::min(one.sureness, other.sureness)};
        Conditions& conditions = two.conditions;
        if (two.sureness < hardly || !add_condition(conditions, kind_beside(one.kind, first), counted(one.kind, first)))
            continue;
        const std::size_t parted = conditions.phrases.size();
        if (!add_condition(conditions, kind_beside(other.kind, second), counted(other.kind, second))) continue;
        // "I'm 6 and | he isn't" lacks no number, and "bot dies and | I have 1000 gold" isn't one of the two.
        if (!conditions.missing.empty() || (conditions.joined == "or" && !says_any(when, {"or"}))) continue;
        if (other.kind != "every") drop_intervals(conditions.phrases, parted, conditions.phrases.size());
        if (one.kind != "every") drop_intervals(conditions.phrases, 0, parted);
        const auto phrases = std::as_const(conditions.phrases).items();
        if (phrases.front() == phrases.back()) continue;
        // "A minute before dragon and before baron": they are never both.
        const bool are_never_both =
            one.kind == other.kind && one_of(one.kind, {"spawns_soon", "at_time", "level", "taken"});
        if (says_any(when, {"or"}) || are_never_both) conditions.joined = "or";
        if (is_for_friend(text)) ask_whose(conditions.phrases, when);
        all.push_back(std::move(two));
    }
    std::ranges::stable_sort(all, std::greater{}, &TwoMoments::sureness);
    if (all.size() > 2) all.resize(2);
    return all;
}

}
