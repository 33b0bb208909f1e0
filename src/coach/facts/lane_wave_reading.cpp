/*
 * Turns the minimap's sample of a lane into a reading, or into a single code that tells why there
 * is none. A usable meeting point is classed by push_class and then compared with the first turret
 * still standing on each side. Those come from standing_turrets, which the caller runs beforehand
 * on the match's events. The turret table counts from the lower left base but the sample from the
 * player's own, so turret places are turned around for CHAOS.
 */
#include "coach/facts/lane_wave_reading.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

using evidence::unit_fraction;

constexpr std::string_view tiers[] = {"outer", "inner", "base"};

// How far along the lane each tier stands, seen from the lower left base
struct TurretProgress {
    std::string_view lane, name;
    // In the order of tiers, which first_turret relies on when it uses one index for both.
    double order[3], chaos[3];
};
constexpr TurretProgress turret_progress[] = {
    {"top", "TOP", {0.339, 0.133, 0}, {0.661, 0.86, 1}},
    {"mid", "MID", {0.327, 0.168, 0}, {0.675, 0.836, 1}},
    {"bot", "BOT", {0.341, 0.144, 0}, {0.668, 0.871, 1}},
};

struct Turret {
    double progress;
    std::string_view tier;
};
// The first turret of a team that a wave runs into, seen from the player's base
std::optional<Turret> first_turret(const StandingTurrets& turrets, const LaneOfTeam& lane, std::string_view owner) {
    const auto places = std::ranges::find(turret_progress, lane.lane, &TurretProgress::lane);
    if (places == std::end(turret_progress)) return {};
    // Outer to base is the order in which a wave coming from the middle meets them, so the first
    // one that stands is the one it runs into.
    for (std::size_t i = 0; i < std::size(tiers); ++i) {
        if (!turrets.contains({owner, places->name, tiers[i]})) continue;
        const double progress = (owner == "ORDER" ? places->order : places->chaos)[i];
        constexpr std::string_view names[] = {"OUTER_TURRET", "INNER_TURRET", "BASE_TURRET"};
        // For a CHAOS player, the own outer turret on top turns from 0.661 into 0.339.
        return Turret{lane.team == "ORDER" ? progress : 1 - progress, names[i]};
    }
    return {};
}

// Needs reading.meet to be set. With both outer turrets standing in mid, ORDER is at the enemy's
// from 0.615 on and at its own up to 0.387; in between, the reading keeps At::none. A wave past
// the turret still counts as being at it.
void place_at_turret(LaneWaveReading& reading, const LaneOfTeam& lane, const StandingTurrets& turrets) {
    constexpr double reach = 0.06;
    const std::string_view enemy = lane.team == "ORDER" ? "CHAOS" : "ORDER";
    const auto theirs = first_turret(turrets, lane, enemy), own = first_turret(turrets, lane, lane.team);
    if (theirs && *reading.meet >= theirs->progress - reach) {
        reading.at = LaneWaveReading::At::enemy_turret;
        reading.turret = theirs->tier;
    } else if (own && *reading.meet <= own->progress + reach) {
        reading.at = LaneWaveReading::At::ally_turret;
        reading.turret = own->tier;
    }
}

// A lone front so near to its own base is that of a new wave, which says nothing of where the last one is.
bool is_only_new_wave(const Json& sample) {
    constexpr double near_base = 0.2;
    const Json &ally = sample["ally_front"], &enemy = sample["enemy_front"];
    if (ally.is_null() == enemy.is_null()) return false;
    // The fallbacks 1 and 0 let an unreadable front fail the test. A lone ally front at 0.1 is a
    // new wave, and so is a lone enemy front at 0.9.
    if (enemy.is_null()) return unit_fraction(ally).value_or(1) < near_base;
    return unit_fraction(enemy).value_or(0) >= 1 - near_base;
}

}

std::optional<StandingTurrets> standing_turrets(const LiveMatch& match) {
    // No result means that the turrets are unknown, whereas an empty set would mean that all have
    // fallen.
    if (!match.tells_events) return {};
    StandingTurrets standing;
    // Starts with all 18 standing. The set holds views of constant names only, so it may outlive
    // the match.
    for (std::string_view team : {"ORDER", "CHAOS"})
        for (const TurretProgress& lane : turret_progress)
            for (std::string_view tier : tiers) standing.emplace(team, lane.name, tier);
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::turret_killed) continue;
        // A kill that can't be placed leaves each remaining turret in doubt, so the whole set is
        // given up.
        if (!event.building) return {};
        standing.erase({event.building->team, event.building->lane, event.building->tier});
    }
    return standing;
}

LaneWaveReading lane_wave_reading(const Json& evidence, const LaneOfTeam& lane,
                                  const std::optional<StandingTurrets>& turrets) {
    constexpr std::uint64_t stale_after_ms = 6000;
    const Json& waves = evidence["minimap_waves"];
    LaneWaveReading reading;
    // Keeps what was read so far, such as the age or the meeting point; is_available is still
    // false, so callers must check it first.
    const auto because = [&](std::string_view code) {
        reading.codes = {code};
        return reading;
    };
    if (waves["available"].as_bool() == true) reading.frame_age_ms = waves["frame_age_ms"].as_u64();
    if (!reading.frame_age_ms) return because("lane_wave_unavailable");
    if (*reading.frame_age_ms > stale_after_ms) return because("lane_wave_stale");

    const Json& sample = wave_sample(evidence, lane);
    // A view into the evidence, which therefore has to outlive the reading.
    if (sample["source"].is_text()) reading.source = text_of(sample["source"]);
    reading.meet = unit_fraction(sample["meet"]);
    // A null meeting point means that nothing was observed; one that is there but isn't a usable
    // fraction gets the next code.
    if (!one_of(reading.source, {"laners", "dots"}) || sample["meet"].is_null()) return because("lane_wave_unobserved");
    if (!reading.meet) return because("minimap_meet_unavailable");
    if (is_only_new_wave(sample)) return because("only_new_wave_near_own_base");
    reading.both_fronts = unit_fraction(sample["ally_front"]) && unit_fraction(sample["enemy_front"]);
    reading.is_available = true;
    reading.push = push_class(*reading.meet);
    // Missing turret history doesn't make the reading unavailable; the code only notes what it
    // lacks.
    if (turrets)
        place_at_turret(reading, lane, *turrets);
    else
        reading.codes = {"lane_structure_history_unavailable"};
    return reading;
}

// The limits belong to the outer classes: 0.55 is already "ally" and 0.45 "enemy".
std::string_view push_class(double progress) { return progress >= 0.55 ? "ally" : progress <= 0.45 ? "enemy" : "even"; }

const Json& wave_sample(const Json& evidence, const LaneOfTeam& lane) {
    return evidence["minimap_waves"]["by_side"][lane.team == "CHAOS" ? "red" : "blue"][lane.lane];
}

}
