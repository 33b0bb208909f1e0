/*
 * Gives each lane tower one key and one number, and builds and checks the events for its lost
 * plates. Tower names from the game and written keys are both turned into a TowerIdentity, so they
 * can be compared directly. Event ids are derived from that identity and the plates left, which
 * lets plate_event_tower work out the id again and refuse an event whose fields contradict each
 * other or whose proof is too weak.
 */
#include "coach/facts/tower_keys.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/game/structures.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view plate_event_name = "QuestTurretPlateObserved";
// The order in these three lists makes up index(), and with it the ids of the plate events;
// reordering them would change both.
constexpr std::array<std::string_view, 2> teams = {"ORDER", "CHAOS"};
constexpr std::array<std::string_view, 3> lanes = {"top", "mid", "bot"};
constexpr std::array<std::string_view, 3> tiers = {"outer", "inner", "inhibitor"};

// A name that isn't in the list gives the list's size, so index() has a meaning only for names
// that are.
template <std::size_t size>
int place_in(const std::array<std::string_view, size>& names, std::string_view name) {
    return static_cast<int>(std::ranges::find(names, name) - names.begin());
}

std::optional<TowerIdentity> turret_of_name(std::string_view name) {
    const auto parts = split(name, '_');
    // In the short form nothing may follow; other buildings have names that begin like a tower's.
    const bool is_short =
        parts.size() > 1 && parts[1].size() > 1 && is_ascii_digit(static_cast<unsigned char>(parts[1][1]));
    // Turret_T1_C_05_A splits into five parts with "A" as the last and goes on to the parser; with
    // another ending or a sixth part it is refused.
    if (is_short && (parts.size() != 5 || parts[4] != "A")) return {};
    const auto turret = parse_structure_name(name, false);
    if (!turret || turret->tier == "nexus") return {};
    // Puts the parser's words into those of the keys; its "base" tier is called "inhibitor" here.
    return TowerIdentity{.team = turret->team,
                         .lane = turret->lane == "TOP"   ? "top"
                                 : turret->lane == "MID" ? "mid"
                                                         : "bot",
                         .tier = turret->tier == "base" ? "inhibitor" : turret->tier};
}

// The count on the minimap was read often and clearly enough.
bool is_stable_decrease(const Json& proof) {
    // A missing number counts as 0 and so fails the test.
    return proof["stableFrames"].as_u64().value_or(0) >= fewest_plate_frames &&
           proof["observedDurationMs"].as_u64().value_or(0) >= shortest_plate_span_ms && is_clear_plate_reading(proof);
}

}

std::string TowerIdentity::key() const { return fmt::format("{}:{}:{}", team, lane, tier); }

int TowerIdentity::index() const {
    // CHAOS:mid:inner gives 9 + 3 + 1 = 13; the last one, CHAOS:bot:inhibitor, gives 9 + 6 + 2 =
    // 17.
    return 9 * place_in(teams, team) + 3 * place_in(lanes, lane) + place_in(tiers, tier);
}

// Compares with the keys of all 18 towers. The views in the result point to the constant names
// above, so they stay good after the given key is gone.
std::optional<TowerIdentity> parse_tower_key(std::string_view key) {
    for (std::string_view team : teams)
        for (std::string_view lane : lanes)
            for (std::string_view tier : tiers)
                if (const TowerIdentity tower{team, lane, tier}; tower.key() == key) return tower;
    return {};
}

std::optional<TowerIdentity> turret_kill_tower(const Json& event) {
    return turret_of_name(json_first_string(event, {"TurretKilled", "TurretName", "turretName"}));
}

std::int64_t plate_event_id(const TowerIdentity& tower, std::int64_t remaining) {
    // The last digit is for the plates left, so remaining must stay below 10 or it would run into
    // the next tower's ids. CHAOS:mid:inner with 3 left gives -9000000000133.
    return -9'000'000'000'000 - (10 * tower.index() + remaining);
}

Json build_plate_event(const TowerIdentity& tower, std::int64_t remaining, double game_time, const Json& proof) {
    return Json::object({{"EventName", plate_event_name},
                         {"EventID", plate_event_id(tower, remaining)},
                         {"EventTime", game_time},
                         {"TargetLane", tower.lane},
                         {"TowerKind", "plate"},
                         {"towerKey", tower.key()},
                         {"ownerTeam", tower.team},
                         {"remainingAfter", remaining},
                         {"proof", proof}});
}

// Used both for a fresh sample and for the proof inside an event, so a commit based on a believed
// sample also passes the later check.
bool is_clear_plate_reading(const Json& reading) {
    constexpr double lowest_score = 0.62, highest_score = 1, lowest_margin = 0.035;
    const double score = reading["templateScore"].as_f64().value_or(0);
    return score >= lowest_score && score <= highest_score &&
           reading["templateMargin"].as_f64().value_or(0) >= lowest_margin;
}

std::optional<TowerIdentity> plate_event_tower(const Json& event) {
    constexpr std::int64_t most_remaining = 4;
    const auto tower = parse_tower_key(text_of(event["towerKey"]));
    const auto remaining = event["remainingAfter"].as_i64();
    // The team, lane and id could be derived from the key; an event in which one of them differs
    // is refused.
    if (text_of(event["EventName"]) != plate_event_name || !tower || !remaining || *remaining < 0 ||
        *remaining > most_remaining || text_of(event["ownerTeam"]) != tower->team ||
        text_of(event["TargetLane"]) != tower->lane || event["EventID"].as_i64() != plate_event_id(*tower, *remaining))
        return {};
    const Json& proof = event["proof"];
    const std::string_view confirmation = text_of(proof["confirmation"]);
    // A counter proves a loss only while at least one plate is left. For 0 it takes the fall of
    // the turret, whose name must give the same tower as the key.
    const bool is_proven = confirmation == "official_turret_destroyed"
                               ? turret_of_name(text_of(proof["turretName"])) == tower
                           : confirmation == "stable_counter_decrease" ? *remaining > 0 && is_stable_decrease(proof)
                                                                       : false;
    return is_proven ? tower : std::nullopt;
}

}
