/*
 * Gathers the figures of a running match into one flat JSON object that rules read by name.
 * rule_metrics builds a Metrics for one pass, all() lets one group after another write into
 * metrics_, and fill_vitals_metrics then adds to the same object. A group leaves out a figure
 * whose source is missing, so an absent name means unknown and not zero. Metrics keeps references
 * into the pass and must not outlive it.
 */
#include "coach/reminders/conditions/rule_metrics.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"
#include "coach/reminders/conditions/metric_lanes.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"

namespace tarnivel::coach {

namespace {

class Metrics {
public:
    // Needs a match whose me() isn't empty, since me_ is bound to what it points at. A missing
    // game time counts as 0.
    explicit Metrics(const ReminderPass& pass)
        : pass_(pass),
          match_(pass.match),
          me_(*pass.match.me()),
          prices_(item_prices_of(pass.match)),
          game_time_(pass.match.game_time.value_or(0)) {}

    Json all() {
        own();
        // Counts per team would come out too low with a player missing, so they are left out
        // unless both teams are full.
        if (is_full()) teams();
        for (const MetricLane& lane : metric_lanes) {
            // Level, creeps, score and item gold are given by lane for enemies only; champion keys
            // are given for both sides.
            if (const LivePlayer* enemy = match_.enemy_in(lane.role))
                figures(fmt::format("enemy_{}_", lane.name), *enemy);
            champion_key("ally", lane, match_.ally_in(lane.role));
            champion_key("enemy", lane, match_.enemy_in(lane.role));
        }
        opponent();
        objectives();
        sweeper();
        purchase();
        // The result is moved out, so all() serves one call per object.
        return std::move(metrics_);
    }

private:
    static std::optional<std::string> score_line(const LivePlayer& player) {
        // The binding has to name all five fields, though only three are used. Kills 3, deaths 1
        // and assists 7 give "3/1/7"; if one of them is missing there is no score at all.
        const auto& [kills, deaths, assists, creeps, wards] = player.scores;
        if (!kills || !deaths || !assists) return {};
        return fmt::format("{}/{}/{}", *kills, *deaths, *assists);
    }

    template <class Value>
    void set(std::string_view name, const std::optional<Value>& value) {
        set_if_any(metrics_, name, value);
    }

    // Ten players, all with a team
    bool is_full() const {
        return match_.players.size() == 2 * team_size &&
               std::ranges::count(match_.players, Team::unknown, &LivePlayer::team) == 0;
    }

    void own() {
        set("my_level", me_.level);
        set("my_cs", me_.scores.creeps);
        set("my_ward_score", me_.scores.wards);
        set("my_kda", score_line(me_));
    }

    // Adds up both teams in one walk. The three flags start true and fall with the first player
    // who lacks the value, so that one gap withholds the figures built on it instead of making
    // them wrong.
    void teams() {
        bool knows_life = true, knows_kills = true, knows_return = true;
        double next_respawn = std::numeric_limits<double>::infinity();
        // Indexed by is_ally: place 1 holds the allies, place 0 the enemies.
        std::uint64_t alive[2] = {}, kills[2] = {};
        for (const LivePlayer& each : match_.players) {
            const bool is_ally = match_.is_ally(each);
            knows_life &= each.dead.has_value();
            knows_kills &= each.scores.kills.has_value();
            kills[is_ally] += each.scores.kills.value_or(0);
            alive[is_ally] += each.dead == false;
            // From here on only enemies known to be dead matter, for the next respawn.
            if (is_ally || each.dead != true) continue;
            const double timer = each.respawns_in.value_or(0);
            // A dead enemy without a timer reads as 0 and would win the minimum below, so the
            // figure is given up instead.
            knows_return &= timer > 0;
            next_respawn = std::min(next_respawn, timer);
        }
        if (knows_life) {
            metrics_.set("ally_alive", alive[true]);
            metrics_.set("enemy_alive", alive[false]);
            // Infinity means that no enemy is dead. Timers of 12 and 30 seconds give 12.
            if (knows_return && std::isfinite(next_respawn)) metrics_.set("enemy_next_respawn", next_respawn);
        }
        if (knows_kills) {
            metrics_.set("ally_kills", kills[true]);
            metrics_.set("enemy_kills", kills[false]);
        }
    }

    // Writes the same four figures for a lane enemy and for the opponent; the prefix tells them
    // apart, as "enemy_mid_" with "cs" gives "enemy_mid_cs".
    void figures(std::string_view prefix, const LivePlayer& player) {
        set(fmt::format("{}level", prefix), player.level);
        set(fmt::format("{}cs", prefix), player.scores.creeps);
        set(fmt::format("{}kda", prefix), score_line(player));
        set(fmt::format("{}item_gold", prefix), lasting_items_worth(prices_, player));
    }

    void champion_key(std::string_view side, const MetricLane& lane, const LivePlayer* player) {
        if (player && !player->champion.empty())
            metrics_.set(fmt::format("{}_{}_key", side, lane.key_name), player->champion);
    }

