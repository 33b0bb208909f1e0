/*
 * Builds the JSON facts of a running match from one live context. A short-lived MatchFacts works
 * out whereabouts, standing turrets and objective timers once in its constructor, find_self then
 * completes the inputs that the player rows share, and build only reads them. Most members refer
 * into the context, so the object must not outlive it; build_live_match_facts uses it as a
 * temporary. A player is named by "p" and his place in the match, and player_with_id turns such a
 * name back into the player.
 */
#include "coach/questions/match_facts.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/without_nulls.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/map_regions.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/destinations.hpp"
#include "coach/questions/player_facts.hpp"

namespace tarnivel::coach {

namespace {

// Bounds the rows of `players` and `roster` only; team_strength goes through the match's whole
// list.
constexpr std::size_t most_players = 10;

// Gives null for an absent value, so that self_stats can strip the key instead of reporting a
// zero.
Json whole(std::optional<double> value) { return value ? Json(rounded_i64(*value)) : Json(); }

// "ally" and "enemy" as a wave leans, and the turret that it stands at
Json wave_facts(std::string_view lane, const LaneWaveReading& reading) {
    // A lane whose wave can't be read keeps its entry, so the list has three lanes at all times
    // and "available" tells them apart.
    if (!reading.is_available) return Json::object({{"lane", lane}, {"available", false}});
    using enum LaneWaveReading::At;
    // "at" stays in the object as null when the wave stands at neither turret; nothing strips
    // nulls from this entry.
    return Json::object({{"lane", lane},
                         {"available", true},
                         {"push", reading.push},
                         {"at", reading.at == ally_turret    ? Json("ally_turret")
                                : reading.at == enemy_turret ? Json("enemy_turret")
                                                             : Json()},
                         {"ageMs", reading.frame_age_ms}});
}

// Decides which events map_events may list. A kind that isn't named here is dropped before it
// counts towards the limit of that list.
bool changes_the_map(LiveEvent::Kind kind) {
    using enum LiveEvent::Kind;
    return kind == turret_killed || kind == inhibitor_killed || kind == dragon_killed || kind == baron_killed ||
           kind == herald_killed;
}

class MatchFacts {
public:
    // Members are initialised in the order of their declarations at the end of the class, not in
    // the order written here. match_ must come before whatever is computed from it, and places_
    // before in_, or they would be built from members that don't exist yet.
    MatchFacts(const CoachLiveContext& context, std::uint64_t now_ms)
        : context_(context),
          match_(context.match()),
          own_(match_.own),
          team_(team_label(match_.own_team)),
          players_(std::span(match_.players).first(std::min(most_players, match_.players.size()))),
          places_(
              whereabouts_of({match_, context.map_position_evidence, context.sightings, context.game_time, now_ms})),
          turrets_(standing_turrets(match_)),
          timers_(objective_timers(match_, context.game_time)),
          in_{.match = match_, .places = places_, .prices = item_prices_of(match_)} {
        // Runs in the body because it reads places_ and fills in_, which both have to be complete
        // by then.
        find_self();
    }

