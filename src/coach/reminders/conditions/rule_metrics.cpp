#include "coach/reminders/conditions/rule_metrics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"
#include "coach/reminders/conditions/metrics_roster.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

class Metrics {
public:
    Metrics(const ReminderPass& pass, const Json& player)
        : pass_(pass),
          player_(player),
          roster_(pass, player),
          game_version_(pass.evidence["lcuRuntime"]["gameVersion"]),
          game_time_(snapshot_game_time(pass.snapshot).value_or(0)) {}

    Json all() {
        own();
        if (roster_.is_full) teams();
        for (const MetricLane& lane : metric_lanes) {
            if (const Json* enemy = roster_.enemy_in(lane.label)) figures(fmt::format("enemy_{}_", lane.name), *enemy);
            for (const bool is_ally : {true, false}) champion_key(lane, is_ally);
        }
        opponent();
        objectives();
        sweeper();
        purchase();
        return std::move(metrics_);
    }

private:
    static std::optional<std::string> score_line(const Json& player) {
        const Json& scores = player["scores"];
        const auto kills = scores["kills"].as_f64(), deaths = scores["deaths"].as_f64(),
                   assists = scores["assists"].as_f64();
        if (!kills || !deaths || !assists) return {};
        return fmt::format("{}/{}/{}", rounded_i64(*kills), rounded_i64(*deaths), rounded_i64(*assists));
    }

    void set(std::string_view name, const Json& value) {
        if (!value.is_null()) metrics_.set(name, value);
    }

    void own() {
        set_number(metrics_, "my_level", player_["level"]);
        set_number(metrics_, "my_cs", player_["scores"]["creepScore"]);
        set_number(metrics_, "my_ward_score", player_["scores"]["wardScore"]);
        set("my_kda", score_line(player_));
    }

    void teams() {
        bool knows_life = true, knows_kills = true, knows_return = true;
        double kills[2] = {}, next_respawn = std::numeric_limits<double>::infinity();
        std::int64_t alive[2] = {};
        for (const PlacedPlayer& each : roster_.players) {
            const auto dead = (*each.entry)["isDead"].as_bool();
            const auto killed = (*each.entry)["scores"]["kills"].as_f64();
            knows_life &= dead.has_value();
            knows_kills &= killed.has_value();
            kills[each.is_ally] += killed.value_or(0);
            alive[each.is_ally] += dead == false;
            if (each.is_ally || dead != true) continue;
            const double timer = (*each.entry)["respawnTimer"].as_f64().value_or(0);
            knows_return &= timer > 0;
            next_respawn = std::min(next_respawn, timer);
        }
        if (knows_life) {
            metrics_.set("ally_alive", alive[true]);
            metrics_.set("enemy_alive", alive[false]);
            if (knows_return) set("enemy_next_respawn", next_respawn);  // nothing while all are alive
        }
        if (knows_kills) {
            metrics_.set("ally_kills", kills[true]);
            metrics_.set("enemy_kills", kills[false]);
        }
    }

    void figures(std::string_view prefix, const Json& player) {
        set_number(metrics_, fmt::format("{}level", prefix), player["level"]);
        set_number(metrics_, fmt::format("{}cs", prefix), player["scores"]["creepScore"]);
        set(fmt::format("{}kda", prefix), score_line(player));
        set(fmt::format("{}item_gold", prefix), player_equipment_gold_value(player, game_version_));
    }

    void champion_key(const MetricLane& lane, bool is_ally) {
        const Json* player = roster_.only_in(lane.label, is_ally);
        const std::string key = player ? player_champion_key(*player) : "";
        if (!key.empty()) metrics_.set(fmt::format("{}_{}_key", is_ally ? "ally" : "enemy", lane.key_name), key);
    }

    void opponent() {
        const auto lane = resolve_player_lane(player_, pass_.evidence, text_of(player_["team"]));
        const Json* found = lane ? roster_.enemy_in(*lane) : nullptr;
        if (!found) return;
        const Json& enemy = *found;
        metrics_.set("opponent_key", player_champion_key(enemy));
        if (!text_of(enemy["championName"]).empty()) metrics_.set("opponent_name", enemy["championName"]);
        figures("opponent_", enemy);
        gap("level_gap", player_["level"], enemy["level"]);
        gap("cs_gap", player_["scores"]["creepScore"], enemy["scores"]["creepScore"]);
        gap("gold_gap", player_equipment_gold_value(player_, game_version_),
            std::as_const(metrics_)["opponent_item_gold"]);
        spells(enemy["summonerSpells"]);
        const Json& keystone = enemy["runes"]["keystone"]["displayName"];
        if (!text_of(keystone).empty()) metrics_.set("opponent_keystone", keystone);
    }