    void opponent() {
        const LivePlayer* found = match_.lane_opponent();
        if (!found) return;
        const LivePlayer& enemy = *found;
        metrics_.set("opponent_key", enemy.champion);
        if (!enemy.champion_name.empty()) metrics_.set("opponent_name", enemy.champion_name);
        figures("opponent_", enemy);
        // Gaps are the player's own value minus the opponent's: level 9 against 11 gives -2.
        gap("level_gap", me_.level, enemy.level);
        gap("cs_gap", me_.scores.creeps, enemy.scores.creeps);
        gap("gold_gap", lasting_items_worth(prices_, me_), lasting_items_worth(prices_, enemy));
        // Spells and the keystone's name come from the player's JSON record rather than from the
        // parsed fields.
        const Json& record = *enemy.record;
        spells(record["summonerSpells"]);
        const Json& keystone = record["runes"]["keystone"]["displayName"];
        if (!text_of(keystone).empty()) metrics_.set("opponent_keystone", keystone);
    }

    template <class Number>
    void gap(std::string_view name, const std::optional<Number>& own, const std::optional<Number>& other) {
        // Both are made double before subtracting, because unsigned counts would wrap below zero:
        // 80 against 95 creeps gives -15.
        if (own && other) metrics_.set(name, static_cast<double>(*own) - static_cast<double>(*other));
    }

    // Flash comes first: it is what matters.
    void spells(const Json& given) {
        std::vector<Json> entries;
        // The spells may come as a list or as an object with two named places; both end up as
        // entries of a key and a name.
        const auto add = [&](const Json& spell) {
            entries.push_back(Json::object({{"key", summoner_spell_key(spell)}, {"name", spell["displayName"]}}));
        };
        for (const Json& spell : given.items()) add(spell);
        if (given.is_object())
            for (const char* place : {"summonerSpellOne", "summonerSpellTwo"}) add(given[place]);
        // An entry counts as known by its key or, failing that, by its name.
        const bool are_known = std::ranges::all_of(
            entries, [](const Json& entry) { return entry["key"].is_text() || !text_of(entry["name"]).empty(); });
        // Half a pair could mislead, so anything but two known spells leaves the figure out.
        if (entries.size() != 2 || !are_known) return;
        // If neither is flash, the order given stays.
        if (std::as_const(entries[1])["key"].as_text() == "flash") std::swap(entries[0], entries[1]);
        metrics_.set("opponent_spells", std::move(entries));
    }

    void objectives() {
        for (const auto& [name, objective] : {std::pair{"dragon_in", "dragon"}, {"baron_in", "baron"}}) {
            const auto spawn =
                objective_timer_spawn(pass_.objective_cycles, pass_.game_id, objective, game_time_, pass_.now_ms);
            // Only a spawn still to come is told: one at 1200 seconds gives 50 when the game is at
            // 1150, and nothing from 1200 on.
            if (spawn && spawn->at > game_time_) metrics_.set(name, spawn->at - game_time_);
        }
        dragon_score();
        item_gold_gap();
    }

    void dragon_score() {
        const auto taken = dragons_taken(pass_.match);
        if (!taken) return;
        // The same score in two spellings, the player's team first: two dragons against one give
        // "2比1" and "2-1".
        metrics_.set("dragon_score", fmt::format("{}比{}", taken->mine, taken->theirs));
        metrics_.set("dragon_score_en", fmt::format("{}-{}", taken->mine, taken->theirs));
    }

    void item_gold_gap() {
        // The lead compares whole teams, so a missing player would count as one without items.
        if (match_.players.size() != 2 * team_size) return;
        if (const auto lead = team_items_lead(prices_, match_)) metrics_.set("item_gold_gap", *lead);
    }

    // The ally who can clear wards: the jungler rather than the support, and both rather than another
    void sweeper() {
        static constexpr std::uint64_t oracle_lens = 3364;
        const auto has_it = [](const LivePlayer& player) {
            // A player whose items aren't known counts as not having it.
            return player.items && std::ranges::count(*player.items, oracle_lens, &LiveItem::id) > 0;
        };
        // A lower rank is better.
        const auto rank = [](const LivePlayer& player) {
            return player.role == MatchRole::jungle ? 0 : player.role == MatchRole::support ? 1 : 2;
        };
        const LivePlayer* best = nullptr;
        // The player himself is passed over. Comparing with a strict less keeps the first of two
        // allies with equal rank.
        for (const LivePlayer& each : match_.allies())
            if (&each != &me_ && has_it(each) && (!best || rank(each) < rank(*best))) best = &each;
        if (best && !best->champion.empty()) metrics_.set("sweeper_ally_key", best->champion);
    }

    void purchase() {
        // The wave comes before the early return below, since it doesn't depend on there being an
        // item to buy.
        if (const auto wave = latest_minion_wave(pass_.match, game_time_)) metrics_.set("wave", wave->index);
        const Json& target = pass_.reading("buildPurchase")["target"];
        const auto id = target["itemId"].as_u64();
        // A missing id and an id of 0 both mean no target, and an item already owned needs no
        // saving for.
        if (id.value_or(0) == 0 || target["owned"].as_bool() == true) return;
        metrics_.set("target_item_id", *id);
        if (!text_of(target["name"]).empty()) metrics_.set("target_item", target["name"]);
        // Positive while gold is lacking: 1300 still to pay with 900 in hand gives 400. It turns
        // negative once he has more than he needs.
        gap("gold_short", target["remainingCost"].as_f64(), match_.own.gold);
    }

    const ReminderPass& pass_;
    const LiveMatch& match_;
    const LivePlayer& me_;
    const ItemPrices prices_;
    const double game_time_;
    Json metrics_ = Json::object();
};

}

Json rule_metrics(const ReminderPass& pass) {
    Json metrics = Metrics(pass).all();
    fill_vitals_metrics(metrics, pass);
    return metrics;
}

}
