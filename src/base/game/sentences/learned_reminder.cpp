#include "base/game/sentences/learned_reminder.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/learned_meanings.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/sentence_traits.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

bool begins_in(std::string_view text, const Word& word) {
    return word.text.data() >= text.data() && word.text.data() < text.end();
}

// The stretch of the sentence that is the likeliest to be for him to hear: from its first word over those inside to its
// last one, with nothing of it outside. Empty where that none is there is likelier still.
std::string_view wanted_text(std::span<const Token> tokens) {
    static const LearnedMeanings learned(resource("service/reminder_texts.learned"));
    enum Part { alone, first, inside, last, outside };  // "a" to "e" in the document
    std::vector<std::vector<double>> likely(tokens.size());
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        likely[i] = learned.chances("part", traits_at(tokens, i));
        for (double& chance : likely[i]) chance = std::log(std::max(1e-4, chance));
        for (const Part part : {alone, first, inside, last}) likely[i][part] -= likely[i][outside];
    }
    std::string_view best;
    double highest = 0;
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

// Fills the places of a phrase, "{side}拿下{objective}". A place takes the first thing that somebody said of the groups
// that it names, each said thing once, and else what stands after "=".
class Filling {
public:
    Filling(std::span<const Word> words) : words_(words), is_taken_(words.size()) {}

    std::optional<std::string> fill(std::string_view phrase) {
        std::string filled;
        for (std::size_t open = phrase.find('{'); open != phrase.npos; open = phrase.find('{')) {
            const std::size_t end = phrase.find('}', open);
            const std::string_view place = phrase.substr(open + 1, end - open - 1);
            const auto said = place == "?" ? "{?}" : value_for(place);
            if (!said) return {};
            filled.append(phrase.substr(0, open)).append(*said);
            phrase.remove_prefix(end + 1);
        }
        return filled + std::string(phrase);
    }

private:
    std::optional<std::string> value_for(std::string_view place) {
        const std::size_t usual = place.find('=');
        for (const std::string_view style : split(place.substr(0, usual), '|')) {
            const std::string_view group = style.substr(0, style.find('/'));
            for (std::size_t i = 0; i < words_.size(); ++i) {
                const Meaning* meaning = is_taken_[i] ? nullptr : words_[i].as(group);
                if (!meaning || (group == "lane" && meaning->value == "self")) continue;
                is_taken_[i] = true;
                return std::string(
                    reminder_table()["written"][style][meaning->value].as_text().value_or(meaning->value));
            }
        }
        return usual == place.npos ? std::nullopt : std::optional(std::string(place.substr(usual + 1)));
    }

    std::span<const Word> words_;
    std::vector<bool> is_taken_;
};

constexpr double sure_enough = 0.7;

// Where the opposite is likely, too, the player is asked.
LearnedMeanings::Guess guess_moment(std::span<const std::uint32_t> traits) {
    static const LearnedMeanings learned(resource("service/reminder_moments.learned"));
    constexpr double likely = 0.1, doubtful = 0.5;
    auto guess = learned.guess("moment", traits);
    if (learned.chance("moment", opposite_of(guess.value), traits) > likely)
        guess.sureness = std::min(guess.sureness, doubtful);
    return guess;
}

// Some phrases are for what the sentence "says" alone, as "objective:scuttle".
bool is_for(const Json& phrase, std::span<const Word> when) {
    return std::ranges::all_of(read_slots(phrase["says"]), [&](const Slot& slot) { return slot.is_in(when); });
}

bool add_condition(Conditions& conditions, std::string_view kind, std::span<const Word> when) {
    for (const Json& phrase : reminder_table()["kinds"][kind]["phrases"].items()) {
        if (!is_for(phrase, when)) continue;
        const Json& text = phrase.is_text() ? phrase : phrase["phrase"];
        auto filled = Filling(when).fill(text_of(text));
        if (!filled) continue;
        if (const auto open = phrase["open"].as_text()) leave_open(conditions, *filled, *open);
        if (const auto refusal = phrase["refuse"].as_text()) conditions.refusal = *refusal;
        conditions.phrases.push(*filled);
        if (const auto also = phrase["also"].as_text()) conditions.phrases.push(*also);
        return true;
    }
    return false;
}

// As if he had asked to hear something at this moment alone
LearnedMeanings::Guess moment_in(std::span<const Word> when) {
    const bool is_english = is_ascii(when.front().text);
    std::vector<Word> request{{is_english ? "remind me" : "提醒我", {{"ask", ""}}}, {"", {}}};
    request.insert(is_english ? request.end() : request.begin(), when.begin(), when.end());
    return guess_moment(traits_of_reminder(request, &request[is_english ? 1 : request.size() - 1]));
}

