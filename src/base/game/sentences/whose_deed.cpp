/*
 * Tells from the words of a condition who was wiped out or killed. Both functions find the verb
 * and then judge by the words around it. are_we_aced tries the verb's own text, then the object,
 * then the subject; is_player_killed says yes only where a pattern makes him the victim.
 */
#include "base/game/sentences/whose_deed.hpp"
#include <algorithm>
#include "base/core/words.hpp"

namespace tarnivel::sentences {

namespace {

using Part = std::span<const Word>;

bool has_any(std::string_view text, Words parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.contains(part); });
}

bool ends_clause(const Word& word) { return means_any(word, {"stop", "clause", "ask"}); }

// Whether a word speaks of his own side; nothing where it names no side
std::optional<bool> is_ours(Part when, Part::iterator word) {
    // "His | team"
    const bool is_his = word != when.begin() && (word - 1)->as("him");
    // After "him" even a side that isn't the enemy's counts as not ours.
    if (word->as("side")) return word->as("side")->value != "enemy" && !is_his;
    if (means_any(*word, {"self", "we", "friend"})) return true;
    return word->as("foe") ? std::optional(false) : std::nullopt;
}

}

std::optional<bool> are_we_aced(Part when) {
    const auto verb = std::ranges::find_if(when, [](const Word& word) { return means_any(word, {"ace", "aced"}); });
    if (verb == when.end()) return {};
    const std::string said = ascii_lower(verb->text);
    if (has_any(said, {"我们", " us"})) return true;
    // "Wipe | them", "对面团灭"; but "被 | 对面团灭"
    if (has_any(said, {"them", "their", "enem", "对面", "他们", "敌"}))
        return verb != when.begin() && (verb - 1)->as("by");
    // The object comes before the subject: a side named here is the one wiped out, so it is
    // returned without being turned round.
    const auto object =
        std::find_if_not(verb + 1, when.end(), [](const Word& word) { return means_any(word, {"particle"}); });
    if (object != when.end() && !ends_clause(*object))
        if (const auto ours = is_ours(when, object)) return ours;
    std::optional<bool> subject;
    for (auto word = verb; word != when.begin() && !ends_clause(*(word - 1)) && !subject; --word)
        subject = is_ours(when, word - 1);
    // "After | an | ace"
    if (verb != when.begin() && one_of(ascii_lower((verb - 1)->text), {"a", "an", "the"})) return {};
    const bool is_done = said.ends_with("ace") || said.ends_with("aces") || said.ends_with("wipe") ||
                         has_any(said, {"打出", "打了", "拿到", "拿了", "拿团灭", "完成", "达成"});
    // In "we ace" the subject does the deed, so true becomes false; in "we get aced" it suffers it
    // and stays true.
    return subject && is_done ? std::optional(!*subject) : subject;
}

bool is_player_killed(Part when) {
    // "After a kill say leave, staying | kills | me"
    const auto is_kill = [](const Word& word) { return means_any(word, {"kill_verb", "kill", "kills", "kills_word"}); };
    // Past this point there is at most one kill verb, so the loop judges a single clause.
    if (std::ranges::count_if(when, is_kill) > 1) return false;
    for (auto verb = when.begin(); verb != when.end(); ++verb) {
        if (!verb->as("kill_verb")) continue;
        auto clause = verb;
        while (clause != when.begin() && !ends_clause(*(clause - 1))) --clause;
        // "把 | 我 | 杀"; the distance keeps verb - 2 inside the clause.
        const bool is_taken = verb - clause > 1 && (verb - 1)->as("self") && (verb - 2)->text == "把";
        const bool is_done_by_him = std::any_of(clause, verb, [](const Word& word) { return word.as("self"); });
        // "被同一个人 | 杀三次": of nobody else is said who did it.
        const auto by = std::find_if(clause, verb, [](const Word& word) { return word.text == "被"; });
        // In "被 | 我 | 杀" he is the killer, and a word of another kind before "被" rules him out as
        // the victim. With nothing before "被" he is taken to be the victim.
        const bool is_passive = by != verb && !(by + 1)->as("self") && std::all_of(clause, by, [](const Word& word) {
                                    return means_any(word, {"self", "fill", "particle", "when"});
                                });
        if (is_passive) return true;
        const auto object = verb + 1;
        // "我" is both "I" and "me", so after the verb it counts only where he isn't named before
        // it.
        const bool is_object =
            object != when.end() && (ascii_equal(object->text, "me") || (object->text == "我" && !is_done_by_him));
        if (is_taken || is_object) return true;
    }
    return false;
}

}
