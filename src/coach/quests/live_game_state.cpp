/*
 * Adds up both teams from the live players and the events, then reads how the match stands from
 * the differences between the two sums. The GameState constructor does the adding and record()
 * only reads, so the state is built anew for each call and nothing is kept between calls. A
 * positive difference means that the player's own team is ahead. Kill events also give the times
 * from which the wait for the next great monster is worked out.
 */
#include "coach/quests/live_game_state.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/team_power.hpp"

namespace tarnivel::coach {

namespace {

// The order is an index: the ByLane arrays use it, and add_tower writes the same places as plain
// 0, 1 and 2, so both must change together.
constexpr std::array<std::string_view, 3> lanes = {"top", "mid", "bot"};
template <class T>
using ByLane = std::array<T, lanes.size()>;

// A role whose lane word is missing or isn't in the list has no place, and its player then counts
// for the team sums but for no lane.
std::optional<std::size_t> place_of_lane(MatchRole role) {
    const auto found = std::ranges::find(lanes, role_lane_word(match_role_label(role)).value_or(""));
    return found == lanes.end() ? std::nullopt : std::optional(static_cast<std::size_t>(found - lanes.begin()));
}

// An unknown count weighs as zero, so missing data lowers a side's sum instead of stopping the
// calculation.
double number_of(std::optional<std::uint64_t> count) { return static_cast<double>(count.value_or(0)); }

// The sums are doubles, even the plain counts, so that one pointer type, Sum, can name any of them
// for lead().
struct Side {
    double kills = 0, assists = 0, creeps = 0, levels = 0, alive = 0, jungler_level = 0, power = 0;
    double towers = 0, dragons = 0, barons = 0;  // taken from the other side
    ByLane<double> lane_power{}, lane_levels{};
    // Towers that this side has lost, by lane, whereas the field towers counts those it has taken.
    ByLane<std::int64_t> lost_towers{};

    void add(const LivePlayer& player) {
        const double level = number_of(player.level), strength = player_power_score(player);
        kills += number_of(player.scores.kills);
        assists += number_of(player.scores.assists);
        creeps += number_of(player.scores.creeps);
        levels += level;
        power += strength;
        // A player whose death state is unknown counts as alive unless a respawn timer is still
        // running.
        if (player.dead != true && player.respawns_in.value_or(0) <= 0) ++alive;

        // Set, not added: if a side had two junglers, the later one in the list would count.
        if (player.role == MatchRole::jungle) jungler_level = level;
        if (const auto lane = place_of_lane(player.role)) {
            lane_power[*lane] += strength;
            lane_levels[*lane] += level;
        }
    }
};

class GameState {
public:
    // Keeps a reference to the match, which must outlive this object. For each monster the last
    // event in the list sets the time of its latest kill, so the events have to come in order of
    // time.
    GameState(const LiveMatch& match, double game_time) : match_(match), time_(game_time) {
        for (const LivePlayer& player : match.allies()) own_.add(player);
        for (const LivePlayer& player : match.enemies()) other_.add(player);
        for (const LiveEvent& event : match.events) add_event(event);
    }

