#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_projection.hpp"
#include "base/game/laning.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/presence_readers.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/evidence/visual_evidence.hpp"
#include "services/sidecar/screen_wave_contact.hpp"

namespace tarnivel::coach {

namespace {

using evidence::unit_fraction;

constexpr double minions_march = 90;  // game seconds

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

// The minions that meet in a lane
class Waves {
public:
    Waves(const TickView& tick, const Json& evidence, bool is_usable)
        : tick_(tick), evidence_(evidence), is_usable_(is_usable), team_(team_label(tick.match.own_team)) {
        const Json* told = first_member(evidence, {"generatedAtMs"});
        const auto time = (told ? *told : evidence["observedAtMs"]).as_u64();
        if (time && *time <= tick.now_ms) evidence_age_ms_ = tick.now_ms - *time;
    }

    Json facts() const {
        Json lanes = Json::object();
        for (std::string_view lane : {"top", "mid", "bot"}) lanes.set(lane, lane_facts(lane));
        return lanes;
    }

private:
    struct Contact {
        double at;
        std::uint64_t age_ms;
    };

    Json lane_facts(std::string_view lane) const {
        constexpr std::uint64_t longest_age_ms = 6000;
        const LaneWaveReading reading = lane_wave_reading(evidence_, {lane, team_}, turrets_);
        const Json& sample = wave_sample(evidence_, {lane, team_});
        const bool is_one_sided = sidecar::is_ally_only_dots_wave(sample);
        const auto age = evidence_age_ms_ && reading.frame_age_ms
                             ? std::optional(*evidence_age_ms_ + *reading.frame_age_ms)
                             : std::nullopt;
        const bool is_observed = reading.is_available && !is_one_sided && age && *age <= longest_age_ms;
        const Json at = is_one_sided || reading.at == LaneWaveReading::At::none ? Json()
                        : reading.at == LaneWaveReading::At::ally_turret        ? Json("ally_turret")
                                                                                : Json("enemy_turret");
        Json facts = Json::object({{"meet", reading.meet},
                                   {"bothFronts", reading.both_fronts},
                                   {"source", reading.source},
                                   {"allyFront", sample["ally_front"]},
                                   {"enemyFront", sample["enemy_front"]},
                                   {"allyDots", sample["ally_dots"]},
                                   {"enemyDots", sample["enemy_dots"]},
                                   {"push", is_one_sided ? "unknown" : reading.push},
                                   {"waveAt", at},
                                   {"ageMs", age},
                                   {"positionSource", is_observed ? Json("observed") : Json()},
                                   {"turretHistory", turrets_.has_value()}});
        if (lane == "mid" && age && is_usable_ && is_early()) add_contact(facts, sample, *age, is_one_sided);
        return facts;
    }

    // Later in the match the middle lane is fought over by more than its two players.
    bool is_early() const {
        return tick_.game_time >= minions_march && tick_.game_time <= laning_ends && tick_.match.map == GameMap::rift;
    }

    // Where the minimap shows the own minions alone, the screen or the opponent tells where the others are.
    void add_contact(Json& facts, const Json& sample, std::uint64_t age_ms, bool is_one_sided) const {
        const auto contact = screen_contact(age_ms);
        if (contact) {
            facts.set("contact", contact->at);
            facts.set("contactAgeMs", contact->age_ms);
        }
        if (!is_one_sided) return;
        if (contact && sidecar::wave_front_agrees(sample, contact->at)) {
            place_wave(facts, *contact, "screen_contact");
            facts.set("screenContactHeldMs", contact_held_ms());
            return;
        }
        constexpr double near_base = 0.2;
        const auto front = unit_fraction(sample["ally_front"]);
        if (team_ != "ORDER" || !front || *front >= near_base || counts_speak_against_it()) return;
        if (const auto opponent = opponent_contact(age_ms)) place_wave(facts, *opponent, "opponent_laner");
    }

    static void place_wave(Json& facts, const Contact& contact, std::string_view source) {
        facts.set("positionSource", source);
        facts.set("ageMs", contact.age_ms);
        facts.set("meet", contact.at);
        facts.set("push", push_class(contact.at));
    }