// "Yell" and "if" are no moment by themselves.
bool names_something(std::span<const Word> part) {
    return std::ranges::any_of(part, [](const Word& word) {
        const bool is_mere_deed = word.meanings.size() == 1 && word.as("do");
        return !word.meanings.empty() && !is_mere_deed &&
               !means_any(word, {"stop", "told", "please", "polite", "joint", "then", "when", "clause", "fill",
                                 "particle", "self", "copula", "question"});
    });
}

std::span<const Word> without_joints(std::span<const Word> part) {
    const auto joins = [](const Word& word) { return means_any(word, {"and", "or", "stop"}); };
    while (!part.empty() && joins(part.front())) part = part.subspan(1);
    while (!part.empty() && joins(part.back())) part = part.first(part.size() - 1);
    return part;
}

// "When I'm 6 | and he has no flash": parted where the two halves are the likeliest to be moments by themselves
bool add_both(Conditions& conditions, std::span<const Word> when) {
    struct Half {
        std::span<const Word> words;
        std::string_view kind;
    } first, second;
    double most = 0;
    bool is_marked = false;
    for (std::size_t at = 1; at < when.size(); ++at) {
        const auto before = without_joints(when.first(at)), after = without_joints(when.subspan(at));
        if (!names_something(before) || !names_something(after)) continue;
        const auto one = moment_in(before), other = moment_in(after);
        if (one_of(several, {one.value, other.value}) || one_of("cant", {one.value, other.value})) continue;
        // Where a word or a mark joins them they are parted, if that makes sense at all.
        const double likely = (means_any(when[at], {"and", "or", "stop"}) ? 2 : 1) * one.sureness * other.sureness;
        if (likely <= most) continue;
        most = likely;
        first = {before, one.value};
        second = {after, other.value};
        is_marked = when[at].as("stop") != nullptr;
    }
    if (says_any(when, {"or"}))
        conditions.joined = "or";
    else if (is_marked && !says_any(when, {"and"}))
        conditions.joined = "";  // "I'm level 6, I'm back": both, or either? He is asked.
    return most > 0 && add_condition(conditions, first.kind, first.words) &&
           add_condition(conditions, second.kind, second.words);
}

// "Twice a minute", "每分钟提醒我两次": the time from one to the next
void part_time(std::vector<Word>& when) {
    const auto times = std::ranges::find_if(when, [](const Word& word) { return word.as("times") != nullptr; });
    const auto time = std::ranges::find_if(when, [](const Word& word) { return word.as("time") != nullptr; });
    const double count = times == when.end() ? 1 : parse_f64(times->as("times")->value).value_or(1);
    if (count <= 1 || time == when.end()) return;
    const double seconds = parse_f64(time->as("time")->value).value_or(0);
    time->meanings = {{"time", fmt::format("{:.0f}", seconds / count)}};
}

// "Give me a shout | at level 6": no other words say when, and these do.
bool is_the_moment(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> inside = sentence, outside = sentence;
    std::erase_if(inside, [&](const Word& word) { return !begins_in(text, word); });
    std::erase_if(outside, [&](const Word& word) { return begins_in(text, word) || word.as("ask"); });
    if (inside.empty() || names_something(outside)) return false;
    constexpr double surely = 0.5;
    const auto moment = moment_in(inside);
    return moment.sureness >= surely && !one_of(moment.value, {"every", "cant"});
}

// "Gank Syndra when her Flash is down", "be at drake before it spawns": whom or what it is about stands in the text.
std::vector<Word> with_names_of_text(std::vector<Word> when, std::string_view text, std::span<const Word> sentence) {
    const auto is_pronoun = [](const Word& word) { return word.as("him") && !word.as("opponent"); };
    const auto pronoun = std::ranges::find_if(when, is_pronoun);
    const bool names_somebody = says_any(when, {"objective"}) || std::ranges::any_of(when, [&](const Word& word) {
                                    return word.as("person") && !is_pronoun(word) && !word.as("self");
                                });
    if (names_somebody) return when;
    for (const Word& word : sentence) {
        if (!begins_in(text, word) || is_pronoun(word) || !means_any(word, {"objective", "rival", "mate"})) continue;
        if (pronoun != when.end())
            *pronoun = word;
        else
            when.push_back(word);
        break;
    }
    return when;
}

