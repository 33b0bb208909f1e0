/*
 * Answers questions about finished records and match events, and picks out those that matter to a
 * task; nothing is kept between calls. The flags and types it reads are those that the rules put
 * into a record and its evidence. The checks build on each other: a kill is dropped from a task's
 * items when support_objective_events finds a great monster lost close to it in time.
 */
#include "coach/facts/event_evidence.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "coach/facts/domain_events.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kill_participated = "champion_kill_participated";

// The record says it itself, or its evidence does.
std::string_view own_or_evidence(const Json& domain_event, Keys keys) {
    const std::string_view own = json_first_string(domain_event, keys);
    return own.empty() ? json_first_string(domain_event["evidence"], keys) : own;
}

// What an event of the game is to the team whose player did it; empty for all others
std::string_view benefit_type(std::string_view event_name) {
    if (one_of(event_name, {"CounterJungleCamp", "CounterJungleGroup", "QuestCounterJungle"})) return "counter_jungle";
    if (one_of(event_name, {"ChampionKill", "QuestSyntheticChampionKill"})) return "ally_kill";
    // Names are compared whole, and the same thing has several spellings, such as TurretKill and
    // TurretKilled. One not listed gives an empty type and is passed over by
    // counter_jungle_events.
    const bool is_objective =
        one_of(event_name, {"BaronKill", "HordeKill", "DragonKill", "HeraldKill", "TurretKill", "InhibKilled",
                            "VoidgrubKill", "TurretKilled", "InhibitorKill", "RiftHeraldKill", "VoidMonsterKill"});
    return is_objective ? "ally_objective_or_structure" : "";
}

}

bool is_kill_with_player(const Json& domain_event) {
    return domain_event_type(domain_event) == kill_participated &&
           domain_event["evidence"]["playerParticipated"].as_bool() == true;
}

bool is_inferred_kill(const Json& domain_event) {
    return text_of(domain_event["evidence"]["rawEventName"]) == "QuestSyntheticChampionKill";
}

bool is_own_tower(const Json& domain_event) {
    return domain_event_type(domain_event) == "tower_taken" && domain_event["evidence"]["allyTower"].as_bool() == true;
}

std::string_view event_tower_kind(const Json& domain_event) {
    const std::string_view kind = own_or_evidence(domain_event, {"towerKind", "tower_kind"});
    return kind.empty() ? "tower" : kind;
}

std::string_view event_objective_type(const Json& domain_event) {
    return own_or_evidence(domain_event, {"objectiveType", "objective_type"});
}

bool is_great_monster(std::string_view objective_type) {
    return one_of(objective_type, {"grubs", "baron", "dragon", "rift_herald"});
}

std::vector<Json> counter_jungle_events(const LiveMatch& match, double time, double window) {
    constexpr std::size_t most = 4;
    std::vector<Json> found;
    for (const LiveEvent& each : match.events) {
        // These are the first four in the order of the match's list, not the four nearest in time.
        if (found.size() == most) break;
        // Counts both ways, ends included: 600 with a window of 30 covers 570 to 630.
        if (std::abs(each.time - time) > window) continue;
        const Json& event = *each.record;
        const std::string_view name = text_of(event["EventName"]), type = benefit_type(name);
        const LivePlayer* killer = match.at(each.killer);
        // Counter-jungling passes whoever did it. The other types need a killer who is known and
        // an ally, so a turret that fell to no player is left out.
        if (type.empty() || (type != "counter_jungle" && !(killer && match.is_ally(*killer)))) continue;
        found.push_back(
            Json::object({{"type", type},
                          {"sourceEventName", name},
                          {"sourceEventId", json_first_string(event, {"EventID", "eventId", "event_id", "id"})},
                          {"gameTimeSec", each.time}}));
    }
    return found;
}

std::vector<Json> enemy_jungler_kill_events(std::span<const Json> domain_events) {
    std::vector<Json> kills;
    for (const Json& event : domain_events) {
        if (!is_kill_with_player(event) || text_of(event["evidence"]["targetRole"]) != "JUNGLE") continue;
        Json& kill = kills.emplace_back(event);
        // Replaces only the record's own points; those inside its "domain" member stay as they
        // were.
        kill.set("points", 2);
        kill.set("label", "击杀/参与击杀敌方打野");
    }
    return kills;
}

bool deaths_accounted_by_events(std::span<const Json> domain_events, const LiveMatch& match) {
    const LivePlayer* me = match.me();
    if (!match.tells_events || !me || !me->scores.deaths) return false;
    const auto told = std::ranges::count(domain_events, "player_death", domain_event_type);
    // The numbers must be equal: 3 deaths on the scoreboard with 3 told is true, with 2 told
    // false. One inferred kill is enough for a no, since it shows that the game left something
    // out.
    return *me->scores.deaths == static_cast<std::uint64_t>(told) &&
           std::ranges::none_of(domain_events, is_inferred_kill);
}

bool support_objective_events(std::span<const Json> domain_events, double time, double window) {
    return std::ranges::any_of(domain_events, [&](const Json& event) {
        // An objective that doesn't say whose it is counts as the other side's. A negative window
        // counts as 0, which leaves only the same moment.
        return domain_event_type(event) == "objective_taken" && event["evidence"]["allyObjective"].as_bool() != true &&
               is_great_monster(event_objective_type(event)) &&
               std::abs(time - domain_event_time(event)) <= std::max(window, 0.0);
    });
}

bool kill_participation_near_objective(const Json& item, std::span<const Json> domain_events, double window) {
    // A task's item has its type under normalizedEventType, not under eventType as the records do.
    return json_first_string(item, {"normalizedEventType", "normalized_event_type"}) == kill_participated &&
           support_objective_events(domain_events, domain_event_time(item), window);
}

void drop_kill_participations_near_objectives(std::vector<Json>& items, std::span<const Json> domain_events) {
    // Before or after: a kill at 600 is dropped for a dragon lost at 565 or 635, and kept if the
    // only one fell at 641.
    constexpr double near_seconds = 40;
    std::erase_if(
        items, [&](const Json& item) { return kill_participation_near_objective(item, domain_events, near_seconds); });
}

}
