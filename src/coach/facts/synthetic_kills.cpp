/*
 * Makes up kill events from what has changed between two scoreboards. update_synthetic_kills keeps
 * the last scoreboard, and when can_follow finds that the new one continues it, a ScoreboardChange
 * turns the rises into events, which pile up in the memory. Its constructor collects who has
 * gained kills, and kills() uses these up, so each object serves for one call.
 */
#include "coach/facts/synthetic_kills.hpp"
#include <algorithm>
#include <cmath>
#include <utility>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

std::string_view shown_name(const LivePlayer& player) {
    return !player.name().empty() ? player.name() : !player.champion_name.empty() ? player.champion_name : "Unknown";
}

// The kills between two scoreboards. Who killed whom isn't told: the player comes first, then whoever has a kill more.
class ScoreboardChange {
public:
    // Needs scoreboards of equal size that cover every player's place, which can_follow and
    // scoreboard_of see to. All three arguments are kept by reference.
    ScoreboardChange(const LiveMatch& match, const Scoreboard& before, const Scoreboard& now)
        : match_(match), before_(before), now_(now) {
        for (const LivePlayer& player : match.players)
            if (const std::int64_t rise = rise_of(player, &ScoreCounts::kills); rise > 0)
                (match.is_ally(player) ? allies_ : enemies_).push_back({&player, rise});
    }

    // Makes one event for each new death of an opponent, then for each of the player's own; deaths
    // of his allies yield none. If a death finds no killer at all, the whole result is empty
    // rather than partial. The player must be known.
    std::vector<Json> kills(double time) {
        const LivePlayer& me = *match_.me();
        // A budget: with one new assist and two kills credited to allies, only the first names the
        // player as assister.
        std::int64_t assists = rise_of(me, &ScoreCounts::assists);
        const bool has_killed = rise_of(me, &ScoreCounts::kills) > 0;
        std::vector<Json> events;
        for (const LivePlayer& victim : match_.players) {
            if (match_.is_ally(victim)) continue;
            for (std::int64_t deaths = rise_of(victim, &ScoreCounts::deaths); deaths > 0; --deaths) {
                const LivePlayer* killer = pick_killer(allies_, has_killed);
                if (!killer) return {};
                const bool has_assisted = killer != &me && assists > 0;
                if (has_assisted) --assists;
                events.push_back(event(events.size() + 1, time, *killer, victim, has_assisted));
            }
        }
        for (std::int64_t deaths = rise_of(me, &ScoreCounts::deaths); deaths > 0; --deaths) {
            const LivePlayer* killer = pick_killer(enemies_, false);
            if (!killer) return {};
            events.push_back(event(events.size() + 1, time, *killer, me, false));
        }
        return events;
    }

private:
    struct KillGainer {
        const LivePlayer* player;
        std::int64_t remaining;  // of the kills that he has more
    };

    // Can be negative for others, as can_follow checks the player's own counts only. The callers
    // take up rises above 0 and ignore the rest.
    std::int64_t rise_of(const LivePlayer& player, std::int64_t ScoreCounts::*count) const {
        return now_[player.place].*count - before_[player.place].*count;
    }

    // Each pick uses up one kill. If the player gained 1 and an ally 2, three deaths go to the
    // player, the ally and the ally, wherever the player stands in the list.
    const LivePlayer* pick_killer(std::vector<KillGainer>& gainers, bool else_an_ally) {
        auto has_kills = [](const KillGainer& each) { return each.remaining > 0; };
        auto found = std::ranges::find_if(
            gainers, [&](const KillGainer& each) { return has_kills(each) && each.player == match_.me(); });
        if (found == gainers.end()) found = std::ranges::find_if(gainers, has_kills);
        if (found != gainers.end()) {
            --found->remaining;
            return found->player;
        }
        // With the gained kills used up, the first player of the side asked for stands in, without
        // any count being changed. Null means that this side has nobody.
        const auto anyone = std::ranges::find_if(
            match_.players, [&](const LivePlayer& each) { return match_.is_ally(each) == else_an_ally; });
        return anyone == match_.players.end() ? nullptr : &*anyone;
    }

    Json event(std::size_t number, double time, const LivePlayer& killer, const LivePlayer& victim,
               bool assisted) const {
        // At 600.5 seconds the moment is 60050000, and the first event gets the id -60050001. A
        // millisecond is worth 100, which leaves room for 100 events before the ids of the next
        // one. The addition saturates, so negating the sum can't overflow.
        const std::int64_t moment = rounded_i64(std::round(time * 1000) * 100);
        return Json::object({{"EventID", -saturating_add(moment, static_cast<std::int64_t>(number))},
                             {"EventName", "QuestSyntheticChampionKill"},
                             {"EventTime", time},
                             {"KillerName", shown_name(killer)},
                             {"VictimName", shown_name(victim)},
                             {"Assisters", assisted ? Json::array({shown_name(*match_.me())}) : Json::array()},
                             {"SyntheticSource", "score_diff_fallback"},
                             {"SyntheticReason", "missing_live_client_champion_kill_event"}});
    }

    const LiveMatch& match_;
    const Scoreboard &before_, &now_;
    std::vector<KillGainer> allies_, enemies_;
};

// Filled in the order of match.players, with a count that isn't told taken as 0. The values go in
// by position and must keep the order of ScoreCounts.
Scoreboard scoreboard_of(const LiveMatch& match) {
    const auto count = [](std::optional<std::uint64_t> told) { return static_cast<std::int64_t>(told.value_or(0)); };
    Scoreboard scoreboard;
    for (const LivePlayer& player : match.players)
        scoreboard.push_back({count(player.scores.kills), count(player.scores.assists), count(player.scores.deaths)});
    return scoreboard;
}

// A player's own counts never sink: then it is another match.
bool can_follow(const LiveMatch& match, const Scoreboard& before, const Scoreboard& now) {
    // The first scoreboard of a match is compared with an empty one, so the sizes differ and the
    // kills before it aren't made up.
    if (!match.me() || match.own_team == Team::unknown || before.size() != now.size()) return false;
    const ScoreCounts &earlier = before[*match.own_place], &own = now[*match.own_place];
    return own.kills >= earlier.kills && own.assists >= earlier.assists && own.deaths >= earlier.deaths;
}

}

// The events are added to, not built anew, so the same answer passed twice adds nothing the second
// time: its scoreboard is equal.
void update_synthetic_kills(SyntheticKills& memory, const LiveMatch& match) {
    constexpr double most_back = 5;  // that the clock of one match goes
    if (!match.game_time) return;
    // After 620, a clock of 615 still belongs to the same match, while 614 clears the memory.
    if (memory.game_time && *memory.game_time > *match.game_time + most_back) memory = {};
    memory.game_time = match.game_time;
    // One kill told by the game is enough to drop the made-up ones, which would otherwise count
    // twice. The scoreboard goes too, so a later answer without kills starts from an empty one.
    if (std::ranges::count(match.events, LiveEvent::Kind::champion_kill, &LiveEvent::kind)) {
        memory = {.game_time = match.game_time};
        return;
    }

    // Stored even if it can't follow the old one, so that the next answer is compared with this
    // one.
    const Scoreboard before = std::exchange(memory.scoreboard, scoreboard_of(match));
    if (before != memory.scoreboard && can_follow(match, before, memory.scoreboard))
        std::ranges::move(ScoreboardChange(match, before, memory.scoreboard).kills(*match.game_time),
                          std::back_inserter(memory.events));
}

}