    // The fingerprint holds labels instead of numbers, for example
    // "lead_conversion|ally_tower_lead|dragon_even|objective_dragon|eta_now", so a moving clock or
    // one more kill leaves it alone until a label changes.
    Json record() const {
        const NextObjective next = next_objective();
        const std::string_view mode = mode_by_lead();
        Json record = Json::object({
            {"source", "liveclientdata.allgamedata.summary"},
            {"mode", mode},
            {"confidence", 0.72},
            {"fingerprint", fmt::format("{}|{}|{}|objective_{}|{}", mode, lead_label("tower", lead(&Side::towers)),
                                        lead_label("dragon", lead(&Side::dragons)), next.type,
                                        next.eta_sec <= soon_seconds ? "eta_now" : "eta_far")},
            {"nextObjective",
             next_objective_json(next, {"lastDragonKillSec", "lastBaronKillSec", "lastHeraldKillSec"})},
            {"next_objective",
             next_objective_json(next, {"last_dragon_kill_sec", "last_baron_kill_sec", "last_herald_kill_sec"})},
        });
        // next_objective_json writes the wait as eta_sec in both records; the camelCase one gets
        // this second spelling as well.
        record.member("nextObjective").set("etaSec", next.eta_sec);
        set_both(record, "schemaVersion", "schema_version", "post_laning_live_game_state_v1");
        set_both(record, "gameTimeSec", "game_time_sec", time_);
        set_both(record, "confidenceLabel", "confidence_label", "medium");
        set_both(record, "goldProxyDiff", "gold_proxy_diff", whole_lead(&Side::power));
        set_both(record, "killDiff", "kill_diff", whole_lead(&Side::kills));
        set_both(record, "assistDiff", "assist_diff", whole_lead(&Side::assists));
        set_both(record, "csProxyDiff", "cs_proxy_diff", whole_lead(&Side::creeps));
        set_both(record, "levelDiff", "level_diff", two_decimals(lead(&Side::levels)));
        set_both(record, "jungleLevelDiff", "jungle_level_diff", two_decimals(lead(&Side::jungler_level)));
        set_both(record, "towerDiff", "tower_diff", whole_lead(&Side::towers));
        set_both(record, "dragonDiff", "dragon_diff", whole_lead(&Side::dragons));
        set_both(record, "baronDiff", "baron_diff", whole_lead(&Side::barons));
        set_both(record, "aliveDiff", "alive_diff", whole_lead(&Side::alive));
        set_both(record, "perLane", "per_lane", lanes_json());
        const Json towers =
            Json::object({{"ally", standing_towers(own_.lost_towers)}, {"enemy", standing_towers(other_.lost_towers)}});
        set_both(record, "towerState", "tower_state", towers);
        record.set("towers", towers);
        return record;
    }

private:
    // Inclusive, and compared with the rounded wait: 90.4 seconds become 90 and still give
    // "eta_now", 91 gives "eta_far".
    static constexpr double soon_seconds = 90;
    using Sum = double Side::*;

    struct NextObjective {
        std::string_view type, payoff;
        std::int64_t eta_sec = 0;
    };

    // Any team but the player's own falls to the other side, an unknown one too, so add_tower
    // handles an unknown owner before it calls this.
    Side& side_of(Team team) { return team == match_.own_team ? own_ : other_; }
    double lead(Sum sum) const { return own_.*sum - other_.*sum; }
    std::int64_t whole_lead(Sum sum) const { return rounded_i64(lead(sum)); }
    // A value that isn't finite becomes 0, so it never reaches the record.
    static double two_decimals(double value) { return std::isfinite(value) ? std::round(value * 100) / 100 : 0; }

    void add_event(const LiveEvent& event) {
        switch (event.kind) {
            case LiveEvent::Kind::turret_killed:
                return add_tower(event);
            case LiveEvent::Kind::dragon_killed:
                return add_monster(event, last_dragon_, &Side::dragons);
            case LiveEvent::Kind::baron_killed:
                return add_monster(event, last_baron_, &Side::barons);
            case LiveEvent::Kind::herald_killed:
                last_herald_ = event.time;
                return;
            default:
                return;
        }
    }

    // Null when the killer isn't found among the players; the kill is then credited to nobody.
    Side* killers_side(const LiveEvent& event) {
        const LivePlayer* killer = match_.at(event.killer);
        return killer ? &side_of(killer->team) : nullptr;
    }

    // The time is kept even when no player is found as the killer, because the respawn wait
    // depends on the kill and not on who made it.
    void add_monster(const LiveEvent& event, std::optional<double>& last, Sum taken) {
        last = event.time;
        if (Side* side = killers_side(event)) ++(side->*taken);
    }

    // Minions take towers too, so whose it was decides.
    void add_tower(const LiveEvent& event) {
        // Without an owner the killer's side gets the tower, and no lane is marked as having lost
        // one.
        if (event.owner == Team::unknown) {
            if (Side* side = killers_side(event)) ++side->towers;
            return;
        }
        Side& loser = side_of(event.owner);
        ++(&loser == &own_ ? other_ : own_).towers;
        // Nexus towers count in the tower lead but not in a lane, where standing_towers reckons
        // with three. A lane other than TOP or MID is counted as bot.
        if (const auto& tower = event.building; tower && tower->tier != "nexus")
            ++loser.lost_towers[tower->lane == "TOP" ? 0 : tower->lane == "MID" ? 1 : 2];
    }

    // With the other differences at zero, two towers and a kill give 2 * 700 + 320 = 1720 and so
    // "lead_conversion", while a tower and a dragon give 1120 and stay even. Exactly 1500 either
    // way is already a clear lead.
    std::string_view mode_by_lead() const {
        constexpr double clear_lead = 1500;
        const double score = lead(&Side::power) + 320 * lead(&Side::kills) + 80 * lead(&Side::assists) +
                             18 * lead(&Side::creeps) + 130 * lead(&Side::levels) + 220 * lead(&Side::jungler_level) +
                             700 * lead(&Side::towers) + 420 * lead(&Side::dragons) + 1100 * lead(&Side::barons) +
                             250 * lead(&Side::alive);
        return score >= clear_lead    ? "lead_conversion"
               : score <= -clear_lead ? "behind_crossmap"
                                      : "even_objective_setup";
    }