    void gap(std::string_view name, const Json& own, const Json& other) {
        if (own.is_number() && other.is_number()) metrics_.set(name, *own.as_f64() - *other.as_f64());
    }

    // Flash comes first: it is what matters.
    void spells(const Json& given) {
        std::vector<Json> entries;
        const auto add = [&](const Json& spell) {
            entries.push_back(Json::object({{"key", summoner_spell_key(spell)}, {"name", spell["displayName"]}}));
        };
        for (const Json& spell : given.items()) add(spell);
        if (given.is_object())
            for (const char* place : {"summonerSpellOne", "summonerSpellTwo"}) add(given[place]);
        const bool are_known = std::ranges::all_of(
            entries, [](const Json& entry) { return entry["key"].is_text() || !text_of(entry["name"]).empty(); });
        if (entries.size() != 2 || !are_known) return;
        if (std::as_const(entries[1])["key"].as_text() == "flash") std::swap(entries[0], entries[1]);
        metrics_.set("opponent_spells", std::move(entries));
    }

    void objectives() {
        for (const auto& [name, objective] : {std::pair{"dragon_in", "dragon"}, {"baron_in", "baron"}}) {
            const auto spawn =
                objective_timer_spawn(pass_.objective_cycles, pass_.game_id, objective, game_time_, pass_.now_ms);
            if (spawn && spawn->at > game_time_) metrics_.set(name, spawn->at - game_time_);
        }
        dragon_score();
        item_gold_gap();
    }

    void dragon_score() {
        const auto taken = dragons_taken(pass_.snapshot, text_of(player_["team"]));
        if (!taken) return;
        metrics_.set("dragon_score", fmt::format("{}比{}", taken->mine, taken->theirs));
        metrics_.set("dragon_score_en", fmt::format("{}-{}", taken->mine, taken->theirs));
    }

    void item_gold_gap() {
        if (roster_.players.size() != 2 * team_size) return;
        std::int64_t gap = 0;
        for (const PlacedPlayer& each : roster_.players) {
            const auto gold = player_equipment_gold_value(*each.entry, game_version_);
            if (!gold) return;
            gap += each.is_ally ? *gold : -*gold;
        }
        metrics_.set("item_gold_gap", gap);
    }

    // The ally who can clear wards: the jungler rather than the support, and both rather than another
    void sweeper() {
        static constexpr std::uint64_t oracle_lens = 3364;
        const auto has_it = [](const Json& item) {
            return item["itemID"].as_u64() == oracle_lens && item["count"].as_i64() != 0;
        };
        const PlacedPlayer* best = nullptr;
        const auto rank = [](const PlacedPlayer& each) {
            return each.lane == "JUNGLE" ? 0 : each.lane == "SUPPORT" ? 1 : 2;
        };
        for (const PlacedPlayer& each : roster_.players)
            if (each.is_ally && *each.entry != player_ && std::ranges::any_of((*each.entry)["items"].items(), has_it) &&
                (!best || rank(each) < rank(*best)))
                best = &each;
        const std::string key = best ? player_champion_key(*best->entry) : "";
        if (!key.empty()) metrics_.set("sweeper_ally_key", key);
    }

    void purchase() {
        if (const auto wave = latest_minion_wave(pass_.snapshot, game_time_)) metrics_.set("wave", wave->index);
        const Json& target = pass_.reading("buildPurchase")["target"];
        const auto id = target["itemId"].as_u64();
        if (id.value_or(0) == 0 || target["owned"].as_bool() == true) return;
        metrics_.set("target_item_id", *id);
        if (!text_of(target["name"]).empty()) metrics_.set("target_item", target["name"]);
        gap("gold_short", target["remainingCost"], pass_.snapshot["activePlayer"]["currentGold"]);
    }

    const ReminderPass& pass_;
    const Json& player_;
    const MetricsRoster roster_;
    const Json& game_version_;
    const double game_time_;
    Json metrics_ = Json::object();
};

}

Json rule_metrics(const ReminderPass& pass, const Json& player) {
    Json metrics = Metrics(pass, player).all();
    fill_vitals_metrics(metrics, pass, player);
    return metrics;
}

}
