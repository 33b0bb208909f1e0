#include "coach/questions/match_facts.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/without_nulls.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_regions.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/skills.hpp"
#include "coach/questions/destinations.hpp"
#include "coach/questions/player_facts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_players = 10;

Json whole(const Json& value) {
    const auto number = value.as_f64();
    return number ? Json(rounded_i64(*number)) : Json();
}

// "ally" and "enemy" as a wave leans, and the turret that it stands at
Json wave_facts(std::string_view lane, const LaneWaveReading& reading) {
    if (!reading.is_available) return Json::object({{"lane", lane}, {"available", false}});
    using enum LaneWaveReading::At;
    return Json::object({{"lane", lane},
                         {"available", true},
                         {"push", reading.push},
                         {"at", reading.at == ally_turret    ? Json("ally_turret")
                                : reading.at == enemy_turret ? Json("enemy_turret")
                                                             : Json()},
                         {"ageMs", reading.frame_age_ms}});
}

class MatchFacts {
public:
    MatchFacts(const CoachLiveContext& context, std::uint64_t now_ms)
        : context_(context),
          snapshot_(context.snapshot),
          team_(text_of(context.active_player["team"])),
          players_(
              snapshot_all_players(snapshot_).first(std::min(most_players, snapshot_all_players(snapshot_).size()))),
          stats_(snapshot_["activePlayer"]["championStats"]),
          match_(whereabouts_of({snapshot_, context.active_player, context.map_position_evidence, context.sightings,
                                 context.game_time, now_ms})),
          turrets_(standing_turrets(snapshot_)),
          timers_(objective_timers(snapshot_, context.active_player, context.game_time)),
          in_{.match = match_, .client_context = context.lcu_cycle.context} {
        find_self();
    }

    Json build(std::uint64_t captured_at_ms) const {
        Json players = Json::array(), roster = Json::array(), waves = Json::array();
        for (std::size_t i = 0; i < players_.size(); ++i) {
            players.push(player_facts(in_, i));
            roster.push(roster_entry(i));
        }
        for (std::string_view lane : {"top", "mid", "bot"})
            waves.push(wave_facts(lane, lane_wave_reading(context_.map_position_evidence, {lane, team_}, turrets_)));
        Json facts = Json::object({{"matchStatic", Json::object({{"roster", std::move(roster)}})},
                                   {"gameTimeSec", rounded_i64(context_.game_time)},
                                   {"capturedAtMs", captured_at_ms},
                                   {"role", match_role_label(context_.lcu_cycle.role)},
                                   {"objectives", objectives()},
                                   {"waves", std::move(waves)},
                                   {"selfPosition", self_position()},
                                   {"travelFromSelf", travel()},
                                   {"mapEvents", map_events()},
                                   {"teamStrength", team_strength()},
                                   {"computedCapabilities", capabilities()},
                                   {"selfStats", self_stats()}});
        add_self_and_opponent(facts, players);
        facts.set("players", std::move(players));
        return facts;
    }

private:
    void find_self() {
        in_.self =
            find_player_entry(snapshot_["activePlayer"], snapshot_all_players(snapshot_), context_.lcu_cycle.context);
        if (in_.self) {
            const auto seen =
                in_.just_seen(static_cast<std::size_t>(in_.self - snapshot_all_players(snapshot_).data()));
            if (seen) in_.seen_self = seen->at;
        }
        in_.position = estimate_self_position(match_, in_.self, context_.lcu_cycle.role);
        in_.anchor = in_.seen_self ? in_.seen_self : in_.position.assumption.empty() ? in_.position.at : std::nullopt;
        in_.move_speed = stats_["moveSpeed"].as_f64();
        const auto health = stats_["currentHealth"].as_f64(), most = stats_["maxHealth"].as_f64();
        if (health && most && *most > 0) in_.health = std::clamp(*health / *most, 0.0, 1.0);
        in_.dragon = objective_arrivals(match_, "dragon", 0, Arrivals::generous);
        in_.baron = objective_arrivals(match_, "baron", 0, Arrivals::generous);
    }

    bool is_ally(const Json& player) const { return !team_.empty() && text_of(player["team"]) == team_; }

    Json roster_entry(std::size_t index) const {
        const Json& player = players_[index];
        const auto role = assigned_lane_label(player, is_ally(player), context_.lcu_cycle.context);
        return Json::object({{"id", fmt::format("p{}", index)},
                             {"champion", player["championName"]},
                             {"side", is_ally(player) ? "ally" : "enemy"},
                             {"role", role},
                             {"archetype", champion_tags_and_resource(player_champion_key(player))}});
    }

    Json objectives() const {
        Json list = Json::array();
        for (const ObjectiveTimer& timer : timers_.timers)
            list.push(Json::object({{"objective", timer.objective},
                                    {"spawnInSec", rounded_i64(std::max(timer.spawns_at - context_.game_time, 0.0))},
                                    {"gone", timer.is_gone}}));
        return list;
    }

    std::optional<double> nearest_own_turret() const {
        std::optional<double> nearest;
        if (!in_.seen_self || !turrets_) return nearest;
        for (const StructurePoint& turret : team_lane_structure_points()) {
            if (turret.team != team_ || !turrets_->contains({turret.team, turret.lane, turret.tier})) continue;
            const double way = distance(turret.at, *in_.seen_self);
            if (!nearest || way < *nearest) nearest = way;
        }
        return nearest;
    }

