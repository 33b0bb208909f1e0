#include "base/game/sentences/learned_reminder.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/fitting_kind.hpp"
#include "base/game/sentences/learned_meanings.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/sentence_traits.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::span<const Word>;

// The stretch of the sentence that is the likeliest to be for him to hear: from its first word over those inside to its
// last one, with nothing of it outside. Empty where it is likelier by as much that none is there.
std::string_view wanted_text(std::span<const Token> tokens, double by_as_much) {
    static const LearnedMeanings learned(resource("service/reminder_texts.learned"));
    enum Part { alone, first, inside, last, outside };  // "a" to "e" in the document
    std::vector<std::vector<double>> likely(tokens.size());
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        likely[i] = learned.chances("part", traits_at(tokens, i));
        for (double& chance : likely[i]) chance = std::log(std::max(1e-4, chance));
        for (const Part part : {alone, first, inside, last}) likely[i][part] -= likely[i][outside];
    }
    std::string_view best;
    double highest = -by_as_much;
    const auto consider = [&](std::size_t begin, std::size_t end, double likelihood) {
        if (likelihood <= highest) return;
        highest = likelihood;
        best = {tokens[begin].text.data(), tokens[end].text.end()};
    };
    for (std::size_t begin = 0; begin < tokens.size(); ++begin) {
        consider(begin, begin, likely[begin][alone]);
        double sum = likely[begin][first];
        for (std::size_t end = begin + 1; end < tokens.size(); ++end) {
            consider(begin, end, sum + likely[end][last]);
            sum += likely[end][inside];
        }
    }
    return best;
}

// The likeliest kind, where it is none of some others. Where the opposite is likely, too, the player is asked.
LearnedReminder guess_moment(std::span<const std::uint32_t> traits, std::string_view text, Words others = {}) {
    static const LearnedMeanings learned(resource("service/reminder_moments.learned"));
    constexpr double likely = 0.1,  // to do the opposite is worse than to ask once too often
        doubtful = 0.5;             // less than sure enough: he is asked
    const auto kinds = learned.values("moment");
    const auto chances = learned.chances("moment", traits);
    LearnedReminder best{.text = text};
    double all = 0;
    for (std::size_t i = 0; i < kinds.size(); ++i) {
        if (one_of(kinds[i], others)) continue;
        all += chances[i];
        if (chances[i] > best.sureness) best = {kinds[i], chances[i], text};
    }
    best.sureness /= std::max(all, 1e-9);
    const auto opposite = std::ranges::find(kinds, opposite_of(best.kind));
    best.may_be_opposite =
        opposite != kinds.end() && chances[static_cast<std::size_t>(opposite - kinds.begin())] > likely;
    if (best.may_be_opposite) best.sureness = std::min(best.sureness, doubtful);
    return best;
}

// "Give me a shout | at level 6": no other words say when, and these do.
bool is_the_moment(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> inside = sentence, outside = sentence;
    std::erase_if(inside, [&](const Word& word) { return !begins_in(text, word); });
    std::erase_if(outside, [&](const Word& word) { return begins_in(text, word) || word.as("ask"); });
    if (inside.empty() || names_something(outside)) return false;
    constexpr double surely = 0.5;  // more likely than all other moments together
    const auto moment = moment_in(inside);
    return moment.sureness >= surely && !one_of(moment.kind, {"every", "cant"});
}

// "Remind me to ward", "提醒我别漏炮车": he says no moment, so it goes with what he wants to do.
std::string_view moment_of_deed(std::string_view text, Sentence sentence) {
    const auto says_when = [&](const Word& word) {
        return !begins_in(text, word) && !means_any(word, {"ask", "forbid", "joint", "told", "please", "polite", "stop",
                                                           "particle", "self", "fill", "then"});
    };
    if (text.empty() || !says_any(sentence, {"ask", "forbid"}) || std::ranges::any_of(sentence, says_when)) return {};
    const auto is_about = [&](std::string_view group) {
        return std::ranges::any_of(sentence, [&](const Word& word) { return begins_in(text, word) && word.as(group); });
    };
    if (is_about("cannon")) return "cannon";
    if (is_about("objective")) return "spawns_soon";
    return is_about("buy") && (is_about("item") || is_about("category")) ? "recall" : "every";
}

}

std::string_view opposite_of(std::string_view kind) { return text_of(reminder_table()["kinds"][kind]["opposite"]); }

std::vector<Word> words_of_reminder(std::string_view text) {
    static const Vocabulary vocabulary = [] {
        Vocabulary made(reminder_table()["words"]);
        made.add_items();
        return made;
    }();
    return join_people(vocabulary.read(text));
}

