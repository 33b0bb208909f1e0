/*
 * Compares the team's jungler with the enemy's by level, creeps, kills and a power score, and
 * turns the leads into a state. Both players must be found and the ally's numbers must be
 * plausible before any lead is computed; otherwise an unavailable context with a reason comes
 * back. Low health then overrides the leads, and only "dominant" allows a contest.
 */
#include "coach/jungle/objectives/jungle_power.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::int64_t grown_level = 4;

// A missing count becomes 0. The result is signed because leads are differences: 3 kills against 5
// must give -2 and not a huge unsigned number.
std::int64_t number_of(std::optional<std::uint64_t> count) { return static_cast<std::int64_t>(count.value_or(0)); }

struct Jungler {
    const LivePlayer& player;
    std::int64_t level = number_of(player.level), creeps = number_of(player.scores.creeps),
                 kills = number_of(player.scores.kills), deaths = number_of(player.scores.deaths);

    Json growth() const {
        return Json::object({{"champion", player.champion_name}, {"level", level}, {"creepScore", creeps}});
    }
    Json profile() const {
        Json all = growth();
        all.set("kills", kills);
        all.set("deaths", deaths);
        return all;
    }
};

Json unavailable(std::string_view reason) {
    return Json::object({{"schema_version", "jungle_power_context_v1"},
                         {"available", false},
                         {"allowsContest", false},
                         {"strongNow", false},
                         {"source", "liveclientdata.allPlayers"},
                         {"reason", reason}});
}

// The game sometimes goes on telling how a player began.
bool looks_stale(const LiveMatch& match, const Jungler& ally, const Jungler& enemy) {
    constexpr double by_then_sec = 180;
    constexpr std::ptrdiff_t many = 3;
    // A level above 1 or a single creep shows that the ally's numbers do move. Before 180 seconds,
    // or without a game time, low numbers are taken as they are.
    if (match.game_time.value_or(0) < by_then_sec || ally.creeps > 0 || ally.level > 1) return false;
    // At 240 seconds, an ally at level 1 without creeps is stale if the enemy jungler has level 4,
    // or if three players of the match do.
    return enemy.level >= grown_level || std::ranges::count_if(match.players, [](const LivePlayer& each) {
                                             return number_of(each.level) >= grown_level;
                                         }) >= many;
}

// Positive means that the ally is ahead. The values are filled in by position, so the order of the
// fields matters.
struct Leads {
    std::int64_t level, creeps, kills;
    double value;
};

std::string_view power_state(const Leads& lead) {
    // One big lead is enough and deficits elsewhere don't offset it: 32 creeps ahead is "dominant"
    // even when 3 kills behind.
    if (lead.kills > 4 || lead.creeps > 31 || lead.level > 1 || lead.value >= 1800) return "dominant";
    // Two middling leads together count for more than either alone. One level with 24 creeps is
    // "ahead", and 3 kills on top make it "dominant".
    if (lead.level >= 1 && lead.creeps >= 24) return lead.kills >= 3 ? "dominant" : "ahead";
    const bool is_ahead = lead.value >= 1000 || lead.creeps > 19 || lead.level > 0 || lead.kills >= 3;
    return is_ahead ? "ahead" : "even_or_unknown";
}

}

Json build_jungle_power_context(const LiveMatch& match) {
    const LivePlayer* own = match.ally_in(MatchRole::jungle);
    if (!own) return unavailable("ally_jungle_live_player_missing");
    const LivePlayer* other = match.enemy_in(MatchRole::jungle);
    if (!other) return unavailable("enemy_jungle_live_player_missing");

    const Jungler ally{*own}, enemy{*other};
    // This has to come before the leads, since frozen numbers would make the ally look far behind.
    // Both players' growth is attached to show why the comparison was refused.
    if (looks_stale(match, ally, enemy)) {
        Json stale = unavailable("ally_jungle_live_player_stats_stale_or_implausible");
        stale.set("state", "stale_live_client_self_stats");
        stale.set("staleStats", true);
        stale.set("ally", ally.growth());
        stale.set("enemy", enemy.growth());
        return stale;
    }

    // Missing health counts as 0.
    const double health = match.own.health_share().value_or(0);
    const Leads lead{ally.level - enemy.level, ally.creeps - enemy.creeps, ally.kills - enemy.kills,
                     to_tenths(player_power_score(*own) - player_power_score(*other))};
    const bool is_healthy = health >= enough_health;
    // Low health replaces the state but leaves the leads in the answer, so readers still see how
    // strong he would be. "ahead" doesn't allow a contest either.
    const std::string_view state = is_healthy ? power_state(lead) : "low_health";
    return Json::object({{"schema_version", "jungle_power_context_v1"},
                         {"available", true},
                         {"state", state},
                         {"allowsContest", state == "dominant"},
                         {"strongNow", state == "dominant"},
                         {"source", "liveclientdata.allPlayers"},
                         {"healthReady", is_healthy},
                         {"healthPct", to_thousandths(health)},
                         {"levelLead", lead.level},
                         {"csLead", lead.creeps},
                         {"killLead", lead.kills},
                         {"deathGap", ally.deaths - enemy.deaths},
                         {"valueLead", lead.value},
                         {"ally", ally.profile()},
                         {"enemy", enemy.profile()}});
}

}
