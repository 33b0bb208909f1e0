/*
 * Picks the one fact that best explains a fight over a great monster and puts it into a sentence
 * of the question's locale. Small searches over the arrival rows find the player who matters, and
 * the line functions try their cases in a fixed order and return at the first that fits, so moving
 * a case changes what players are told. Nothing is stored between calls. The row pointers handed
 * out point into the question and last only as long as its rows do.
 */
#include "coach/questions/objectives/objective_lines.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

std::string lanes_word(const ObjectiveQuestion& question) {
    return std::string(
        native_text(question.locale, question.is_lower() ? "objective.lanes.lower" : "objective.lanes.upper"));
}

// He can't be there when the fight begins.
bool comes_too_late(const ObjectiveQuestion& question, const ArrivalRow& row) {
    // Even his earliest arrival must miss the start by more than this: with a start at 100, 105
    // still passes and 106 is too late. A row without an arrival is not called late, because
    // nothing is known about it.
    constexpr double slack = 5;
    const auto arrival = earliest_arrival(row);
    return row.is_ally && !is_listed(question.arrival.allies, row) && arrival &&
           question.arrival.begins + slack < *arrival;
}

// A dead player counts as alive if his arrival is no later than the given moment. The counts are
// still filled in when is_complete turns false, so callers have to look at that flag before they
// rely on them.
Survivors count_alive(const ObjectiveQuestion& question, double until) {
    Survivors alive{.is_complete = true};
    std::size_t allies = 0;
    for (const ArrivalRow& row : question.arrival.rows) {
        const bool lives = !row.is_dead || (row.arrival && *row.arrival <= until);
        (row.is_ally ? alive.allies : alive.enemies) += lives;
        allies += row.is_ally;
        const bool is_doubtful = std::ranges::find(row.unknowns, "alive_state_unavailable") != row.unknowns.end();
        // A dead player without an arrival adds to neither side, yet he might be back in time, so
        // the count can't be called complete.
        if (is_doubtful || (row.is_dead && !row.arrival)) alive.is_complete = false;
    }
    constexpr std::size_t team = 5;
    // Ten rows of which five are allies leave exactly five enemies, so the enemies need no counter
    // of their own.
    alive.is_complete &= allies == team && question.arrival.rows.size() == 2 * team;
    return alive;
}

std::string time_phrase(double seconds, std::string_view locale) { return timing_phrase(seconds, locale); }

}

// Rows without a respawn time are passed over, so callers may read respawn on the result. On equal
// times the earlier row stays; with no such enemy the result is null.
const ArrivalRow* first_respawning_enemy(const ObjectiveQuestion& question) {
    const ArrivalRow* first = nullptr;
    for (const ArrivalRow& row : question.arrival.rows)
        if (!row.is_ally && row.is_dead && row.respawn && (!first || *row.respawn < *first->respawn)) first = &row;
    return first;
}

const ArrivalRow* latest_missing_ally(const ObjectiveQuestion& question) {
    const ArrivalRow* latest = nullptr;
    for (const ArrivalRow& row : question.arrival.rows) {
        if (!comes_too_late(question, row)) continue;
        // The longest clear delay wins, and an absent delay ranks below any number. Equal delays
        // go to the earlier arrival: delays of 10, none and 10 with arrivals at 130, 150 and 120
        // give the third row. The arrivals can be read here because comes_too_late passes only
        // rows that have one.
        if (!latest || row.clear_delay > latest->clear_delay ||
            (row.clear_delay == latest->clear_delay && *row.arrival < *latest->arrival))
            latest = &row;
    }
    return latest;
}

// Each of the two roles needs a dead ally of its own who isn't counted on for the fight. If no row
// carries one of the roles, the answer is false.
bool is_bot_lane_dead(const ObjectiveQuestion& question) {
    return std::ranges::all_of(Words{"ADC", "SUPPORT"}, [&](std::string_view role) {
        return std::ranges::any_of(question.arrival.rows, [&](const ArrivalRow& row) {
            return row.is_ally && row.is_dead && row.role == role && !is_listed(question.arrival.allies, row);
        });
    });
}