    // One pass over players_ fills both lists, so a player has the same position in `players` and
    // in `roster`. captured_at_ms is only copied into the facts; the ages of sightings were
    // settled by the now_ms given to the constructor.
    Json build(std::uint64_t captured_at_ms) const {
        Json players = Json::array(), roster = Json::array(), waves = Json::array();
        for (const LivePlayer& player : players_) {
            players.push(player_facts(in_, player));
            roster.push(roster_entry(player));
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
        add_self_and_opponent(facts);
        facts.set("players", std::move(players));
        return facts;
    }

private:
    // Must run before the first player_facts call, since those rows read the sighting, the
    // position, the anchor and both arrivals from in_.
    void find_self() {
        const LivePlayer* me = match_.me();
        // seen_self is set only from a fresh sighting. Without the player or such a sighting it
        // stays empty, and region and turret distance are then left out of self_position.
        if (const auto seen = me ? in_.just_seen(*me) : std::nullopt) in_.seen_self = seen->at;
        in_.position = estimate_self_position(places_, context_.lcu_cycle.role);
        // The anchor prefers the fresh sighting, then an estimate that needed no assumption, and
        // else stays empty. With no sighting and an assumed position, in_.position.at may still
        // serve travel(), but the anchor doesn't pass the guess on.
        in_.anchor = in_.seen_self ? in_.seen_self : in_.position.assumption.empty() ? in_.position.at : std::nullopt;
        in_.dragon = objective_arrivals(places_, "dragon", 0, Arrivals::generous);
        in_.baron = objective_arrivals(places_, "baron", 0, Arrivals::generous);
    }

    Json roster_entry(const LivePlayer& player) const {
        return Json::object({{"id", player_id(player)},
                             {"champion", text_or_null(player.champion_name)},
                             {"side", match_.is_ally(player) ? "ally" : "enemy"},
                             {"role", role_of(player)},
                             {"archetype", champion_tags_and_resource(player.champion)}});
    }

    // Monsters that are gone stay in the list with their flag, so a reader must look at "gone"
    // before the seconds. A spawn time already past is held at zero: due at 1195 with the clock at
    // 1200 gives 0, not -5.
    Json objectives() const {
        Json list = Json::array();
        for (const ObjectiveTimer& timer : timers_.timers)
            list.push(Json::object({{"objective", timer.objective},
                                    {"spawnInSec", rounded_i64(std::max(timer.spawns_at - context_.game_time, 0.0))},
                                    {"gone", timer.is_gone}}));
        return list;
    }

    // Gives nothing when the player wasn't just seen, when the standing turrets aren't known, or
    // when no lane turret of his team stands. self_position then omits all three turret facts
    // rather than calling him far away.
    std::optional<double> nearest_own_turret() const {
        std::optional<double> nearest;
        if (!in_.seen_self || !turrets_) return nearest;
        for (const StructurePoint& turret : team_lane_structure_points()) {
            // A fallen turret gives no cover, so it must not count as the nearest even if the
            // player stands on its ruins.
            if (turret.team != team_ || !turrets_->contains({turret.team, turret.lane, turret.tier})) continue;
            const double way = distance(turret.at, *in_.seen_self);
            if (!nearest || way < *nearest) nearest = way;
        }
        return nearest;
    }

    // Tells the estimate's source and assumption in any case, but draws region and turret facts
    // only from a fresh sighting.
    Json self_position() const {
        // Between the two limits both flags are false: at a distance of 1000 he is neither under
        // his turret nor far from it. The limits themselves count, so 775 is under and 1600 is
        // far.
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
            // Only the reported distance is rounded, while the flags compare the exact one. At
            // 775.4 the facts say 775, yet underOwnTower is false.
            facts.set("nearestOwnLaneTurretDistance", std::round(*way));
            facts.set("underOwnTower", *way <= under);
            facts.set("farFromOwnTower", *way >= far);
        }
        return facts;
    }

    // Starts from the estimated position rather than from the sighting, so the times may rest on
    // the assumption that self_position reports. By the formula in the basis text, 3450 units at a
    // move speed of 345 take 3450 × 1.15 / 345 = 11.5 seconds.
    Json travel() const {
        Json seconds = Json::object();
        for (const auto& [name, at] : destinations())
            seconds.set(name, travel_seconds(in_.position.at, at, own_.move_speed));
        return Json::object({{"seconds", std::move(seconds)},
                             {"basis", "从我的当前位置到线路中段或资源点，直线距离乘1.15除移速的估计"}});
    }

    Json map_events() const {
        constexpr std::size_t most = 12;
        Json recent = Json::array();
        // Walks the events from the back, so the latest recorded ones fill the list first and the
        // limit cuts off the oldest.
        for (const LiveEvent& event : match_.events | std::views::reverse) {
            if (recent.size() == most) break;
            // Drops events ahead of the match clock, which would have a negative age. The negated
            // comparison also drops a time that is not a number, for which a plain > would be
            // false.
            if (!changes_the_map(event.kind) || !(event.time <= context_.game_time)) continue;
            // Records without a dragon type lose that key here instead of carrying a null.
            recent.push(without_nulls(Json::object({{"event", (*event.record)["EventName"]},
                                                    {"ageSec", rounded_i64(context_.game_time - event.time)},
                                                    {"dragonType", (*event.record)["DragonType"]}})));
        }
        // The soul counts as confirmed as soon as either team has enough dragons. The flag doesn't
        // say whose it is; that follows from the two counts beside it.
        const int most_dragons = std::max(timers_.own_dragons, timers_.enemy_dragons);
        return Json::object({{"recent", std::move(recent)},
                             {"allyDragonsKnown", timers_.own_dragons},
                             {"enemyDragonsKnown", timers_.enemy_dragons},
                             {"dragonSoulConfirmed", most_dragons >= great_monsters::dragons_for_soul},
                             {"dragonTypeUncertain", timers_.is_dragon_uncertain}});
    }

