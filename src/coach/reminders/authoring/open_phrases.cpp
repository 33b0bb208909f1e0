/*
 * Finds the next question that a vague phrase calls for, and the answers that may be offered to
 * it. what_is_open splits the phrase into its moments and tries the questions of side, role and
 * bottom lane in turn; the first that yields several choices is returned. A choice may itself need
 * another question, so leads_on and what_is_open call each other until can_be_held agrees or
 * nothing is left to choose. Nothing is stored between calls.
 */
#include "coach/reminders/authoring/open_phrases.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/sentences/moments.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_checks.hpp"

namespace tarnivel::coach {

namespace {

using Ways = std::vector<PlayerPhrase> (*)(std::string_view phrase);

void add_once(std::vector<std::string>& moments, std::string moment) {
    if (std::ranges::find(moments, moment) == moments.end()) moments.push_back(std::move(moment));
}

// What becomes of all moments of the phrase when the player chooses; what no reminder can hold then isn't offered.
std::vector<PlayerPhrase> choices_of(const std::vector<std::string>& moments, Ways ways_of) {
    // One list for each moment, in the same order; it stays empty where the question doesn't
    // concern the moment or a reminder can hold it already.
    std::vector<std::vector<PlayerPhrase>> ways;
    for (const std::string& moment : moments) {
        ways.push_back(ways_of(moment));
        if (!ways.back().empty() && can_be_held(moment)) ways.back().clear();
    }
    const auto open = std::ranges::find_if(ways, [](const auto& each) { return !each.empty(); });
    std::vector<PlayerPhrase> choices;
    for (std::size_t way = 0; open != ways.end() && way < open->size(); ++way) {
        std::vector<std::string> meant;
        for (std::size_t i = 0; i < moments.size(); ++i) {
            // If moments A and B open two ways each, the first choice joins A1 and B1, the second
            // A2 and B2. A moment without such a way enters the choice unchanged.
            const std::string phrase = way < ways[i].size() ? ways[i][way].phrase : moments[i];
            for (std::string& moment : moments_in(as_it_is_known(phrase)))
                if (leads_on(moment)) add_once(meant, std::move(moment));
        }
        if (!meant.empty()) choices.push_back({(*open)[way].player, join(meant, sentences::either)});
    }
    return choices;
}

}

bool can_be_held(std::string_view phrase) {
    const auto condition = parse_condition_phrase(replace_all(std::string(phrase), "{missing_a}", "30"));
    return condition && is_valid_condition({}, *condition);
}

bool leads_on(std::string_view phrase) { return can_be_held(phrase) || !what_is_open(phrase).choices.empty(); }

OpenPhrase what_is_open(std::string_view phrase) {
    constexpr std::pair<std::string_view, Ways> questions[] = {{"ask_side", phrases_of_either_side},
                                                               {"ask_role", phrases_of_each_role},
                                                               {"ask_which", split_bottom_lane_subject}};
    const std::vector<std::string> moments = moments_in(as_it_is_known(std::string(phrase)));
    for (const auto& [question, ways_of] : questions) {
        auto choices = choices_of(moments, ways_of);
        // A single choice is no question: it is taken as given, and the search goes on with it,
        // the doubt put back in front.
        if (choices.size() == 1) return what_is_open(fmt::format("{}{}", sentences::perhaps, choices.front().phrase));
        if (!choices.empty()) return {question, std::move(choices)};
    }
    // No question fits, so the moments themselves are offered, each in its own words; the list
    // stays empty if none can be held.
    OpenPhrase open;
    for (const std::string& moment : moments)
        if (can_be_held(moment)) open.choices.push_back({moment, moment});
    open.question = "ask_which";
    return open;
}

std::string as_it_is_known(std::string phrase) {
    std::string_view meant = phrase;
    const bool is_doubtful = take_start(meant, sentences::perhaps);
    const std::string known = phrase_known_of_role(meant);
    if (known.empty() || meant.contains(sentences::either) || can_be_held(meant)) return phrase;
    std::string_view moment = known;
    const bool is_something_else = take_start(moment, sentences::perhaps);
    if (!can_be_held(moment)) return phrase;
    return fmt::format("{}{}", is_doubtful || is_something_else ? sentences::perhaps : "", moment);
}

std::vector<std::string> moments_in(std::string_view phrase) {
    take_start(phrase, sentences::perhaps);
    std::vector<std::string> moments;
    // For "A｜B" the first round adds A and the second, finding no divider, adds B. Even an empty
    // phrase gives one moment.
    for (std::optional<TextHalves> parts = TextHalves{"", phrase}; parts;) {
        const std::string_view rest = parts->second;
        parts = split_once(rest, sentences::either);
        moments.emplace_back(parts ? parts->first : rest);
    }
    return moments;
}

}
