/*
 * Puts together what reminders may ask about the map, from the remembered sightings, the current
 * tick and the visual evidence. build_battlefield_facts checks that the memory belongs to this
 * match, adds the jungler and the battlefield view, and then decides how far the evidence can be
 * used. Waves and allies have separate conditions: remembered tracks still place the allies when
 * the evidence is turned down, while icons and portraits then say nothing.
 */
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/presence_readers.hpp"
#include "coach/facts/wave_facts.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

using evidence::unit_fraction;

// All of this comes from memory and may be old; observationCurrent tells whether the map is seen
// at this time. Before the first sighting "last" is null.
Json jungler_facts(const SightingsMemory& memory, double game_time) {
    const auto& jungler = memory.jungler;
    Json areas = Json::object(), sequences = Json::object();
    for (const auto& [side, sighting] : jungler.last_by_side) areas.set(side, sighting_json(sighting));
    for (const auto& [side, sequence] : jungler.sequence_by_side) sequences.set(side, sequence);
    return Json::object({{"last", jungler.last ? sighting_json(*jungler.last) : Json()},
                         {"areas", std::move(areas)},
                         {"areaSequences", std::move(sequences)},
                         {"seenSequence", jungler.sequence},
                         {"dead", jungler.dead},
                         {"revivedAt", jungler.revived_at},
                         {"observationCurrent", memory.sees_the_map_at(game_time)}});
}

// The player and his team
class Allies {
public:
    // Keeps references to all three arguments, so they must outlive it.
    Allies(const SightingsMemory& memory, const TickView& tick, const Json& evidence)
        : memory_(memory), tick_(tick), team_(team_label(tick.match.own_team)), evidence_(evidence) {}

    // Expects facts to hold an "allies" object already, which the states are put into.
    void add_to(Json& facts) const {
        Json positions = Json::object();
        for (const LivePlayer& player : tick_.match.allies()) {
            const auto track = memory_.allies.find(player.champion);
            const ObservedTrack* seen = track == memory_.allies.end() ? nullptr : &track->second;
            const auto at = seen ? tracked_position_estimate(*seen, tick_.game_time) : std::nullopt;
            // The player is recognized by address, not by champion. This comes before the check of
            // the role, so his own position is told even when his role is unknown.
            if (seen && &player == tick_.match.me()) add_self(facts, *seen, at);
            if (player.role == MatchRole::unknown) continue;
            const std::string_view label = match_role_label(player.role);
            // When two allies claim one role, null is set, as the label no longer tells whose
            // position it would be.
            positions.set(label, positions.contains(label) ? Json() : position_of(player, at));
            if (player.role != MatchRole::jungle) facts.member("allies").set(label, state_of(player, label, at));
        }
        facts.set("allyPositions", std::move(positions));
    }

private:
    static Json point(MapPoint at) { return Json::object({{"x", at.x}, {"y", at.y}}); }

    void add_self(Json& facts, const ObservedTrack& seen, const std::optional<TrackedPosition>& at) const {
        // Three positions with different demands: the observed one is the raw last point and at
        // most 5 seconds old, selfPosition is whatever the track's estimate gives, and the one for
        // arrivals may be up to 20 seconds old.
        constexpr double just_seen = 5, longest_age = 20;
        const double age = tick_.game_time - seen.last.time;
        if (age >= 0 && age <= just_seen) facts.set("selfObservedPosition", point(seen.last.at)).set("ageSec", age);
        if (at) facts.set("selfPosition", point(at->at));
        const auto arrival = arrival_position_estimate(seen, tick_.game_time);
        if (!arrival || arrival->age > longest_age) return;
        Json& told = facts.set("selfArrivalPosition", point(arrival->at));
        told.set("ageSec", arrival->age);
        told.set("estimated", arrival->is_estimated);
    }

    // Without a place the object still tells whether he is dead.
    static Json position_of(const LivePlayer& player, const std::optional<TrackedPosition>& at) {
        Json position = at ? point(at->at) : Json::object();
        if (at) position.set("ageS", at->age);
        position.set("dead", player.dead);
        return position;
    }

    bool is_home(MapPoint at) const { return is_at_fountain(at, team_); }