// He is still only a possible enemy; one already counted among the sure ones would add nothing
// new.
bool enemy_may_teleport(const ObjectiveQuestion& question, const ArrivalRow& row) {
    return !row.is_ally && row.has_teleport && is_listed(question.arrival.possible_enemies, row) &&
           !is_listed(question.arrival.enemies, row);
}

// The moment -1 lies before any arrival of zero or later, so the dead are left out.
Survivors alive_now(const ObjectiveQuestion& question) { return count_alive(question, -1); }
Survivors alive_through_finish(const ObjectiveQuestion& question) { return count_alive(question, question.ends()); }

std::string short_monster_name(std::string_view objective, std::string_view locale) {
    const bool is_known = one_of(objective, {"elder", "baron", "grubs", "dragon", "herald"});
    return std::string(native_text(locale, fmt::format("objective.short.{}", is_known ? objective : "other")));
}

std::string player_word(std::string_view role, std::string_view locale) {
    return std::string(role.empty() ? native_text(locale, "objective.somebody") : role_words(role, locale));
}

std::string fight_phrase(const ObjectiveQuestion& question) {
    const FightOdds& odds = question.odds;
    const int phase = odds.phase_points, items = odds.equipment_points, levels = odds.level_points,
              buffs = odds.buff_points;
    const auto say = [&](std::string_view what, int points) {
        return std::string(
            native_text(question.locale, fmt::format("fight.{}.{}", what, points > 0 ? "ours" : "theirs")));
    };
    // Buffs stay out of this maximum because they are compared with it: they are named first when
    // they at least equal the strongest of the other three, for either side.
    const int greatest = std::max({std::abs(phase), std::abs(items), std::abs(levels)});
    if (buffs != 0 && std::abs(buffs) >= greatest) return say("buffs", buffs);
    // Phase wins a tie against items unless the items speak for the enemy. Phase 2 with items 2
    // names the phase, but phase 2 with items -2 goes on to the next test and names the enemy's
    // items.
    if (phase != 0 && std::abs(phase) == greatest && (items >= 0 || std::abs(items) < std::abs(phase)))
        return say("phase", phase);
    if (items != 0 && std::abs(items) >= std::abs(levels)) return say("items", items);
    if (levels != 0) return say("levels", levels);
    if (buffs != 0) return say("buffs", buffs);
    // From here on all four kinds of points are zero, so only the lanes and the jungler can still
    // tell the sides apart.
    if (question.lanes_are_pushed && question.objective == "herald")
        return std::string(native_text(question.locale, "fight.herald_pushed"));
    if (question.lanes_are_pushed)
        return native_text(question.locale, "fight.lanes_pushed", fmt::arg("lanes", lanes_word(question)));
    return std::string(
        native_text(question.locale, question.jungler_is_elsewhere ? "fight.jungler_away" : "fight.similar"));
}

std::string situation_line(const ObjectiveQuestion& question) {
    const std::string_view locale = question.locale;
    const auto& rows = question.arrival.rows;
    const auto find = [&](const auto& test) -> const ArrivalRow* {
        const auto found = std::ranges::find_if(rows, test);
        return found == rows.end() ? nullptr : &*found;
    };
    // Only the enemy who respawns first is tested. If he arrives before the fight ends, this case
    // is dropped, even when another dead enemy would come too late.
    if (const ArrivalRow* dead = first_respawning_enemy(question);
        dead && dead->arrival && *dead->arrival > question.ends())
        return native_text(locale, "situation.enemy_dead", fmt::arg("role", player_word(dead->role, locale)),
                           fmt::arg("time", time_phrase(*dead->respawn, locale)));
    // Living enemies who can't walk there before the end. Those with teleport are left out, since
    // the distance doesn't hold them back.
    const auto far = std::ranges::count_if(rows, [&](const ArrivalRow& row) {
        return !row.is_ally && !row.is_dead && row.arrival && *row.arrival > question.ends() && !row.has_teleport;
    });
    if (far > 1 && question.most_enemies() < question.sure_allies())
        return native_text(locale, "situation.enemies_far", fmt::arg("count", far));
    // A dead ally who is nevertheless counted on, because he is back in time.
    if (const ArrivalRow* back = find([&](const ArrivalRow& row) {
            return row.is_ally && row.is_dead && is_listed(question.arrival.allies, row);
        }))
        return native_text(locale, "situation.ally_back", fmt::arg("role", role_words(back->role, locale)),
                           fmt::arg("lanes", lanes_word(question)));
    if (const ArrivalRow* enemy = find([&](const ArrivalRow& row) { return enemy_may_teleport(question, row); }))
        return native_text(locale, "situation.enemy_teleport", fmt::arg("role", player_word(enemy->role, locale)));
    const ArrivalRow* unseen = find([](const ArrivalRow& row) { return !row.is_ally && row.is_missing; });
    // The unseen enemy is worth naming only while he could tip the numbers: with 3 sure allies
    // against at most 4 enemies he is named, with 4 against 4 the fight itself is described.
    if (question.sure_allies() >= question.most_enemies() || !unseen) return fight_phrase(question);
    return native_text(locale, "situation.enemy_unseen", fmt::arg("role", player_word(unseen->role, locale)));
}

