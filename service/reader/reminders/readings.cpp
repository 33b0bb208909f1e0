#include "service/reader/reminders/readings.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/flashes.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/likely_texts.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/two_moments.hpp"
#include "service/reader/reminders/whole_text.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::span<const Word>;

double logarithm(double chance) { return std::log(std::max(1e-4, chance)); }

bool begins_clause(const Word& word) {
    return means_any(word, {"when", "clause", "whenever", "every", "after", "before", "until"});
}

bool means_nothing(const Word& word) {
    return means_any(word, {"then", "him", "told", "joint", "stop", "polite", "clause", "self", "ask", "particle",
                            "fill", "please", "copula", "small_word"});
}

int count(Sentence words, bool (*is_such)(const Word& word)) {
    constexpr std::ptrdiff_t most = 4;
    return static_cast<int>(std::min(most, std::ranges::count_if(words, is_such)));
}

bool asks(const Word& word) { return word.as("ask") != nullptr; }

bool is_deed(const Word& word) { return !tells_when(word) && !means_nothing(word) && !begins_clause(word); }

std::vector<Word> inside_of(std::string_view text, Sentence sentence) {
    std::vector<Word> inside;
    std::ranges::copy_if(sentence, std::back_inserter(inside), [&](const Word& word) { return begins_in(text, word); });
    return inside;
}

// "Ahri flashed, remind me | in 5 minutes": that is no text.
bool is_mere_time(Sentence words) {
    return says_any(words, {"time"}) && std::ranges::all_of(words, [](const Word& word) {
               return means_any(word, {"time", "in", "fill", "link"});
           });
}

// "Sell Doran's | late game", "tell me when the Herald is about to | despawn": nothing that he wants to hear
bool tells_time_of_match(const Word& word) {
    return word.as("despawn") || (word.as("plates") && ascii_lower(word.text).contains("late ")) ||
           ascii_equal(word.text, "lategame");
}

// "Don't let me | sit on 2000 gold", "… stand around in base": that is when, and nothing to hear.
bool is_forbidden_state(std::string_view text, Sentence sentence) {
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    if (first == sentence.begin() || first == sentence.end() || !is_ascii(text) || !(first - 1)->as("forbid"))
        return false;
    const auto amount = std::find_if_not(first, sentence.end(), [](const Word& word) {
        return !means_any(word, {"gold", "percent", "place", "back"}) &&
               (means_any(word, {"enough", "low", "above", "more", "saving", "fill", "small_word"}) ||
                one_of(ascii_lower(word.text), {"sit", "go", "on", "hoard", "float", "stack", "stay", "fall", "past",
                                                "stand", "hang", "idle", "in", "at"}));
    });
    return amount != first && amount != sentence.end() &&
           (means_any(*amount, {"gold", "percent"}) ||
            one_of(ascii_lower(amount->text), {"base", "in base", "at base"}));
}

