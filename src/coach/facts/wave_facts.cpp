/*
 * Works out for the top, middle and bottom lane where the waves meet, how old that knowledge is
 * and where it comes from. Each lane starts from the minimap's reading. Early in the match the
 * middle lane also gets the contact seen on the screen. If the minimap shows the own minions alone
 * there, that contact, or else the place of the opposing laner, replaces the position. Ages are
 * handed down from step to step, so that a derived position never looks fresher than the minimap
 * reading it started from.
 */
#include "coach/facts/wave_facts.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_projection.hpp"
#include "base/game/laning.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/evidence/visual_evidence.hpp"
#include "services/sidecar/screen_wave_contact.hpp"

namespace tarnivel::coach {

namespace {

using evidence::unit_fraction;

constexpr double minions_march = 90;  // game seconds

// The minions that meet in a lane
class Waves {
public:
    Waves(const TickView& tick, const Json& evidence, bool is_usable)
        : tick_(tick), evidence_(evidence), is_usable_(is_usable), team_(team_label(tick.match.own_team)) {
        // The time of generation goes before that of observation. A time after now leaves the age
        // unset, as the unsigned difference would wrap around; then no lane counts as observed and
        // no contact is added.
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
        // Two delays add up: evidence 600 ms old about a frame that was 900 ms old by then makes
        // 1500 ms. Without one of them the age is unknown.
        const auto age = evidence_age_ms_ && reading.frame_age_ms
                             ? std::optional(*evidence_age_ms_ + *reading.frame_age_ms)
                             : std::nullopt;
        // A one-sided wave has no meeting point that was seen, so it doesn't count as observed
        // however fresh it is. An age of exactly 6000 ms still does.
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
        // Comes last, because it may overwrite the meeting point, push, age and source of the
        // position set above.
        if (lane == "mid" && age && is_usable_ && is_early()) add_contact(facts, sample, *age, is_one_sided);
        return facts;
    }

    // Later in the match the middle lane is fought over by more than its two players.
    bool is_early() const {
        // The lower bound also keeps the time since the minions' march from being negative in
        // contact_held_ms.
        return tick_.game_time >= minions_march && tick_.game_time <= laning_ends && tick_.match.map == GameMap::rift;
    }

    // Where the minimap shows the own minions alone, the screen or the opponent tells where the others are.
    void add_contact(Json& facts, const Json& sample, std::uint64_t age_ms, bool is_one_sided) const {
        // The contact is reported even if the minimap shows both sides; the wave is moved only if
        // it shows one.
        const auto contact = screen_contact(age_ms);
        if (contact) {
            facts.set("contact", contact->at);
            facts.set("contactAgeMs", contact->age_ms);
        }
        if (!is_one_sided) return;
        // A contact that doesn't fit the own front isn't used to place the wave, but the opponent
        // may still do so below.
        if (contact && sidecar::wave_front_agrees(sample, contact->at)) {
            place_wave(facts, *contact, "screen_contact");
            facts.set("screenContactHeldMs", contact_held_ms());
            return;
        }
        constexpr double near_base = 0.2;
        const auto front = unit_fraction(sample["ally_front"]);
        // The opponent is asked only for ORDER, and only while the own front is known and below
        // 0.2; a front at 0.2 is already too far.
        if (team_ != "ORDER" || !front || *front >= near_base || counts_speak_against_it()) return;
        if (const auto opponent = opponent_contact(age_ms)) place_wave(facts, *opponent, "opponent_laner");
    }

    // Leaves "source" and "waveAt" as the minimap's reading gave them; "positionSource" tells
    // where the new position is from.
    static void place_wave(Json& facts, const Contact& contact, std::string_view source) {
        facts.set("positionSource", source);
        facts.set("ageMs", contact.age_ms);
        facts.set("meet", contact.at);
        facts.set("push", push_class(contact.at));
    }

    // Gives the larger of the time since capture and the given age: captured 300 ms ago with an
    // age of 500 ms makes 500. None if the time is missing or lies after now.
    std::optional<std::uint64_t> since_capture(std::string_view otherwise, std::uint64_t age_ms) const {
        const Json* captured = first_member(evidence_, {"sourceCapturedAtMs", otherwise});
        const auto time = captured ? captured->as_u64() : std::nullopt;
        return time && *time <= tick_.now_ms ? std::optional(std::max(tick_.now_ms - *time, age_ms)) : std::nullopt;
    }

    // The progress is told from ORDER's side, so 0.3 becomes 0.7 for the other team. As the age is
    // at least that of the minimap's reading, a reading older than 750 ms rules out the contact as
    // well.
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
        // The contact can't have lasted longer than the minions have been marching, and no more
        // than 20 seconds are reported. A missing value counts as 0.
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
        // All of this must hold, and anything missing makes it false, which leaves the opponent's
        // place usable. Corners that can't be read count as 0, and a box without width or height
        // is refused. Averages of 0.45 and 0.52 are 0.07 apart and so count as together.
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
        // His place says something about the wave only if the player is in the middle lane too and
        // the opponent is alive.
        if (!age || *age > longest_age_ms || !me || me->role != MatchRole::mid || !opponent || opponent->dead != false)
            return {};
        const auto at = place_on_map(*opponent);
        const auto progress = at ? mid_lane_progress(*at) : std::nullopt;
        // An opponent at 0.3 puts the wave at 0.191; one at 0.05 puts it at 0 rather than below.
        // The progress isn't turned round for CHAOS here, as add_contact asks for ORDER alone.
        return progress ? std::optional(Contact{std::max(*progress - behind, 0.0), *age}) : std::nullopt;
    }

    // None where two icons could be his.
    std::optional<MapPoint> place_on_map(const LivePlayer& enemy) const {
        const Json* icons = evidence::minimap_positions_array(evidence_);
        std::optional<MapPoint> found;
        for (const Json& icon : icons ? icons->items() : std::span<const Json>()) {
            if (text_of(icon["team"]) != "enemy" || !enemy.is_champion(icon_champion_key(icon))) continue;
            const auto at = evidence::usable_minimap_position(icon);
            // Only icons with a usable position count, so one without doesn't make his place
            // doubtful.
            if (at && found) return {};
            if (at) found = at;
        }
        return found;
    }

    const TickView& tick_;
    const Json& evidence_;
    const bool is_usable_;
    const std::string_view team_;
    // Must stay below tick_, since members are initialised in the order they are declared.
    const std::optional<StandingTurrets> turrets_ = standing_turrets(tick_.match);
    std::optional<std::uint64_t> evidence_age_ms_;
};

}

Json wave_facts(const TickView& tick, const Json& evidence, bool is_usable) {
    return Waves(tick, evidence, is_usable).facts();
}

}