// Says why this ally is late: without a clear delay it is the way, given with his latest arrival,
// and otherwise the wave he clears first.
std::string late_ally_line(const ObjectiveQuestion& question, const ArrivalRow& ally) {
    const std::string_view locale = question.locale, role = role_words(ally.role, locale);
    if (ally.clear_delay.value_or(0) <= 0)
        return native_text(locale, "objective.ally_late", fmt::arg("role", role),
                           fmt::arg("time", time_phrase(latest_arrival(ally).value_or(0), locale)));
    // A number of allies at the spawn can be promised only if the spawn time is known and no ally
    // is in doubt.
    if (!question.eta || !question.arrival.unsure_allies.empty())
        return native_text(locale, "objective.ally_clears", fmt::arg("role", role));
    // Uses the plain arrival without its margin. With a spawn in 40 and arrivals at 10, 35 and 50
    // this gives 2; the late ally himself is included if he makes it.
    const auto there = std::ranges::count_if(question.arrival.rows, [&](const ArrivalRow& row) {
        return row.is_ally && row.arrival && *row.arrival <= *question.eta;
    });
    return native_text(locale, "objective.ally_clears_in_time", fmt::arg("role", role),
                       fmt::arg("monster", short_monster_name(question.objective, locale)), fmt::arg("allies", there));
}

// Sets the allies who are certain against the most enemies possible, so the numbers never flatter
// the own side. An absent respawn time is read as 0.
std::string respawning_enemy_line(const ObjectiveQuestion& question, const ArrivalRow& enemy) {
    return native_text(question.locale, "objective.enemy_back",
                       fmt::arg("role", player_word(enemy.role, question.locale)),
                       fmt::arg("time", time_phrase(enemy.respawn.value_or(0), question.locale)),
                       fmt::arg("allies", question.sure_allies()), fmt::arg("enemies", question.most_enemies()));
}

// Unlike fight_phrase, this takes the first advantage in a fixed order and not the largest: phase
// 1 with levels 3 names the phase. Points for the enemy are passed over without a word, so the
// result doesn't show that the fight is good.
std::string strength_line(const ObjectiveQuestion& question) {
    const std::string_view locale = question.locale;
    const FightOdds& odds = question.odds;
    const auto say = [&](std::string_view key) { return std::string(native_text(locale, key)); };
    if (const ArrivalRow* dead = first_respawning_enemy(question);
        dead && dead->arrival && *dead->arrival > question.ends())
        return native_text(locale, "situation.enemy_dead", fmt::arg("role", player_word(dead->role, locale)),
                           fmt::arg("time", time_phrase(*dead->respawn, locale)));
    if (question.sure_allies() > question.most_enemies()) return say("fight.more_allies");
    if (odds.phase_points >= 1) return say("fight.phase.ours");
    if (odds.equipment_points >= 1) return say("fight.items.ours");
    if (odds.level_points >= 1) return say("fight.levels.ours");
    if (odds.buff_points >= 1) return say("fight.buffs.ours");
    if (question.lanes_are_pushed)
        return native_text(locale, "fight.lanes_pushed", fmt::arg("lanes", lanes_word(question)));
    return say(question.jungler_is_elsewhere ? "fight.jungler_away" : "fight.equal_numbers");
}

}