// What speaks for these words being the ones that he wants to hear
Evidence evidence_of(const LikelyText& text, double highest, Sentence sentence, const LeftOut& left) {
    const double worse = std::min(10.0, highest - text.likelihood);
    Evidence evidence{{"text: likely", -worse}};
    const auto is_held = [&](const Word* word) { return word && left.holds(word->text); };
    std::vector<Word> inside, outside;
    const Word *before = nullptr, *after = nullptr;
    for (const Word& word : sentence) {
        const bool is_inside = begins_in(text.text, word);
        (is_inside ? inside : outside).push_back(word);
        if (!is_inside && inside.empty()) before = &word;
        if (!is_inside && !inside.empty() && !after) after = &word;
    }
    evidence.emplace_back("deeds outside", count(outside, is_deed));
    if (inside.empty()) {
        evidence.emplace_back("text: none", 1);
        // Who asks for nothing notes what there is to do: "no fights before dragon".
        const bool is_note = !says_any(sentence, {"ask"});
        evidence.emplace_back("text: none in a note", is_note);
        evidence.emplace_back("text: none, and yet a no", is_note && says_any(sentence, {"no"}));
        return evidence;
    }
    const bool is_asked = before && means_any(*before, {"ask", "told", "forbid"});
    const bool begins = !before || means_any(*before, {"stop", "then", "joint"});
    const bool ends = !after || means_any(*after, {"stop", "ask", "then", "joint"}) || begins_clause(*after);
    evidence.emplace_back("text: asked", is_asked);
    evidence.emplace_back("text: follows the moment", is_held(before));
    evidence.emplace_back("text: leads to the moment", after && !begins && (is_held(after) || begins_clause(*after)));
    evidence.emplace_back("text: begins a clause", begins);
    evidence.emplace_back("text: ends a clause", ends);
    evidence.emplace_back("text: amounts", count(inside, is_amount));
    evidence.emplace_back("text: tells when", count(inside, tells_when));
    // "Call me when I respawn, I'm on my phone": why he wants it
    auto clause = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text.text, word); });
    while (clause != sentence.begin() && !(clause - 1)->as("stop")) --clause;
    const bool is_told_after = std::any_of(sentence.begin(), clause, asks) && !is_asked;
    evidence.emplace_back("text: after the request", is_told_after);
    evidence.emplace_back("text: tells of himself", is_told_after && clause->as("self"));
    std::erase_if(outside, asks);
    evidence.emplace_back("text: all that tells when", count(inside, tells_when) > 0 && !names_something(outside));
    evidence.emplace_back("text: clauses", count(inside, begins_clause));
    evidence.emplace_back("text: begins with when", begins_clause(inside.front()));
    evidence.emplace_back("text: commas", count(inside, [](const Word& word) { return word.as("stop") != nullptr; }));
    evidence.emplace_back("text: begins with told", means_any(inside.front(), {"told", "ask", "forbid"}));
    evidence.emplace_back("text: begins with then", means_any(inside.front(), {"then", "joint", "stop"}));
    evidence.emplace_back("text: ends loosely",
                          means_any(inside.back(), {"ask", "joint", "stop", "then", "when", "clause"}));
    evidence.emplace_back("text: asked inside", count(inside, asks));
    evidence.emplace_back("text: begins with me", means_any(inside.front(), {"self"}));
    evidence.emplace_back("text: begins with a deed",
                          means_any(inside.front(), {"do", "take", "back", "push", "buy", "no"}));
    const auto is_quote = [](const Word* word) {
        return word && one_of(word->text, {"\"", "'", "“", "”", "‘", "’", "「", "」", ":", "：", "->", "→", "="});
    };
    evidence.emplace_back("text: in quotes", is_quote(before));
    evidence.emplace_back("text: last", !after);
    evidence.emplace_back("text: first", !before);
    evidence.emplace_back("text: says nothing", std::ranges::all_of(inside, means_nothing));
    evidence.emplace_back("text: one word", inside.size() == 1);
    return evidence;
}

// "Stop standing | in my lane and join the others": what goes on beside it and belongs to no moment
void add_edges(Evidence& evidence, std::string_view text, Sentence sentence, const LeftOut& left) {
    const auto is_loose = [&](const Word& word) {
        return !means_any(word, {"stop", "ask", "forbid", "told", "then", "joint", "please", "polite"}) &&
               !begins_clause(word) && !left.holds(word.text);
    };
    constexpr std::ptrdiff_t most = 4;
    if (text.empty()) {
        // "Remind me to | contest it"
        std::ptrdiff_t asked = 0;
        for (auto word = sentence.begin(); word != sentence.end(); ++word) {
            if (!means_any(*word, {"ask", "forbid", "told"})) continue;
            const auto next = std::find_if_not(word + 1, sentence.end(), [](const Word& joint) {
                return means_any(joint, {"joint", "told", "then"});
            });
            asked = std::max(asked, std::find_if_not(next, sentence.end(), is_loose) - next);
        }
        evidence.emplace_back("text: none, and yet asked", std::min(most, asked));
        return;
    }
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    const auto last = std::find_if(first, sentence.end(), [&](const Word& word) { return !begins_in(text, word); });
    const auto after = std::find_if_not(last, sentence.end(), is_loose) - last;
    auto before = first;
    while (before > sentence.begin() && is_loose(*(before - 1))) --before;
    evidence.emplace_back("text: goes on after", std::min(most, after));
    evidence.emplace_back("text: is cut after", after > 0);
    evidence.emplace_back("text: goes on before", std::min(most, first - before));
    evidence.emplace_back("text: is cut before", first > before);
}

void add_moment(Evidence& evidence, std::string_view kind, const Conditions& conditions) {
    evidence.emplace_back(kind, 1);
    const LeftOut& left = conditions.left_out;
    const auto few = [](int count) { return std::min(count, 4); };
    const bool is_refused = !conditions.refusal.empty();
    if (is_refused) {
        evidence.emplace_back(conditions.refusal == "unseen" ? "refused: unseen" : "refused", 1);
        evidence.emplace_back("refused: could tell when", few(left.usual));
        evidence.emplace_back("refused: amounts", few(left.amounts));
        return;
    }
    evidence.emplace_back("left: says more", few(left.more));
    evidence.emplace_back("left: could tell when", few(left.usual));
    evidence.emplace_back("left: amounts", few(left.amounts));
    evidence.emplace_back("left: names", few(left.names));
    evidence.emplace_back("left: denied", left.is_denied);
    evidence.emplace_back("guessed", conditions.guessed);
    evidence.emplace_back("unsure whose", conditions.is_unsure_whose);
    evidence.emplace_back("something near", text_of(conditions.phrases[0]).starts_with(perhaps));
}