// Whether the player is said to have more than the other: "I'm lower than Ahri", "比对面高". Nothing where that isn't
// plain
std::optional<bool> player_has_more(std::span<const Word> when) {
    const bool more = says_any(when, {"more", "ahead"}), less = says_any(when, {"less", "behind"});
    if (more == less || says_any(when, {"not", "until", "by"})) return {};  // "被他拉开" turns it round
    const Word* last = nullptr;
    for (const Word& word : when) {
        if (means_any(word, {"more", "ahead", "less", "behind"}) && !word.as("than")) break;
        const bool is_compared_with = last && last->as("than");
        last = &word;
        if (!is_compared_with && word.as("self")) return more;
        if (!is_compared_with && word.as("foe")) return less;
    }
    return more;
}

// Whose building falls; nothing where both are named
std::optional<bool> is_own_building(std::span<const Word> when) {
    const bool is_ours = says_any(when, {"self", "we", "my_structure"}),
               is_theirs = says_any(when, {"enemy_structure"}) || std::ranges::any_of(when, [](const Word&word) {
                               return word.as("side") && word.as("side")->value == "enemy";
                           });
    if (is_ours == is_theirs || !says_any(when, {"lose"})) return {};
    return is_ours;
}

// What is said in the same words as its opposite has to agree with who does it: "they lose a tower". Else the player is
// asked, and about what his words say.
void heed_sides(LearnedReminder& reminder, std::span<const Word> when) {
    constexpr double asked = 0.5;
    const std::string_view kind = reminder.kind;
    const bool is_lead = kind.ends_with("_ahead"), is_ours = kind == "our_tower";
    const auto said = is_lead || kind.ends_with("_behind")         ? player_has_more(when)
                      : one_of(kind, {"our_tower", "their_tower"}) ? is_own_building(when)
                                                                   : std::nullopt;
    const bool is_full = one_of(kind, {"my_health", "my_mana", "his_health", "mates_health"}) &&
                         says_any(when, {"above"}) && !says_any(when, {"less", "low", "not", "no"});
    if (is_full) reminder.kind = "cant";  // only that little is left can be waited for
    if (!said || *said == (is_lead || is_ours)) return;
    reminder.kind = opposite_of(kind);
    reminder.sureness = std::min(reminder.sureness, asked);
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
    std::string_view text = wanted_text(tokens_of(sentence));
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
    const auto moment = guess_moment(traits_of_moment(sentence, text));
    LearnedReminder reminder{moment.value, wanted / all * moment.sureness, text};
    heed_sides(reminder, without_text(reminder, sentence));
    return reminder;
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

std::optional<Conditions> conditions_of(const LearnedReminder& reminder, const std::vector<Word>& sentence) {
    std::vector<Word> when = without_text(reminder, sentence);
    std::erase_if(when, [](const Word& word) { return means_any(word, {"ask", "forbid"}); });
    when = with_names_of_text(std::move(when), reminder.text, sentence);
    if (when.empty()) return {};
    if (reminder.kind == "every") part_time(when);
    Conditions conditions;
    const bool is_known =
        reminder.kind == several ? add_both(conditions, when) : add_condition(conditions, reminder.kind, when);
    if (!is_known) return {};
    const bool is_asked = !conditions.missing.empty() || conditions.joined.empty();  // something else
    const bool is_doubtful = reminder.sureness < sure_enough && !is_asked && conditions.refusal.empty();
    if (is_doubtful) conditions.phrases = ask_about(conditions.phrases);
    return conditions;
}

Json ask_about(const Json& phrases) {
    Json asked = Json::array();
    for (const Json& phrase : phrases.items()) {
        const std::string_view text = text_of(phrase);
        asked.push(text.starts_with(perhaps) ? phrase : Json(fmt::format("{}{}", perhaps, text)));
    }
    return asked;
}

std::string usual_text(std::string_view kind, const std::vector<Word>& sentence, std::string_view language) {
    const Json& kinds = reminder_table()["kinds"];
    std::string text(text_of((kinds.contains(kind) ? kinds[kind] : kinds[several])[language]));
    for (const char* named : {"person", "objective"}) {
        const auto found =
            std::ranges::find_if(sentence, [&](const Word& word) { return word.as(named) && !word.as("self"); });
        if (found == sentence.end()) continue;
        std::string_view name = found->text;
        for (const std::string_view is : {"'s", "’s"})  // "Baron's up"
            if (name.ends_with(is)) name.remove_suffix(is.size());
        text = replace_all(std::move(text), fmt::format("{{{}}}", named), name);
    }
    return text;
}

}
