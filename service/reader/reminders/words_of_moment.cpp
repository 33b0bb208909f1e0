#include "service/reader/reminders/words_of_moment.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/reminders/agreement.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/said_amounts.hpp"
#include "service/reader/reminders/said_counts.hpp"
#include "service/reader/reminders/said_times.hpp"

namespace tarnivel::reader {

namespace {

// "下路 | 打起来了，我还在 | 上路": where they fight, and not where he is
void heed_place_of_fight(std::vector<Word>& when) {
    const auto fight = first_of(when, {"fight", "fight_elsewhere"});
    const auto is_place = [](const Word& word) { return means_any(word, {"lane", "place", "objective"}); };
    if (fight == when.end()) return;
    const bool is_before = fight != when.begin() && !is_place(*fight) && is_place(*(fight - 1));
    const auto place = is_before ? fight - 1 : std::find_if(fight, when.end(), is_place);
    for (auto word = when.begin(); word != when.end(); ++word)
        if (word != place && place != when.end() && is_place(*word)) word->meanings = {{"fill", ""}};
}

// "Don't let me split while their jungler is | alive": it goes on, and isn't the second in which he respawns.
void tell_alive_from_respawn(std::vector<Word>& when) {
    if (says_any(when, {"respawn", "back", "soon", "time"})) return;
    for (Word& word : when)
        if (means_any(word, {"alive", "lives"})) word.meanings.push_back({"still_alive", ""});
}

// "The second I use it": a thing, not somebody. "When Kayle is 16 we've got to end": it isn't about us.
void forget_others(std::vector<Word>& when) {
    const bool names_one = says_any(when, {"champion"});
    for (Word& word : when) {
        if (reads(word, {"it", "its", "it's"})) word.meanings = {{"him", ""}};
        if (names_one && means_any(word, {"side", "self"}) && !means_any(word, {"champion", "role"}))
            std::erase_if(word.meanings, [](const Meaning& meaning) {
                return one_of(meaning.group, {"person", "friend", "foe", "rival"});
            });
    }
}

// "Their jungler shows up, when | he | dies": the enemy last named before it
void name_who_he_is(std::vector<Word>& when) {
    const Word* named = nullptr;
    for (Word& word : when) {
        if (named && named->as("rival") && is_pronoun(word) && !ascii_lower(word.text).starts_with("it"))
            word.meanings = named->meanings;
        else if (means_any(word, {"champion", "role", "opponent"}) && word.as("person") && !word.as("unsided"))
            named = word.as("opponent") ? nullptr : &word;
    }
}

// "Kayle" may be a friend or an enemy; "when he's 6 before me" compares the two.
void mark_unsided(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        const Meaning* person = when[at].as("person");
        if (person && person->value.starts_with("哪方「")) when[at].meanings.push_back({"either", person->value});
        // "2 levels | ahead of | me": so many more, and not earlier
        const std::string before = at > 0 ? ascii_lower(when[at - 1].text) : "";
        const bool is_by_so_many = before.ends_with(" level") || before.ends_with("levels");
        if (when[at].as("before") && !is_by_so_many && at + 1 < when.size() &&
            (when[at + 1].as("self") || ascii_equal(when[at + 1].text, "us")))
            when[at].meanings.push_back({"first", ""});
    }
}

// "If my laner dies", "I'd like to know when their ADC dies": it isn't about the player.
void forget_himself(std::vector<Word>& when) {
    const auto is_other = [](const Word& word) { return means_any(word, {"champion", "role", "opponent"}); };
    if (std::ranges::none_of(when, is_other)) return;
    for (Word& word : when)
        if (!is_other(word) && word.as("self"))
            std::erase_if(word.meanings, [](const Meaning& meaning) { return meaning.group == "person"; });
}

// "水晶被打的时候叫我回家，别刷野": what he does then doesn't say that it comes back.
void end_at_then(std::vector<Word>& when) {
    const auto then = first_reading(when, {"的时候", "时候", "时", "的话"});
    const bool has_moment = names_something({when.begin(), then});
    if (has_moment)
        when.erase(std::remove_if(then, when.end(), [](const Word& word) { return !word.as("notice"); }), when.end());
}

// "I keep dying to Vayne, so | when Zed is 6", "I'm bot, so | when he shows top": who and where stand before it aren't
// meant.
void begin_at_when(std::vector<Word>& when) {
    for (const std::string_view named : {"champion", "place"}) {
        const auto names_it = [&](const Word& word) { return word.as(named) || (named == "place" && word.as("lane")); };
        const auto begin = first_reading(when, {"when", "whenever", "if", "once", "as soon as"});
        if (std::any_of(begin, when.end(), names_it)) when.erase(std::remove_if(when.begin(), begin, names_it), begin);
    }
}

// Who or what it is about, and where
void tell_whom_it_is_about(std::string_view kind, std::vector<Word>& when) {
    if (one_of(kind, {"dies", "respawns", "respawns_soon", "others_deaths"})) forget_himself(when);
    mark_unsided(when);
    name_whom_it_meets(kind, when);
    if (kind == several) carry_on(when);
    if (kind == "fights") heed_place_of_fight(when);
}

}

std::vector<Word> words_of_moment(std::string_view kind, std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> when = sentence;
    name_who_he_is(when);
    when = without_text(text, when);
    const bool is_time = kind == "at_time" && !says_any(when, {"before"});  // "镀层14分钟掉，提前一分钟叫我"
    if (is_time || one_of(kind, {"level", "others_level", "cs", "cs_behind", "cs_ahead", "kills", "deaths", "gold"}))
        heed_called_amount(when);
    // "Keep telling me" says how often, where nothing else does.
    const bool says_how_often = says_any(when, {"every"});
    std::erase_if(when, [&](const Word& word) {
        return means_any(word, {"ask", "forbid"}) && !word.as("when_to") && (says_how_often || !word.as("often"));
    });
    forget_others(when);
    begin_at_when(when);
    tell_whom_it_is_about(kind, when);
    if (one_of(kind, {"respawns", several}) && !text.empty()) tell_alive_from_respawn(when);
    tell_counts(kind, when);
    tell_amounts(kind, when);
    if (kind == "cant") end_at_then(when);
    tell_times(kind, when);
    return when;
}

}