// "Remind me to ward | when drake is up, | I never do": what each clause would mean by itself
class MomentsInClauses {
public:
    MomentsInClauses(std::string_view text, Sentence sentence, MomentsOfParts& parts) {
        const auto ends = [&](auto word) {
            return begins_in(text, *word) || means_any(*word, {"stop", "ask", "forbid"});
        };
        for (auto first = sentence.begin(); first != sentence.end(); ++first) {
            if (ends(first)) continue;
            auto last = first + 1;
            while (last != sentence.end() && !ends(last) && !is_set_apart(*(last - 1), *last)) ++last;
            if (const Sentence clause(first, last); names_something(clause)) clauses_.push_back(&parts.of(clause));
            first = last - 1;
        }
    }

    bool is_any() const { return !clauses_.empty(); }

    double of(std::string_view kind) const {
        double most = 0;
        for (const auto* clause : clauses_)
            for (const LikelyMoment& moment : *clause)
                if (moment.kind == kind) most = std::max(most, moment.sureness);
        return std::min(1.0, most);
    }

    double of_known() const {
        double most = 0;
        for (const auto* clause : clauses_)
            for (const LikelyMoment& moment : *clause)
                if (!one_of(moment.kind, {several, "cant"})) most = std::max(most, moment.sureness);
        return std::min(1.0, most);
    }

private:
    std::vector<const std::vector<LikelyMoment>*> clauses_;
};

const std::map<std::string, double, std::less<>>& weights() {
    static const auto weights = [] {
        std::map<std::string, double, std::less<>> read;
        const Json document = json_document("reminder_evidence.learned");
        for (const auto& [name, weight] : document["weights"].members()) read[name] = weight.as_f64().value_or(0);
        return read;
    }();
    return weights;
}

// "When enemies are near | Baron", "when we get our second | Baron"
bool is_place(std::string_view text, const std::vector<Word>& sentence) {
    const auto first =
        std::ranges::find_if(sentence, [&](const Word& word) { return word.text.data() == text.data(); });
    return !text.empty() && first != sentence.end() && first != sentence.begin() && first->as("objective") &&
           means_any(*(first - 1), {"near", "nth"}) && is_ascii(text);
}

// "When the enemy inhib comes | back": nothing that he wants to hear
bool tells_only_when(std::string_view text, Sentence inside, const std::vector<Word>& sentence) {
    const std::string before =
        ascii_equal(text, "back") ? ascii_lower(trim({sentence.front().text.data(), text.data()})) : "";
    return before.ends_with(" comes") || before.ends_with(" come") || is_mere_time(inside) ||
           is_forbidden_state(text, sentence) || is_place(text, sentence);
}

// "Ahri flashed, tell me when | it's ready"
bool tells_return_of_flash(std::string_view text, Sentence inside, const std::vector<Word>& sentence) {
    if (text.empty() || !has_flash_again(sentence)) return false;
    if (is_spent_flash(text, sentence)) return true;
    const auto tells_return = [](const Word& word) {
        return is_flash(word) || one_of(ascii_lower(word.text), {"as soon as", "one"}) ||
               means_any(word, {"him", "ready", "ready_word", "back", "fill", "copula", "has"});
    };
    if (!std::ranges::all_of(inside, tells_return)) return false;
    std::vector<Word> flashed = sentence;
    tell_flash_time(flashed);
    return !says_any(sentence, {"time"}) || says_any(flashed, {"flash_back_at"});
}

