#include "service/reader/reminders/learned_reminder.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/learned_meanings.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/language/slots.hpp"
#include "service/reader/reminders/agreement.hpp"
#include "service/reader/reminders/left_out.hpp"

namespace tarnivel::reader {

namespace {

// Nothing can be made of less likely ones.
constexpr double least_likely = 0.01;

struct Chances {
    std::span<const std::string> kinds;
    std::vector<double> each;
};
Chances chances_of(std::span<const std::uint32_t> traits) {
    static const LearnedMeanings learned(document("reminder_moments.learned"));
    return {learned.values("moment"), learned.chances("moment", traits)};
}

// "Remind me to ward", "提醒我别漏炮车": he says no moment, so it goes with what he wants to do.
std::string_view moment_of_deed(std::string_view text, Part sentence) {
    const auto says_when = [&](const Word& word) {
        return !begins_in(text, word) && !means_any(word, {"ask", "forbid", "joint", "told", "please", "polite", "stop",
                                                           "particle", "self", "fill", "then"});
    };
    // "Remind me to buy boots, | I always forget"
    const auto may_say_when = [&](const Word& word) {
        const bool is_before = word.text.data() < text.data();
        return says_when(word) &&
               (is_before || tells_when(word) || is_amount(word) ||
                means_any(word, {"when", "clause", "whenever", "every", "after", "before", "until", "often", "a_while",
                                 "champion", "role", "objective", "start", "end", "plates", "back", "fight"}));
    };
    if (text.empty() || !says_any(sentence, {"ask", "forbid"}) || says_any(sentence, {"when_to"}) ||
        std::ranges::any_of(sentence, may_say_when))
        return {};
    const bool has_talk = std::ranges::any_of(sentence, says_when);
    std::vector<Word> deed;
    std::ranges::copy_if(sentence, std::back_inserter(deed), [&](const Word& word) { return begins_in(text, word); });
    for (const Json& usual : reminder_table()["deeds"].items())
        if (!(has_talk && usual["alone"].as_bool() == true) && says_all(read_slots(usual["says"]), deed) &&
            !says_one(read_slots(usual["unless"]), deed))
            return text_of(usual["kind"]);
    return has_talk ? "" : "every";
}

// "Just | dodge", "please | don't tilt", but "我要 | 上王者"
bool is_light(const Word& word) {
    return means_any(word, {"fill", "then", "please", "joint", "polite", "particle"}) && !word.as("no") &&
           !word.text.starts_with("我");
}

bool begins_with_deed(Part clause) {
    const auto first = std::ranges::find_if_not(clause, is_light);
    return first != clause.end() && means_any(*first, {"do", "no"}) && !ascii_lower(first->text).starts_with("i ") &&
           !first->text.ends_with("ed");  // "well played"
}

}

bool is_order_to_himself(Part sentence) {
    if (says_any(sentence, {"ask", "question", "about_program"})) return false;
    for (auto first = sentence.begin(); first != sentence.end(); ++first) {
        const bool begins_clause = first == sentence.begin() || (first - 1)->as("stop");
        if (begins_clause && begins_with_deed({first, sentence.end()})) return true;
    }
    return false;
}

double sureness_of_wish(const std::vector<Word>& sentence, WrittenIn place) {
    static const LearnedMeanings wishes(document("reminder_wishes.learned"));
    enum { asked, noted, none };  // "a" to "c" in the document
    const auto chances = wishes.chances("wish", traits_of(sentence));
    // Who writes where reminders are made mostly wants one.
    constexpr double usual_there = 4;
    const bool is_there = place == WrittenIn::editor;
    const double wanted = is_there ? usual_there * (chances[asked] + chances[noted]) : chances[asked];
    const double other = is_there ? chances[none] : chances[noted] + chances[none];
    return wanted / (wanted + other);
}

namespace {

std::vector<LikelyMoment> likely_of(const Chances& chances, Part when) {
    std::vector<LikelyMoment> moments;
    for (std::size_t i = 0; i < chances.kinds.size(); ++i) {
        const std::string_view likely = chances.kinds[i];
        if (chances.each[i] < least_likely && !one_of(likely, {several, "cant"})) continue;
        const std::string_view kind = likely == several ? likely : agreeing_kind(likely, when);
        const auto known = std::ranges::find(moments, kind, &LikelyMoment::kind);
        if (known == moments.end())
            moments.push_back({kind, chances.each[i]});
        else
            known->sureness += chances.each[i];
    }
    return moments;
}

}

std::vector<LikelyMoment> likely_moments(const std::vector<Word>& sentence, std::string_view text) {
    if (sentence.empty()) return {};  // "at most once every 2 minutes" says nothing else
    if (const std::string_view usual = moment_of_deed(text, sentence); !usual.empty()) return {{usual, 1}};
    return likely_of(chances_of(traits_of_moment(sentence, text)), without_text(text, sentence));
}

bool is_for_friend(std::string_view text) {
    return has_any(ascii_lower(text), {"follow", "protect", "help", "heal", "shield", "peel", "跟着", "保护", "帮",
                                       "配合", "先手", "一起上", "接应", "救"});
}

bool is_amount(const Word& word) {
    return means_any(word, {"time", "number", "moment", "percent", "level", "gold", "cs"});
}

bool is_count(const Word& word) {
    return is_amount(word) || means_any(word, {"people", "foes", "friends", "times", "nth", "towers", "rate"});
}

bool begins_in(std::string_view text, const Word& word) {
    return word.text.data() >= text.data() && word.text.data() < text.end();
}

std::vector<LikelyMoment> moments_in(Part when) {
    const bool is_english = is_ascii(when.front().text);
    std::vector<Word> request{{is_english ? "remind me" : "提醒我", {{"ask", ""}}}, {"", {}}};
    request.insert(is_english ? request.end() : request.begin(), when.begin(), when.end());
    const Word* asked = &request[is_english ? 1 : request.size() - 1];
    return likely_of(chances_of(traits_of(request, asked)), when);
}

bool names_something(Part part) {
    return std::ranges::any_of(part, [](const Word& word) {
        const bool is_mere_deed = word.meanings.size() == 1 && word.as("do");
        return !word.meanings.empty() && !is_mere_deed &&
               !means_any(word, {"stop", "told", "please", "polite", "joint", "then", "when", "clause", "fill",
                                 "particle", "self", "copula", "question", "and", "or"});
    });
}

std::vector<std::uint32_t> traits_of_moment(const std::vector<Word>& sentence, std::string_view text) {
    std::vector<Word> rest;
    std::optional<std::size_t> place;
    for (const Word& word : sentence) {
        const bool is_text = begins_in(text, word);
        if (is_text && place) continue;
        if (is_text) place = rest.size();
        rest.push_back(is_text ? Word{text, {}} : word);
    }
    return traits_of(rest, place ? &rest[*place] : nullptr);
}

std::vector<Word> without_text(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> rest = sentence;
    std::erase_if(rest, [&](const Word& word) { return begins_in(text, word); });
    return rest;
}

}