    std::optional<std::uint64_t> since_capture(std::string_view otherwise, std::uint64_t age_ms) const {
        const Json* captured = first_member(evidence_, {"sourceCapturedAtMs", otherwise});
        const auto time = captured ? captured->as_u64() : std::nullopt;
        return time && *time <= tick_.now_ms ? std::optional(std::max(tick_.now_ms - *time, age_ms)) : std::nullopt;
    }

    std::optional<Contact> screen_contact(std::uint64_t age_ms) const {
        constexpr std::uint64_t longest_age_ms = 750;
        const auto progress = unit_fraction(evidence_["screenMidContactBlueProgress"]);
        const auto age = since_capture("capturedAtMs", age_ms);
        if (!progress || !age || *age > longest_age_ms) return {};
        return Contact{team_ == "ORDER" ? *progress : 1 - *progress, *age};
    }

    std::uint64_t contact_held_ms() const {
        constexpr std::uint64_t longest_ms = 20'000;
        const Json& held = evidence_["screenMidContactHeldMs"][team_ == "ORDER" ? "blue" : "red"];
        return std::min({held.as_u64().value_or(0), whole_ms(tick_.game_time - minions_march), longest_ms});
    }

    // The camera is there and counts minions of both sides at one place: then the wave isn't a new one.
    bool counts_speak_against_it() const {
        constexpr double together = 0.12;
        constexpr std::uint64_t longest_age_ms = 1500;
        const Json& box = evidence_["camera_view"]["camera_box_on_minimap"];
        const Json& minions = evidence_["lane_minion_counts"]["mid"];
        const auto corner = [&](std::size_t i) { return box[i].as_f64().value_or(0); };
        const auto ours = unit_fraction(minions["ally_progress_avg"]),
                   theirs = unit_fraction(minions["enemy_progress_avg"]);
        const auto age = minions["frame_age_ms"].as_u64();
        return evidence_["camera_view"]["camera_lane"].as_text() == "mid" && box.size() == 4 && corner(0) < corner(2) &&
               corner(1) < corner(3) && evidence_age_ms_ && age && *evidence_age_ms_ + *age <= longest_age_ms && ours &&
               theirs && std::abs(*ours - *theirs) <= together && minions["source"].as_text() == "ostrel_sidecar" &&
               minions["confidence"].as_f64().value_or(0) >= evidence::surely_seen &&
               minions["ally"].as_u64().value_or(0) > 0 && minions["enemy"].as_u64().value_or(0) > 0;
    }

    // The opponent stands a little behind his minions.
    std::optional<Contact> opponent_contact(std::uint64_t age_ms) const {
        constexpr std::uint64_t longest_age_ms = 6000;
        constexpr double behind = 0.109;
        const auto age = since_capture("observedAtMs", age_ms);
        const LivePlayer *me = tick_.match.me(), *opponent = tick_.match.lane_opponent();
        if (!age || *age > longest_age_ms || !me || me->role != MatchRole::mid || !opponent || opponent->dead != false)
            return {};
        const auto at = place_on_map(*opponent);
        const auto progress = at ? mid_lane_progress(*at) : std::nullopt;
        return progress ? std::optional(Contact{std::max(*progress - behind, 0.0), *age}) : std::nullopt;
    }

    // None where two icons could be his.
    std::optional<MapPoint> place_on_map(const LivePlayer& enemy) const {
        const Json* icons = evidence::minimap_positions_array(evidence_);
        std::optional<MapPoint> found;
        for (const Json& icon : icons ? icons->items() : std::span<const Json>()) {
            if (text_of(icon["team"]) != "enemy" || !enemy.is_champion(icon_champion_key(icon))) continue;
            const auto at = evidence::usable_minimap_position(icon);
            if (at && found) return {};
            if (at) found = at;
        }
        return found;
    }

