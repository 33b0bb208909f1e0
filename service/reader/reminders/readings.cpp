#include "service/reader/reminders/readings.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/denials.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/likely_texts.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/two_moments.hpp"

namespace tarnivel::reader {

namespace {

double logarithm(double chance) { return std::log(std::clamp(chance, 1e-4, 1.0)); }

// "Stop standing | in my lane": something to do of which he would hear nothing
bool is_deed(const Word& word) {
    return !tells_when(word) &&
           !means_any(word, {"when", "clause",   "whenever", "every",  "after",  "before",    "until",
                             "then", "him",      "told",     "joint",  "stop",   "polite",    "self",
                             "ask",  "particle", "fill",     "please", "copula", "small_word"});
}

// What speaks for these words being the ones that he wants to hear
Evidence evidence_of(const LikelyText& text, double highest, Part sentence, bool is_refused) {
    const auto is_inside = [&](const Word& word) { return begins_in(text.text, word); };
    const auto first = std::ranges::find_if(sentence, is_inside),
               last = std::find_if_not(first, sentence.end(), is_inside);
    const auto is_outside = [&](const Word& word) { return !is_inside(word) && is_deed(word); };
    const auto ends = [](const Word& word) {
        return means_any(word, {"stop", "ask", "then", "joint", "clause", "when"});
    };
    const auto few = [](std::ptrdiff_t count) { return std::min<std::ptrdiff_t>(4, count); };
    Evidence evidence{{"text: likely", -std::min(10.0, highest - text.likelihood)}};
    // Of what can't be known he hears nothing.
    if (is_refused) return evidence;
    evidence.insert(evidence.end(), {{"text: none", text.text.empty()},
                                     {"deeds outside", few(std::ranges::count_if(sentence, is_outside))}});
    if (text.text.empty()) {
        // "Remind me | to": then he has said what.
        const auto asks_to = [](const Word& word, const Word& next) { return word.as("ask") && next.as("joint"); };
        evidence.emplace_back("text: none, but asked", std::ranges::adjacent_find(sentence, asks_to) != sentence.end());
        return evidence;
    }
    // "Remind me | to | ward"
    auto lead = first;
    while (lead != sentence.begin() && (lead - 1)->as("joint")) --lead;
    evidence.emplace_back("text: asked", lead != sentence.begin() && means_any(*(lead - 1), {"ask", "told", "forbid"}));
    evidence.emplace_back("text: begins a clause", first == sentence.begin() || ends(*(first - 1)));
    // "Ward | at 3:00", "ward | 5 minutes from now"
    evidence.emplace_back("text: ends a clause",
                          last == sentence.end() || ends(*last) ||
                              means_any(*last, {"at", "in", "before", "after", "every", "until", "time"}));
    evidence.emplace_back("text: tells when", few(std::count_if(first, last, tells_when)));
    evidence.emplace_back("text: one word", last - first == 1);
    return evidence;
}

// "When I die say breathe, when I respawn | say buy": he wants to hear it at another moment.
bool is_for_another(std::string_view text, Part sentence, const LeftOut& left) {
    const auto is_stop = [](const Word& word) { return word.as("stop") != nullptr; };
    const auto is_inside = [&](const Word& word) { return begins_in(text, word); };
    const auto place = std::ranges::find_if(sentence, is_inside), last = std::find_if(place, sentence.end(), is_stop);
    auto first = place;
    while (first != sentence.begin() && !is_stop(*(first - 1))) --first;
    const auto is_held = [&](const Word& word) { return left.holds(word.text); };
    return std::any_of(first, last, [&](const Word& word) { return !is_inside(word) && tells_when(word); }) &&
           std::none_of(first, last, is_held);
}

// What speaks for and against such a moment
void add_moment(Evidence& evidence, Conditions& conditions, std::string_view end) {
    LeftOut& left = conditions.left_out;
    if (!end.empty()) left.words += fmt::format("{}{}", left.words.empty() ? "" : "…", end);
    const auto few = [](int count) { return std::min(count, 4); };
    const bool is_refused = !conditions.refusal.empty();
    evidence.emplace_back(is_refused ? "refused" : "left: says more", is_refused ? 1 : few(left.more));
    evidence.emplace_back(is_refused ? "refused: could tell when" : "left: could tell when", few(left.usual));
    evidence.emplace_back(is_refused ? "refused: amounts" : "left: amounts", few(left.amounts));
    if (!is_refused) evidence.emplace_back("guessed", conditions.guessed);
}

// "Every 2 minutes | until baron spawns", "大龙刷新之前，| 每两分钟": takes off what ends it, if it's no time or level.
std::string_view take_end(std::vector<Word>& words, std::string_view text) {
    const auto every = std::ranges::adjacent_find(words, is_interval);
    if (every == words.end()) return {};
    const auto ends = [&](const Word& word) {
        return means_any(word, {"stop", "ask", "every"}) || reads(word, {"say"}) || begins_in(text, word);
    };
    // "Look bot | before I take a camp, every minute": what he wants to hear
    const auto limit = std::ranges::find_if(words, [&](const Word& word) {
        const bool is_before = word.as("before") || ascii_equal(word.text, "before they"),
                   begins =
                       !is_ascii(word.text) || &word > &*every || &word == &words.front() || (&word)[-1].as("stop");
        return !ends(word) && (word.as("until") || (is_before && begins));
    });
    if (limit == words.end()) return {};
    auto first = limit, last = limit->text.ends_with("前") ? limit + 1 : std::find_if(limit, words.end(), ends);
    while (limit + 1 == last && first != words.begin() && !ends(*(first - 1))) --first;
    // "前五分钟 | 每分钟"
    if (says_any({first, last == words.end() ? last : last + 1}, {"time", "moment", "match_minute", "level"}))
        return {};
    const bool is_joined = (last - 1)->as("joint");  // "before the first dragon | to | farm"
    const std::string_view end = between(first->text.data(), (last - (is_joined ? 2 : 1))->text.end());
    words.erase(first, last);
    return end;
}

const std::map<std::string, double, std::less<>>& weights() {
    static const auto weights = [] {
        std::map<std::string, double, std::less<>> read;
        const Json document = json_document("reminder_evidence.learned");
        for (const auto& [name, weight] : document["weights"].members()) read[name] = weight.as_f64().value_or(0);
        return read;
    }();
    return weights;
}

void weigh(std::vector<Reading>& readings) {
    double highest = -1e9, all = 0;
    for (Reading& reading : readings) {
        reading.sureness = 0;
        for (const auto& [name, much] : reading.evidence)
            if (const auto weight = weights().find(name); weight != weights().end())
                reading.sureness += much * weight->second;
        highest = std::max(highest, reading.sureness);
    }
    for (Reading& reading : readings) all += reading.sureness = std::exp(reading.sureness - highest);
    for (Reading& reading : readings) reading.sureness /= all;
    std::ranges::stable_sort(readings, std::greater{}, &Reading::sureness);
}

}

std::vector<Reading> readings_of(const std::vector<Word>& whole) {
    constexpr std::size_t parted = 3;  // texts; parting the rest of a sentence takes time
    std::vector<Reading> readings;
    MomentsOfParts parts;
    const std::vector<LikelyText> texts = likely_texts(whole);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const std::string_view text = texts[i].text;
        const double highest = texts.front().likelihood;
        std::vector<Word> sentence = whole;
        const std::string_view end = take_end(sentence, text);
        const Evidence of_text = evidence_of(texts[i], highest, whole, false),
                       of_refused = evidence_of(texts[i], highest, whole, true);
        const std::vector<LikelyMoment> moments = likely_moments(sentence, text);
        const auto sureness_of = [&](std::string_view kind) {
            const auto found = std::ranges::find(moments, kind, &LikelyMoment::kind);
            return found == moments.end() ? 0 : found->sureness;
        };
        const double known = std::max(0.0, 1 - std::min(1.0, sureness_of("cant")) - sureness_of(several));
        for (const LikelyMoment& moment : moments) {
            if (moment.kind == several) continue;
            auto conditions = moment_of(moment.kind, text, sentence);
            if (!conditions) continue;
            Evidence evidence = conditions->refusal.empty() ? of_text : of_refused;
            if (moment.kind == "cant") {
                evidence.emplace_back("cant: likely", logarithm(moment.sureness));
            } else {
                evidence.emplace_back("known: likely", logarithm(known));
                evidence.emplace_back("moment: likely", logarithm(moment.sureness / std::max(known, 1e-3)));
            }
            evidence.emplace_back(moment.kind, 1);
            if (conditions->refusal.empty() && !text.empty())
                evidence.emplace_back("text: for another moment", is_for_another(text, sentence, conditions->left_out));
            add_moment(evidence, *conditions, end);
            readings.push_back({moment.kind, text, *std::move(conditions), std::move(evidence)});
        }
        if (i >= parted) continue;
        for (TwoMoments& two : two_moments_of(text, sentence, parts)) {
            Evidence evidence = of_text;
            evidence.emplace_back("two", 1);
            evidence.emplace_back("two: likely", logarithm(sureness_of(several)));
            evidence.emplace_back("two: sure", logarithm(two.sureness));
            add_moment(evidence, two.conditions, end);
            readings.push_back({several, text, std::move(two.conditions), std::move(evidence)});
        }
    }
    // "Our jungler is top" and "our jungler is bot" never hold together, nor do "we take Baron" and "every minute".
    std::erase_if(readings, [](const Reading& reading) {
        const auto phrases = reading.conditions.phrases.items();
        const bool is_repeated = reading.conditions.phrases.to_text().contains("每隔");
        return reading.conditions.joined != "or" && std::ranges::any_of(phrases, [&](const Json& phrase) {
                   Json other = Json::array({phrase});
                   return (is_repeated && has_any(text_of(phrase), {"拿下", "被击杀", "获得击杀", "被摧毁", "刷出"})) ||
                          (turn_round(other) && std::ranges::find(phrases, std::as_const(other)[0]) != phrases.end());
               });
    });
    weigh(readings);
    return readings;
}

}
