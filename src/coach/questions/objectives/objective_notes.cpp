/*
 * Turns a question about a great monster into a running text of reasons and, separately, into JSON
 * figures. The constructor writes the sentences in reading order, from the head count through
 * stale positions and teleports to the fight, and callers can append more with add. Each sentence
 * goes through add, which alone decides about spacing and how a sentence begins. The JSON is built
 * from the question and not from the text, so a change to one doesn't reach the other.
 */
#include "coach/questions/objectives/objective_notes.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/objectives/objective_lines.hpp"

namespace tarnivel::coach {

namespace {

std::string head_line(const ObjectiveQuestion& question) {
    const std::string_view locale = question.locale, monster = monster_phrase(question.objective, locale);
    // Without positions there are no arrivals to count, so this sentence gives only who is alive
    // now and returns before any spawn time is mentioned.
    if (question.arrival.is_scoreboard_only) {
        const Survivors alive = alive_now(question);
        return native_text(locale, "note.scoreboard", fmt::arg("monster", monster), fmt::arg("allies", alive.allies),
                           fmt::arg("enemies", alive.enemies), fmt::arg("allies_en", allies_in_english(alive.allies)),
                           fmt::arg("enemies_en", enemies_in_english(alive.enemies)));
    }
    const std::string_view is = is_many(question.objective) ? "are" : "is", s = is_many(question.objective) ? "" : "s";
    // Having left is tested before the spawn time, so a monster that is gone is not announced even
    // if a time is set. With neither, it counts as being up.
    const std::string spawn = question.has_left() ? native_text(locale, "note.is_gone", fmt::arg("is", is))
                              : question.eta      ? native_text(locale, "note.spawns", fmt::arg("s", s),
                                                                fmt::arg("time", timing_phrase(*question.eta, locale)))
                                                  : native_text(locale, "note.is_up", fmt::arg("is", is));
    // The estimate and the sure number of allies are both passed on, while for the enemies it is
    // the highest possible number.
    return native_text(locale, question.lanes_are_pinned ? "note.arrivals_pinned" : "note.arrivals",
                       fmt::arg("monster", monster), fmt::arg("spawn", spawn),
                       fmt::arg("allies", question.estimated_allies()), fmt::arg("sure", question.sure_allies()),
                       fmt::arg("enemies", question.most_enemies()),
                       fmt::arg("allies_en", allies_in_english(question.estimated_allies())),
                       fmt::arg("enemies_en", enemies_in_english(question.most_enemies())));
}

// An ally's position up to 5 seconds old, or of unknown age, needs no remark. Older ones get a
// sentence each, and those past 60 are gathered into one sentence at the end: ages of 4, 20 and 90
// give nothing, a sentence with the seconds, and a place among the lost. Dead allies are skipped.
void add_old_places(ObjectiveNotes& notes, const ObjectiveQuestion& question) {
    constexpr double old = 5, lost = 60;
    std::vector<std::string> lost_roles;
    for (const ArrivalRow& row : question.arrival.rows) {
        if (!row.is_ally || row.is_dead || row.sighting_age.value_or(0) <= old) continue;
        const std::string_view role = role_words(row.role, question.locale);
        if (*row.sighting_age > lost)
            lost_roles.emplace_back(role);
        else
            notes.add(native_text(question.locale, "note.old_place", fmt::arg("role", role),
                                  fmt::arg("seconds", whole_seconds(*row.sighting_age))));
    }
    if (lost_roles.empty()) return;
    const std::string roles = join(lost_roles, native_text(question.locale, "note.between_roles"));
    notes.add(native_text(question.locale, "note.lost_allies", fmt::arg("roles", roles)));
}

// Two passes keep the allies' teleports ahead of the enemies', whatever the order of the rows. An
// ally needs only to have the spell, but an enemy must also be one whose coming is in doubt.
void add_teleports(ObjectiveNotes& notes, const ObjectiveQuestion& question) {
    const std::string_view locale = question.locale;
    for (const ArrivalRow& row : question.arrival.rows)
        if (row.is_ally && row.has_teleport)
            notes.add(native_text(locale, "note.ally_teleport", fmt::arg("role", role_words(row.role, locale))));
    for (const ArrivalRow& row : question.arrival.rows)
        if (enemy_may_teleport(question, row))
            notes.add(native_text(locale, "note.enemy_teleport", fmt::arg("role", player_word(row.role, locale))));
}

}

// The helpers call add on this object while it is still being constructed, which works because
// both members are ready before the body runs. The locale is kept as a view, so the text behind it
// must outlive the notes.
ObjectiveNotes::ObjectiveNotes(const ObjectiveQuestion& question) : locale_(question.locale) {
    const bool sees_places = !question.arrival.is_scoreboard_only;
    add(head_line(question));
    if (sees_places) add_old_places(*this, question);
    add_teleports(*this, question);
    // The shortfall is told only for a critical monster, and only if places are known, since
    // otherwise nobody's absence can be judged.
    if (sees_places && question.is_critical() && question.missing_allies() > 0)
        add(native_text(locale_, "note.short_by", fmt::arg("missing", question.missing_allies())));
    add(native_text(locale_, "note.fight", fmt::arg("fight", fight_phrase(question))));
}

void ObjectiveNotes::add(std::string_view sentence) {
    // Only en-US gets a space between sentences; in other locales they follow each other directly.
    // The first sentence gets none.
    if (!text_.empty() && locale_ == "en-US") text_ += ' ';
    text_ += begin_sentence(sentence, locale_);
}

// The total score stands beside its parts, including the jungle and lane points that fight_phrase
// doesn't read. The key enemyTaking is written as null whatever the question holds.
Json objective_evidence(const ObjectiveQuestion& question) {
    const FightOdds& odds = question.odds;
    return Json::object({{"objective", question.objective},
                         {"etaS", question.eta},
                         {"arrival", arrival_model_json(question.arrival, question.game_time)},
                         {"fightOdds", Json::object({{"score", odds.score()},
                                                     {"phase", odds.phase_points},
                                                     {"levels", odds.level_points},
                                                     {"equipment", odds.equipment_points},
                                                     {"buffs", odds.buff_points},
                                                     {"jungle", odds.jungle_point},
                                                     {"lanes", odds.lane_point},
                                                     {"evidence", odds.factors},
                                                     {"missing", odds.reasons}})},
                         {"critical", question.is_critical()},
                         {"enemyTaking", nullptr}});
}

}
