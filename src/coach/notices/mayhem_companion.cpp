/*
 * Limits what is said of deaths and of the match's end while the companion is active; otherwise
 * every line passes. The update refreshes whether allies are falling together, and the check
 * before a line reads that along with what was recorded of earlier lines. The limits rest on lines
 * being recorded, since the check itself changes nothing.
 */
#include "coach/notices/mayhem_companion.hpp"
#include <set>

namespace tarnivel::coach {

namespace {

bool is_about_death(std::string_view kind) { return kind == "death" || kind == "death_streak"; }
bool is_about_the_end(std::string_view kind) { return kind == "win" || kind == "loss"; }

// Two allies within ten seconds. What can't be told counts as such: silence is the better mistake.
bool allies_fall_together(const LiveMatch& match) {
    constexpr double together = 10;
    std::set<std::size_t> fallen;
    for (const LiveEvent& event : match.events) {
        // At 600 seconds a kill at 590 still counts, one at 589 doesn't.
        if (event.kind != LiveEvent::Kind::champion_kill || *match.game_time - event.time > together) continue;
        const LivePlayer* victim = match.at(event.victim);
        if (!victim || victim->team == Team::unknown) return true;
        // Places are kept in a set, so one ally who dies twice counts once.
        if (match.is_ally(*victim)) fallen.insert(victim->place);
    }
    return fallen.size() > 1;
}

}

void update_mayhem_companion(MayhemCompanion& companion, const LiveMatch& match) {
    if (companion.active) companion.allies_are_falling = allies_fall_together(match);
}

bool mayhem_companion_allows(const MayhemCompanion& companion, std::string_view kind, double game_time) {
    constexpr int most_death_lines = 3;
    constexpr double death_line_pause = 180;
    if (!companion.active) return true;
    if (is_about_the_end(kind)) return !companion.end_was_spoken;
    if (!is_about_death(kind)) return true;
    if (companion.allies_are_falling) return false;
    // A streak passes without the cap and the pause. After a death line at 400, the next plain one
    // may come at 580.
    return kind == "death_streak" ||
           (companion.death_lines < most_death_lines &&
            (!companion.last_death_line || game_time - *companion.last_death_line >= death_line_pause));
}

void record_mayhem_line(MayhemCompanion& companion, std::string_view kind, double game_time) {
    if (!companion.active) return;
    if (is_about_the_end(kind)) companion.end_was_spoken = true;
    // Streak lines neither use up the cap nor restart the pause.
    if (kind != "death") return;
    ++companion.death_lines;
    companion.last_death_line = game_time;
}

// Cap and pause aren't asked again here, because a line already recorded would fail its own pause.
bool mayhem_line_still_fits(const MayhemCompanion& companion, std::string_view kind) {
    return !companion.active || !is_about_death(kind) || !companion.allies_are_falling;
}

}
