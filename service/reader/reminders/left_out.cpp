#include "service/reader/reminders/left_out.hpp"
#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/denials.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

using Groups = std::set<std::string, std::less<>>;

Groups groups_in(const Json& text) {
    const auto all = split_white_space(text_of(text));
    return {all.begin(), all.end()};
}

}

bool tells_when(const Word& word) {
    static const Groups telling = groups_in(reminder_table()["telling"]);
    return std::ranges::any_of(word.meanings, [&](const Meaning& meaning) { return telling.contains(meaning.group); });
}

namespace {

// Groups of words by the kind of moment beside which they stand
class Company {
public:
    explicit Company(std::string_view list) {
        const Json table = json_document("reminder_company.learned");
        for (const auto& [kind, groups] : table[list].members()) groups_[kind] = groups_in(groups);
    }

    bool has(std::string_view kind, const Word& word, bool if_unknown) const {
        const auto known = groups_.find(kind);
        if (known == groups_.end()) return if_unknown;
        return std::ranges::any_of(word.meanings,
                                   [&](const Meaning& meaning) { return known->second.contains(meaning.group); });
    }

private:
    std::map<std::string, Groups, std::less<>> groups_;
};

bool is_name(const Word& word) { return means_any(word, {"champion", "role", "objective", "opponent", "item"}); }

bool is_twist(const Word& word) {
    return means_any(word, {"untold", "exception", "negation", "until", "range", "fraction", "lane_pushed"}) ||
           word.text == "外";
}

// "No Flash and no | teleport"
bool is_other_spell(std::string_view kind, const Word& word) {
    return kind == "no_flash" && word.as("spell") && word.as("spell")->value != "flash";
}

// "I | respawn": the word that names this kind of moment. Whose and how many have to be held by it.
bool names_kind(std::string_view kind, const Word& word) {
    static const Company own("own");
    return !is_count(word) && !is_name(word) && !is_other_spell(kind, word) && own.has(kind, word, false);
}

// Whether words like this one stand beside such a moment without saying more about when
bool goes_with(std::string_view kind, const Word& word) {
    static const Company usual("kinds");
    return usual.has(kind, word, true);
}

}

LeftOut left_out(std::string_view kind, std::string_view phrase, Part when, std::span<const Slot> says,
                 const Filling& filling) {
    std::vector<bool> held(when.size());
    for (std::size_t i = 0; i < when.size(); ++i) {
        const auto is_said = [&](const Slot& slot) { return slot.in(when[i]) != nullptr; };
        held[i] = filling.is_taken(i) || std::ranges::any_of(says, is_said) || names_kind(kind, when[i]);
    }
    // "I'm low | and | zed is up", but not "mid | and | jungler"
    const auto joins = [&](std::size_t at) {
        return when[at].as("and") && when[at].text != "又" &&
               !(at > 0 && at + 1 < when.size() && is_name(when[at - 1]) && is_name(when[at + 1]));
    };
    const auto is_beside_held = [&](std::size_t i, bool is_parted) {
        const auto ends = [&](std::size_t at) { return when[at].as("stop") || (is_parted && joins(at)); };
        std::size_t first = i, last = i;
        while (first > 0 && !ends(first - 1)) --first;
        while (last + 1 < when.size() && !ends(last + 1)) ++last;
        return std::ranges::any_of(std::views::iota(first, last + 1), [&](std::size_t at) { return held[at]; });
    };
    const Denials denials = denials_in(when, phrase, held, kind == "cant");
    LeftOut left;
    left.excluded = denials.excluded;
    left.is_until = denials.is_until;
    std::string_view told;
    for (std::size_t i = 0; i < when.size(); ++i) {
        const Word& word = when[i];
        if (held[i] || denials.expressed[i]) {
            left.held.push_back(word.text);
            continue;
        }
        left.usual += tells_when(word);
        left.amounts += is_count(word);
        // Numbers, people and exceptions change the moment wherever they stand, and so do Baron beside the dragon and a
        // no beside what is held: "I | don't have | 1300 gold".
        // "30 sec | before cannon wave": of a moment that holds no time
        const bool is_lead = word.as("notice") && !phrase.contains("秒") && says_any(when, {"before"});
        // "Our jungler is top, | their jungler | is bot": of a phrase about the one
        const bool is_of_other_side =
            word.as("role") && !word.as("unsided") &&
            (word.as("foe") ? phrase.starts_with("我方") : starts_with_any(phrase, {"对面", "敌方"}));
        const bool lives = !phrase.contains("活") && means_any(word, {"alive", "not_dead"}) &&
                           says_any(when.first(i).last(std::min<std::size_t>(i, 2)), {"person"});
        // Why he asks may stand in another clause: "…, that's when I usually get ganked".
        const bool is_beside = is_beside_held(i, false), is_joined = is_beside && !is_beside_held(i, true),
                   is_rhythm = i + 1 < when.size() && !held[i + 1] && is_interval(word, when[i + 1]),
                   is_another = filling.fellow_of(i) || is_of_other_side || word.as("in_other_state") || is_lead ||
                                lives || is_rhythm || is_other_spell(kind, word),
                   is_denial = is_beside && means_any(word, {"not", "negation"}),
                   changes_it = is_count(word) || is_name(word) || is_twist(word) || (tells_when(word) && is_beside);
        const bool is_near_it = kind == "cant" ? !is_of_other_side && !is_rhythm
                                               : !(is_another || is_denial || (changes_it && !goes_with(kind, word)));
        if (is_near_it && !(changes_it && is_joined)) continue;
        ++left.more;
        if (!left.words.empty() && word.text.data() < told.end()) continue;
        const std::string_view gap = left.words.empty() ? "" : between(told.end(), word.text.data());
        left.words += trim(gap).empty() ? gap : "…";
        // "No | potion"
        const bool goes_on = is_rhythm || (means_any(word, {"not", "negation"}) && i + 1 < when.size() &&
                                           !held[i + 1] && !when[i + 1].as("stop"));
        told = between(word.text.data(), when[i + goes_on].text.end());
        left.words += told;
    }
    return left;
}

}