    const TickView& tick_;
    const Json& evidence_;
    const bool is_usable_;
    const std::string_view team_;
    const std::optional<StandingTurrets> turrets_ = standing_turrets(tick_.match);
    std::optional<std::uint64_t> evidence_age_ms_;
};

// The player and his team
class Allies {
public:
    Allies(const SightingsMemory& memory, const TickView& tick, const Json& evidence)
        : memory_(memory), tick_(tick), team_(team_label(tick.match.own_team)), evidence_(evidence) {}

    void add_to(Json& facts) const {
        Json positions = Json::object();
        for (const LivePlayer& player : tick_.match.allies()) {
            const auto track = memory_.allies.find(player.champion);
            const ObservedTrack* seen = track == memory_.allies.end() ? nullptr : &track->second;
            const auto at = seen ? tracked_position_estimate(*seen, tick_.game_time) : std::nullopt;
            if (seen && &player == tick_.match.me()) add_self(facts, *seen, at);
            if (player.role == MatchRole::unknown) continue;
            const std::string_view label = match_role_label(player.role);
            positions.set(label, positions.contains(label) ? Json() : position_of(player, at));
            if (player.role != MatchRole::jungle) facts.member("allies").set(label, state_of(player, label, at));
        }
        facts.set("allyPositions", std::move(positions));
    }

private:
    static Json point(MapPoint at) { return Json::object({{"x", at.x}, {"y", at.y}}); }

    void add_self(Json& facts, const ObservedTrack& seen, const std::optional<TrackedPosition>& at) const {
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

    static Json position_of(const LivePlayer& player, const std::optional<TrackedPosition>& at) {
        Json position = at ? point(at->at) : Json::object();
        if (at) position.set("ageS", at->age);
        position.set("dead", player.dead);
        return position;
    }

    bool is_home(MapPoint at) const { return is_at_fountain(at, team_); }

    // Of an ally whose icon others hide, as far as the place where it must be tells
    std::optional<bool> is_home_by_presence(const LivePlayer& player) const {
        const Json* positions = matching_status_presence(evidence_);
        const Json* icon = positions ? only_icon_of(player, *positions) : nullptr;
        const auto at = icon && (*icon)["team"].as_text() == "ally"
                            ? evidence::official_roster_binding(*icon, evidence_)
                            : std::nullopt;
        const double radius = icon ? estimated_position_radius(*icon) : 0;
        if (!at || !std::isfinite(radius)) return {};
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
            state.set("expiresAtMs", tick_.now_ms + whole_ms(std::max(holds - at->age, 0.0)));
        } else if (const auto home = is_home_by_presence(player)) {
            state.set("home", *home);
            state.set("expiresAtMs", tick_.now_ms + 1);
        }
        const Json& portrait = evidence_["champion_state"]["ally"][label];
        for (const auto& [key, told] : {std::pair("healthPct", "health"), {"resourcePct", "resource"}}) {
            const auto part = unit_fraction(portrait[key]);
            if (!part) continue;
            state.set(told, *part * 100);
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
    if (memory.game_key != tick.game_key) return Json::object();
    Json facts = Json::object({{"enemyJungler", jungler_facts(memory, tick.game_time)}, {"allies", Json::object()}});
    Json view = battlefield_view(memory, tick.match, tick.game_time);
    if (view.is_null()) return facts;
    facts.set("battlefield", std::move(view));
    facts.set("minimapFrameTime", memory.sees_the_map_at(tick.game_time) ? Json(memory.frame_time) : Json());

    // A map on a panel shows no more than allies and waves.
    const bool is_panel = evidence::parse_minimap_position_receipt(evidence).has_value();
    const bool is_usable = !is_panel && evidence::evidence_hp_ratio_fresh(evidence, tick.now_ms);
    const bool shows_waves = is_panel
                                 ? minimap_receipt_positions(evidence, tick.game_key, tick.now_ms) &&
                                       evidence["minimap_waves"]["frame_scope"].as_text() == "verified_panel_minimap"
                                 : !evidence.is_null();
    if (shows_waves) facts.set("laneWaves", Waves(tick, evidence, is_usable).facts());
    static const Json nothing;
    Allies(memory, tick, is_usable ? evidence : nothing).add_to(facts);
    return facts;
}

}