    // A kill from before the monster first appears is none.
    double next_spawn(const great_monsters::Coming& monster, std::optional<double> last) const {
        // The result is a time on the match clock, not a wait. A monster that is up gives the
        // current time, which next_objective turns into a wait of zero.
        if (time_ < monster.appears) return monster.appears;
        // If a monster returned after 300 seconds, a kill at 900 would give 1200 until the clock
        // reaches 1200, and the current time from then on. One second of slack admits a kill
        // stamped just before the first appearance.
        const bool is_gone = last && *last >= monster.appears - 1 && *last + monster.returns > time_;
        return is_gone ? *last + monster.returns : time_;
    }

    NextObjective next_objective() const {
        const double dragon = std::max(next_spawn(great_monsters::dragon, last_dragon_) - time_, 0.0);
        const double baron = std::max(next_spawn(great_monsters::baron, last_baron_) - time_, 0.0);
        // Baron is named only once it has first appeared, and it wins a tie: when both are up,
        // both waits are 0 and the answer is baron.
        if (time_ >= great_monsters::baron.appears && dragon >= baron) return {"baron", "baron", rounded_i64(baron)};
        // The gap counts in either direction: 3 dragons to 1 gives "soul_point" for both teams, 2
        // to 1 gives "normal".
        const bool decides_soul = std::abs(lead(&Side::dragons)) >= 2;
        return {"dragon", decides_soul ? "soul_point" : "normal", rounded_i64(dragon)};
    }

    // The keys must come in the order dragon, baron, herald, since they are paired with the times
    // by index. A monster not yet killed gets null.
    Json next_objective_json(const NextObjective& next, const std::array<std::string_view, 3>& last_keys) const {
        Json record = Json::object({{"type", next.type}, {"payoff", next.payoff}, {"eta_sec", next.eta_sec}});
        const std::array last{last_dragon_, last_baron_, last_herald_};
        for (std::size_t i = 0; i < last.size(); ++i)
            record.set(last_keys[i], last[i] ? Json(rounded_i64(*last[i])) : Json());
        return record;
    }

    // For whole counts the even band is -1 to 1: a lead of 2 is the ally's, and -2 is the enemy's.
    static std::string lead_label(std::string_view what, double lead) {
        return lead < -1  ? fmt::format("enemy_{}_lead", what)
               : lead < 2 ? fmt::format("{}_even", what)
                          : fmt::format("ally_{}_lead", what);
    }

    Json lanes_json() const {
        Json record = Json::object();
        for (std::size_t i = 0; i < lanes.size(); ++i) {
            Json& lane = record.set(lanes[i], Json::object());
            set_both(lane, "proxyDiff", "proxy_diff", rounded_i64(own_.lane_power[i] - other_.lane_power[i]));
            set_both(lane, "levelDiff", "level_diff", two_decimals(own_.lane_levels[i] - other_.lane_levels[i]));
        }
        return record;
    }

    // One lost tower gives 1 destroyed, 2 remaining and no outer tower; the floor of zero keeps
    // surplus events from making the remainder negative.
    static Json standing_towers(const ByLane<std::int64_t>& lost) {
        constexpr std::int64_t towers_of_a_lane = 3;
        Json record = Json::object();
        for (std::size_t i = 0; i < lanes.size(); ++i) {
            const std::string lane(lanes[i]);
            set_both(record, lane + "Destroyed", lane + "_destroyed", lost[i]);
            set_both(record, lane + "Remaining", lane + "_remaining",
                     std::max<std::int64_t>(towers_of_a_lane - lost[i], 0));
            set_both(record, lane + "OuterAlive", lane + "_outer_alive", lost[i] == 0);
        }
        return record;
    }

    const LiveMatch& match_;
    double time_;
    Side own_, other_;
    std::optional<double> last_dragon_, last_baron_, last_herald_;
};

}

// Without an own team side_of couldn't tell the sides apart, so no state is built.
Json build_post_laning_live_game_state(const LiveMatch& match, double game_time) {
    return match.own_team == Team::unknown || match.players.empty() ? Json() : GameState(match, game_time).record();
}

}
