#include "coach/notices/mayhem_companion.hpp"
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

bool is_about_death(std::string_view kind) { return kind == "death" || kind == "death_streak"; }
bool is_about_the_end(std::string_view kind) { return kind == "win" || kind == "loss"; }

// Two allies within ten seconds. What can't be told counts as such: silence is the better mistake.
bool allies_fall_together(const Json& snapshot, std::string_view own_team, double game_time) {
    constexpr double clock_slack = 1, together = 10;
    std::set<const Json*> fallen;
    for (const Json& event : snapshot_events(snapshot)) {
        if (text_of(event["EventName"]) != "ChampionKill") continue;
        const auto time = event["EventTime"].as_f64();
        if (!time || !std::isfinite(*time)) return true;
        if (*time > game_time + clock_slack || game_time - *time > together) continue;
        const std::string victim = to_lower(trim(text_of(event["VictimName"])));
        const auto players = snapshot_all_players(snapshot);
        const auto player =
            std::ranges::find_if(players, [&](const Json& each) { return has_player_name(each, victim); });
        if (player == players.end() || !is_side(text_of((*player)["team"]))) return true;
        if (text_of((*player)["team"]) == own_team) fallen.insert(&*player);
        if (fallen.size() > 1) return true;
    }
    return false;
}

}

void update_mayhem_companion(MayhemCompanion& companion, const Json& snapshot, std::string_view own_team,
                             double game_time) {
    if (companion.active) companion.allies_are_falling = allies_fall_together(snapshot, own_team, game_time);
}

bool mayhem_companion_allows(const MayhemCompanion& companion, std::string_view kind, double game_time) {
    constexpr int most_death_lines = 3;
    constexpr double death_line_pause = 180;
    if (!companion.active) return true;
    if (is_about_the_end(kind)) return !companion.end_was_spoken;
    if (!is_about_death(kind)) return true;
    if (companion.allies_are_falling) return false;
    return kind == "death_streak" ||
           (companion.death_lines < most_death_lines &&
            (!companion.last_death_line || game_time - *companion.last_death_line >= death_line_pause));
}

void record_mayhem_line(MayhemCompanion& companion, std::string_view kind, double game_time) {
    if (!companion.active) return;
    if (is_about_the_end(kind)) companion.end_was_spoken = true;
    if (kind != "death") return;
    ++companion.death_lines;
    companion.last_death_line = game_time;
}

bool mayhem_line_still_fits(const MayhemCompanion& companion, std::string_view kind) {
    return !companion.active || !is_about_death(kind) || !companion.allies_are_falling;
}

}