LearnedReminder recognize_reminder(const std::vector<Word>& sentence, WrittenIn place) {
    constexpr double clearly = 4;  // words that needn't be there do no harm
    std::string_view text = wanted_text(tokens_of(sentence), clearly);
    if (is_the_moment(text, sentence)) text = {};
    static const LearnedMeanings wishes(resource("service/reminder_wishes.learned"));
    enum Wish { asked, noted, none };  // "a" to "c" in the document
    const auto chances = wishes.chances("wish", traits_of_reminder(sentence));
    // Who writes where reminders are made mostly wants one.
    constexpr double usual_there = 4;
    const bool is_there = place == WrittenIn::editor;
    const double wanted = is_there ? usual_there * (chances[asked] + chances[noted]) : chances[asked];
    const double other = is_there ? chances[none] : chances[noted] + chances[none], all = wanted + other;
    if (other > wanted) return {"no_reminder", other / all, text};
    if (const std::string_view usual = moment_of_deed(text, sentence); !usual.empty()) return {usual, 1, text};
    LearnedReminder reminder = guess_moment(traits_of_moment(sentence, text), text);
    reminder.sureness *= wanted / all;
    fit_kind(reminder, without_text(reminder, sentence));
    return reminder;
}

LearnedReminder known_moment(const LearnedReminder& unseen, const std::vector<Word>& sentence) {
    constexpr double likely = 0.6,  // below it he would be asked about something else as often as not
        doubtful = 0.5;             // he is asked
    const std::vector<Word> when = without_text(unseen, sentence);
    if (!names_something(when) || says_any(when, {"untold", "exception", "negation", "until", "range", "fraction"}))
        return unseen;
    LearnedReminder known =
        guess_moment(traits_of_moment(sentence, unseen.text), unseen.text, {"cant", several, unseen.kind});
    if (known.sureness < likely) return unseen;
    fit_kind(known, when);
    known.sureness = std::min(known.sureness, doubtful);
    return known;
}

std::string_view likeliest_text(const std::vector<Word>& sentence) {
    constexpr double nearly_surely = 8;
    return wanted_text(tokens_of(sentence), nearly_surely);
}

bool begins_in(std::string_view text, const Word& word) {
    return word.text.data() >= text.data() && word.text.data() < text.end();
}

LearnedReminder moment_in(std::span<const Word> when, Words others) {
    const bool is_english = is_ascii(when.front().text);
    std::vector<Word> request{{is_english ? "remind me" : "提醒我", {{"ask", ""}}}, {"", {}}};
    request.insert(is_english ? request.end() : request.begin(), when.begin(), when.end());
    const Word* asked = &request[is_english ? 1 : request.size() - 1];
    LearnedReminder moment = guess_moment(traits_of_reminder(request, asked), {}, others);
    fit_kind(moment, when);
    return moment;
}

bool names_something(std::span<const Word> part) {
    return std::ranges::any_of(part, [](const Word& word) {
        const bool is_mere_deed = word.meanings.size() == 1 && word.as("do");
        return !word.meanings.empty() && !is_mere_deed &&
               !means_any(word, {"stop", "told", "please", "polite", "joint", "then", "when", "clause", "fill",
                                 "particle", "self", "copula", "question"});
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
    return traits_of_reminder(rest, place ? &rest[*place] : nullptr);
}

std::vector<Word> without_text(const LearnedReminder& reminder, const std::vector<Word>& sentence) {
    std::vector<Word> rest = sentence;
    std::erase_if(rest, [&](const Word& word) { return begins_in(reminder.text, word); });
    return rest;
}

std::string usual_text(std::string_view kind, const std::vector<Word>& sentence, std::string_view language) {
    const Json& kinds = reminder_table()["kinds"];
    std::string text(text_of((kinds.contains(kind) ? kinds[kind] : kinds[several])[language]));
    for (const char* named : {"person", "objective"}) {
        const auto is_named = [&](const Word& word) { return word.as(named) && !word.as("self"); };
        auto found = std::ranges::find_if(sentence, [&](const Word& word) {
            return is_named(word) && means_any(word, {"champion", "role", "opponent", "objective"});
        });
        if (found == sentence.end()) found = std::ranges::find_if(sentence, is_named);
        if (found == sentence.end()) continue;
        std::string_view name = found->text;
        for (const std::string_view is : {"'s", "’s"})  // "Baron's up"
            if (name.ends_with(is)) name.remove_suffix(is.size());
        text = replace_all(std::move(text), fmt::format("{{{}}}", named), name);
    }
    return text.contains("{person}") ? std::string(text_of(kinds[several][language])) : text;
}

}