    Json self_position() const {
        constexpr double under = 775, far = 1600;
        Json facts =
            Json::object({{"positionSource", in_.position.source},
                          {"basis", "fresh self observation and standing lane turrets; approximate distances"}});
        append_nonempty(facts, "assumption", in_.position.assumption);
        if (in_.seen_self) {
            const std::string region = map_region_name(*in_.seen_self, team_);
            facts.set("outsideRiver", !is_river_region(region));
            facts.set("region", region);
        }
        if (const auto way = nearest_own_turret()) {
            facts.set("nearestOwnLaneTurretDistance", std::round(*way));
            facts.set("underOwnTower", *way <= under);
            facts.set("farFromOwnTower", *way >= far);
        }
        return facts;
    }

    Json travel() const {
        Json seconds = Json::object();
        for (const auto& [name, at] : destinations())
            seconds.set(name, travel_seconds(in_.position.at, at, in_.move_speed));
        return Json::object({{"seconds", std::move(seconds)},
                             {"basis", "从我的当前位置到线路中段或资源点，直线距离乘1.15除移速的估计"}});
    }

    Json map_events() const {
        constexpr std::size_t most = 12;
        constexpr int soul = 3;
        Json recent = Json::array();
        for (const Json& event : snapshot_events(snapshot_) | std::views::reverse) {
            if (recent.size() == most) break;
            const auto time = event["EventTime"].as_f64();
            if (!one_of(event["EventName"], {"BaronKill", "DragonKill", "HeraldKill", "InhibKilled", "TurretKilled"}) ||
                !time || !(*time <= context_.game_time))
                continue;
            recent.push(without_nulls(Json::object({{"event", event["EventName"]},
                                                    {"ageSec", rounded_i64(context_.game_time - *time)},
                                                    {"dragonType", event["DragonType"]}})));
        }
        return Json::object({{"recent", std::move(recent)},
                             {"allyDragonsKnown", timers_.own_dragons},
                             {"enemyDragonsKnown", timers_.enemy_dragons},
                             {"dragonSoulConfirmed", std::max(timers_.own_dragons, timers_.enemy_dragons) > soul},
                             {"dragonTypeUncertain", timers_.is_dragon_uncertain}});
    }

    Json team_strength() const {
        std::vector<std::size_t> allies, enemies;
        const auto players = snapshot_all_players(snapshot_);
        for (std::size_t i = 0; i < players.size(); ++i)
            if (players[i]["isDead"].as_bool() != true) (is_ally(players[i]) ? allies : enemies).push_back(i);
        const FightOdds odds = assess_fight_odds({.snapshot = snapshot_,
                                                  .player = context_.active_player,
                                                  .game_time = context_.game_time,
                                                  .power_window = context_.lane_meta["teamPowerContext"]},
                                                 {allies, enemies});
        return Json::object({{"basis", "仅按存活名单比较，不代表已经到场"},
                             {"phase", odds.phase_points},
                             {"levels", odds.level_points},
                             {"equipment", odds.equipment_points},
                             {"buffs", odds.buff_points},
                             {"missing", odds.reasons}});
    }

    static Json capabilities() {
        return Json::object({{"skillBudgets", "exported simple spells for 173 champions; complex spells omitted"},
                             {"defaultSkills", "QWER once when learned; include IGNITE only if explicitly requested"}});
    }

    Json self_stats() const {
        if (stats_.is_null()) return {};
        const Json& own = snapshot_["activePlayer"];
        const Json& abilities = own_abilities(snapshot_);
        Json levels = Json::object();
        for (const char* key : {"Q", "W", "E", "R"}) levels.set(key, abilities[key]["abilityLevel"]);
        const auto attack_speed = stats_["attackSpeed"].as_f64();
        Json facts = Json::object({{"resourceType", stats_["resourceType"]},
                                   {"currentGold", whole(own["currentGold"])},
                                   {"abilityLevels", std::move(levels)},
                                   {"attackSpeed", attack_speed ? Json(to_hundredths(*attack_speed)) : Json()}});
        for (const auto& [name, source] : {std::pair("health", "currentHealth"),
                                           {"maxHealth", "maxHealth"},
                                           {"resource", "resourceValue"},
                                           {"maxResource", "resourceMax"},
                                           {"attackDamage", "attackDamage"},
                                           {"abilityPower", "abilityPower"},
                                           {"armor", "armor"},
                                           {"magicResist", "magicResist"},
                                           {"moveSpeed", "moveSpeed"},
                                           {"abilityHaste", "abilityHaste"}})
            facts.set(name, whole(stats_[source]));
        return without_nulls(std::move(facts));
    }

    // The one enemy with the player's role
    static void add_self_and_opponent(Json& facts, const Json& players) {
        const auto self = std::ranges::find(players.items(), Json(true),
                                            [](const Json& player) -> const Json& { return player["self"]; });
        if (self == players.items().end()) return;
        facts.set("you",
                  Json::object({{"id", (*self)["id"]}, {"champion", (*self)["champion"]}, {"role", (*self)["role"]}}));
        const auto role = normalize_role(text_of((*self)["role"]));
        const Json* opponent = nullptr;
        for (const Json& player : players.items()) {
            if (!role || player["side"].as_text() != "enemy" || normalize_role(text_of(player["role"])) != role)
                continue;
            if (std::exchange(opponent, &player)) return;
        }
        if (opponent) facts.set("laneOpponent", (*opponent)["id"]);
    }

    const CoachLiveContext& context_;
    const Json& snapshot_;
    const std::string_view team_;
    const std::span<const Json> players_;
    const Json& stats_;
    const Whereabouts match_;
    const std::optional<StandingTurrets> turrets_;
    const ObjectiveTimerSet timers_;
    PlayerFactInputs in_;
};

}

Json build_live_match_facts(const CoachLiveContext& context, std::uint64_t captured_at_ms, std::uint64_t now_ms) {
    return MatchFacts(context, now_ms).build(captured_at_ms);
}

}