// The same where there is something else that he may want to hear, or nothing
bool tells_rather_when(std::string_view text, Sentence inside, const std::vector<Word>& sentence) {
    if (tells_return_of_flash(text, inside, sentence)) return true;
    if (inside.empty()) return false;
    // "30 seconds | before the first cannon wave"
    const bool begins_before = says_any(inside, {"plates"}) && ascii_equal(inside.front().text, "before");
    // "30s before | first cannon wave"
    const bool is_mere_wave =
        inside.front().text.data() != sentence.front().text.data() &&
        std::ranges::all_of(inside,
                            [](const Word& word) { return word.as("plates") && value_in(word, "plates") < 300; }) &&
        says_any(sentence, {"before", "after"});
    // "我血回满了 | 说一声"
    const bool is_state = says_any(inside, {"healthy"}) && std::ranges::all_of(inside, [](const Word& word) {
                              return means_any(word, {"healthy", "self", "fill", "particle", "copula"});
                          });
    // "该回城 | 了就告诉我"
    const bool is_due =
        !is_ascii(text) && std::ranges::all_of(inside, [](const Word& word) { return word.as("when_to") != nullptr; });
    return begins_before || is_mere_wave || is_state || is_due || std::ranges::any_of(inside, tells_time_of_match);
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

std::vector<Reading> readings_of(const std::vector<Word>& sentence) {
    constexpr std::size_t parted = 3;  // texts; parting the rest of a sentence takes time
    std::vector<Reading> readings;
    MomentsOfParts parts;
    const std::vector<LikelyText> texts = likely_texts(sentence);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const std::string_view text = texts[i].text;
        const auto wanted = [&](Conditions& conditions, std::string_view& whole) {
            LeftOut& left = conditions.left_out;
            whole = conditions.refusal.empty() ? whole_text(text, sentence, left) : text;
            if (whole.contains(left.words)) left.words.clear();  // he hears it
            Evidence evidence = evidence_of({whole, texts[i].likelihood}, texts.front().likelihood, sentence, left);
            if (!conditions.refusal.empty()) return evidence;
            evidence.emplace_back("text: is longer", whole.size() > text.size());
            add_edges(evidence, whole, sentence, left);
            return evidence;
        };
        const std::vector<Word> inside = inside_of(text, sentence);
        if (tells_only_when(text, inside, sentence) || (texts.size() > 1 && tells_rather_when(text, inside, sentence)))
            continue;
        const std::vector<LikelyMoment> moments = likely_moments(sentence, text);
        const MomentsInClauses in_clauses(text, sentence, parts);
        const auto sureness_of = [&](std::string_view kind) {
            const auto found = std::ranges::find(moments, kind, &LikelyMoment::kind);
            return found == moments.end() ? 0 : found->sureness;
        };
        const double sureness_of_several = sureness_of(several), unknowable = std::min(1.0, sureness_of("cant")),
                     known = std::max(0.0, 1 - unknowable - sureness_of_several);
        for (const LikelyMoment& moment : moments) {
            if (moment.kind == several) continue;
            auto conditions = moment_of(moment.kind, text, sentence);
            if (!conditions) continue;
            // "A shout | 30 seconds before elder": the time that he says is never one to guess.
            const bool is_time_in_text = says_any(inside, {"time"});
            if (conditions->guessed > 0 && is_time_in_text && conditions->refusal.empty()) continue;
            // "Tell me | if nobody's watching" is no habit.
            if (moment.kind == "every" && !inside.empty() && inside.front().as("clause")) continue;
            std::string_view whole;
            Evidence evidence = wanted(*conditions, whole);
            const double alone = in_clauses.of(moment.kind);
            if (moment.kind == "cant") {
                evidence.emplace_back("cant: likely", logarithm(moment.sureness));
                evidence.emplace_back("cant: names a known moment", logarithm(1 - in_clauses.of_known()));
            } else {
                evidence.emplace_back("clause: likely", in_clauses.is_any() ? logarithm(alone) : 0);
                evidence.emplace_back("known: likely", logarithm(known));
                evidence.emplace_back("moment: likely",
                                      logarithm(std::min(1.0, moment.sureness / std::max(known, 1e-3))));
            }
            const bool is_mere_time = one_of(moment.kind, {"every", "at_time", "until_time", "cant"});
            evidence.emplace_back("text: none at a mere time",
                                  text.empty() && is_mere_time && conditions->refusal.empty());
            const bool leads_to_none = std::ranges::none_of(sentence, [&](const Word& word) {
                return !begins_in(whole, word) && (begins_clause(word) || is_amount(word));
            });
            if (const bool is_habit = moment.kind == "every"; is_habit || moment.kind == "cant") {
                evidence.emplace_back(is_habit ? "habit: names no moment" : "cant: names no moment",
                                      !in_clauses.is_any());
                evidence.emplace_back(is_habit ? "habit: leads to none" : "cant: leads to none", leads_to_none);
            }
            add_moment(evidence, moment.kind, *conditions);
            readings.push_back({moment.kind, whole, *std::move(conditions), std::move(evidence)});
        }
        if (i >= parted) continue;
        for (TwoMoments& two : two_moments_of(text, sentence, parts)) {
            if (two.conditions.left_out.twists > 0) continue;  // "until then" isn't "and then"
            std::string_view whole;
            Evidence evidence = wanted(two.conditions, whole);
            evidence.emplace_back("two", 1);
            evidence.emplace_back("two: likely", logarithm(sureness_of_several));
            evidence.emplace_back("two: sure", logarithm(two.sureness));
            evidence.emplace_back("two: joined", two.is_joined);
            add_moment(evidence, several, two.conditions);
            readings.push_back({several, whole, std::move(two.conditions), std::move(evidence)});
        }
    }
    weigh(readings);
    return readings;
}

}