    // Compares the two teams by who is alive, not by who is near, as the basis text tells the
    // reader.
    Json team_strength() const {
        std::vector<std::size_t> allies, enemies;
        for (const LivePlayer& player : match_.players)
            if (player.dead != true) (match_.is_ally(player) ? allies : enemies).push_back(player.place);
        const FightOdds odds = assess_fight_odds(
            {.match = match_, .game_time = context_.game_time, .power_window = context_.lane_meta["teamPowerContext"]},
            {allies, enemies});
        return Json::object({{"basis", "仅按存活名单比较，不代表已经到场"},
                             {"phase", odds.phase_points},
                             {"levels", odds.level_points},
                             {"equipment", odds.equipment_points},
                             {"buffs", odds.buff_points},
                             {"missing", odds.reasons}});
    }

    // Fixed text that depends on nothing in the match, hence static.
    static Json capabilities() {
        return Json::object({{"skillBudgets", "exported simple spells for 173 champions; complex spells omitted"},
                             {"defaultSkills", "QWER once when learned; include IGNITE only if explicitly requested"}});
    }

    Json self_stats() const {
        // Without the player's own stats the whole block is null. Going on would leave an object
        // that looks like an answer but has hardly any numbers.
        if (match_.told()["activePlayer"]["championStats"].is_null()) return {};
        Json facts =
            Json::object({{"resourceType", text_or_null(own_.resource_type)},
                          {"attackSpeed", own_.attack_speed ? Json(to_hundredths(*own_.attack_speed)) : Json()},
                          {"currentGold", whole(own_.gold)},
                          {"health", whole(own_.health)},
                          {"maxHealth", whole(own_.max_health)},
                          {"resource", whole(own_.resource)},
                          {"maxResource", whole(own_.max_resource)},
                          {"attackDamage", whole(own_.attack_damage)},
                          {"abilityPower", whole(own_.ability_power)},
                          {"armor", whole(own_.armor)},
                          {"magicResist", whole(own_.magic_resist)},
                          {"moveSpeed", whole(own_.move_speed)},
                          {"abilityHaste", whole(own_.ability_haste)}});
        // `levels` refers to the object stored inside facts, so it must be filled before facts is
        // moved away in the return.
        Json& levels = facts.set("abilityLevels", Json::object());
        for (const char* slot : {"Q", "W", "E", "R"}) levels.set(slot, own_.rank(slot));
        return without_nulls(std::move(facts));
    }

    // Adds "you" and "laneOpponent" only when those players are known; an absent key, not a null,
    // tells that they aren't. The opponent is given by id alone, since his row in `players` holds
    // the rest.
    void add_self_and_opponent(Json& facts) const {
        const LivePlayer *me = match_.me(), *opponent = match_.lane_opponent();
        if (me)
            facts.set("you", Json::object({{"id", player_id(*me)},
                                           {"champion", text_or_null(me->champion_name)},
                                           {"role", role_of(*me)}}));
        if (opponent) facts.set("laneOpponent", player_id(*opponent));
    }

    const CoachLiveContext& context_;
    const LiveMatch& match_;
    const OwnState& own_;
    const std::string_view team_;
    // A view into the match's own list, not a copy.
    const std::span<const LivePlayer> players_;
    const Whereabouts places_;
    // Empty when it can't be told which turrets stand, which is different from a set in which none
    // does.
    const std::optional<StandingTurrets> turrets_;
    const ObjectiveTimerSet timers_;
    // The one member that changes after its initialisation, and only in find_self.
    PlayerFactInputs in_;
};

}

Json build_live_match_facts(const CoachLiveContext& context, std::uint64_t captured_at_ms, std::uint64_t now_ms) {
    return MatchFacts(context, now_ms).build(captured_at_ms);
}

// The number is the player's place in the match, so place 7 gives "p7" and player_with_id looks up
// place 7 again. The two must change together.
std::string player_id(const LivePlayer& player) { return fmt::format("p{}", player.place); }

// A word without the leading "p" gives null before any parsing.
const LivePlayer* player_with_id(const LiveMatch& match, std::string_view id) {
    return id.starts_with('p') ? match.at(parse_u64(id.substr(1))) : nullptr;
}

}