    // Of an ally whose icon others hide, as far as the place where it must be tells
    std::optional<bool> is_home_by_presence(const LivePlayer& player) const {
        // Every step may fail, and then there is no answer: the icon must be the only one of this
        // player, belong to an ally, be bound to the roster and have a finite radius.
        const Json* positions = matching_status_presence(evidence_);
        const Json* icon = positions ? only_icon_of(player, *positions) : nullptr;
        const auto at = icon && (*icon)["team"].as_text() == "ally"
                            ? evidence::official_roster_binding(*icon, evidence_)
                            : std::nullopt;
        const double radius = icon ? estimated_position_radius(*icon) : 0;
        if (!at || !std::isfinite(radius)) return {};
        // Home lies towards low coordinates for ORDER and towards high ones otherwise. For ORDER,
        // an icon at 2,000/2,000 with a radius of 500 is tested at 1,500/1,500 and at 2,500/2,500.
        // Only if both points agree is the answer certain; if the edge of the fountain lies
        // between them, nothing is said.
        const double towards_home = team_ == "ORDER" ? -radius : radius;
        const bool may_be = is_home({at->x + towards_home, at->y + towards_home}),
                   must_be = is_home({at->x - towards_home, at->y - towards_home});
        return may_be == must_be ? std::optional(must_be) : std::nullopt;
    }

    // How he is, and until when that can be relied on
    Json state_of(const LivePlayer& player, std::string_view label, const std::optional<TrackedPosition>& at) const {
        constexpr double holds = 5;
        Json state = Json::object();
        if (at) {
            state.set("home", is_home(at->at));
            // A place 3 seconds old can be relied on for 2 more; an older one than 5 expires right
            // now.
            state.set("expiresAtMs", tick_.now_ms + whole_ms(std::max(holds - at->age, 0.0)));
        } else if (const auto home = is_home_by_presence(player)) {
            state.set("home", *home);
            // Read from this evidence alone, so it holds for this moment and not for a later one.
            state.set("expiresAtMs", tick_.now_ms + 1);
        }
        const Json& portrait = evidence_["champion_state"]["ally"][label];
        for (const auto& [key, told] : {std::pair("healthPct", "health"), {"resourcePct", "resource"}}) {
            // A portrait value that isn't a proper fraction is left out rather than told as zero;
            // 0.35 is told as 35.
            const auto part = unit_fraction(portrait[key]);
            if (!part) continue;
            state.set(told, *part * 100);
            // An expiry that came with the place is kept, so health and resource then share it.
            if (!state.contains("expiresAtMs")) state.set("expiresAtMs", tick_.now_ms + 1);
        }
        return state;
    }

    const SightingsMemory& memory_;
    const TickView& tick_;
    const std::string_view team_;
    const Json& evidence_;
};

}

Json build_battlefield_facts(const SightingsMemory& memory, const TickView& tick, const Json& evidence) {
    // Sightings of another match would place the wrong players, so nothing at all is told.
    if (memory.game_key != tick.game_key) return Json::object();
    Json facts = Json::object({{"enemyJungler", jungler_facts(memory, tick.game_time)}, {"allies", Json::object()}});
    Json view = battlefield_view(memory, tick.match, tick.game_time);
    // The view is null without the own team. The jungler's facts and an empty "allies" are still
    // returned.
    if (view.is_null()) return facts;
    facts.set("battlefield", std::move(view));
    facts.set("minimapFrameTime", memory.sees_the_map_at(tick.game_time) ? Json(memory.frame_time) : Json());

    // A map on a panel shows no more than allies and waves.
    const bool is_panel = evidence::parse_minimap_position_receipt(evidence).has_value();
    const bool is_usable = !is_panel && evidence::evidence_hp_ratio_fresh(evidence, tick.now_ms);
    // A panel needs accepted positions for this very game and a verified frame. Otherwise any
    // evidence will do, even when it isn't fresh; wave_facts is told about that by is_usable.
    const bool shows_waves = is_panel
                                 ? minimap_receipt_positions(evidence, tick.game_key, tick.now_ms) &&
                                       evidence["minimap_waves"]["frame_scope"].as_text() == "verified_panel_minimap"
                                 : !evidence.is_null();
    if (shows_waves) facts.set("laneWaves", wave_facts(tick, evidence, is_usable));
    // Static because Allies keeps a reference to it. With null evidence the allies are described
    // by their tracks alone.
    static const Json nothing;
    Allies(memory, tick, is_usable ? evidence : nothing).add_to(facts);
    return facts;
}

}
