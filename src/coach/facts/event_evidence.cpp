#include "coach/facts/event_evidence.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/facts/domain_events.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kill_participated = "champion_kill_participated";

// What an event of the game is to the team whose player did it; empty for all others
std::string_view benefit_type(std::string_view event_name) {
    if (one_of(event_name, {"CounterJungleCamp", "CounterJungleGroup", "QuestCounterJungle"})) return "counter_jungle";
    if (one_of(event_name, {"ChampionKill", "QuestSyntheticChampionKill"})) return "ally_kill";
    const bool is_objective =
        one_of(event_name, {"BaronKill", "HordeKill", "DragonKill", "HeraldKill", "TurretKill", "InhibKilled",
                            "VoidgrubKill", "TurretKilled", "InhibitorKill", "RiftHeraldKill", "VoidMonsterKill"});
    return is_objective ? "ally_objective_or_structure" : "";
}

bool is_of_focus_team(const Json& event, const ParticipantIndex& index) {
    const auto team = index.team_by_key.find(
        riot_id_game_name(json_first_string(event, {"KillerName", "killerName", "Killer", "killer"})));
    return team != index.team_by_key.end() && team->second == index.focus_team;
}

std::string_view objective_of(const Json& domain_event) {
    const std::string_view objective = json_first_string(domain_event, {"objectiveType", "objective_type"});
    return objective.empty() ? json_first_string(domain_event["evidence"], {"objectiveType", "objective_type"})
                             : objective;
}

}

std::vector<Json> counter_jungle_events(const Json& snapshot, const ParticipantIndex& index, double time,
                                        double window) {
    constexpr std::size_t most = 4;
    std::vector<Json> found;
    for (const Json& event : snapshot_events(snapshot)) {
        if (found.size() == most) break;
        const auto event_time = event_has_time(event);
        if (!event_time || std::abs(*event_time - time) > window) continue;
        const std::string_view name = json_first_string(event, {"EventName", "eventName"});
        const std::string_view type = benefit_type(name);
        if (type.empty() || (type != "counter_jungle" && !is_of_focus_team(event, index))) continue;
        found.push_back(
            Json::object({{"type", type},
                          {"sourceEventName", name},
                          {"sourceEventId", json_first_string(event, {"EventID", "eventId", "event_id", "id"})},
                          {"gameTimeSec", *event_time}}));
    }
    return found;
}

std::vector<Json> enemy_jungler_kill_events(std::span<const Json> domain_events) {
    std::vector<Json> kills;
    for (const Json& event : domain_events) {
        const Json& evidence = event["evidence"];
        if (domain_event_type(event) != kill_participated || text_of(evidence["targetRole"]) != "JUNGLE" ||
            evidence["playerParticipated"].as_bool() != true)
            continue;
        Json& kill = kills.emplace_back(event);
        kill.set("points", 2);
        kill.set("label", "击杀/参与击杀敌方打野");
    }
    return kills;
}

bool deaths_accounted_by_events(std::span<const Json> domain_events, const Json& snapshot, const Json& player) {
    const auto deaths = player["scores"]["deaths"].as_u64();
    const auto told = std::ranges::count(domain_events, "player_death", domain_event_type);
    const bool any_is_guessed = std::ranges::any_of(domain_events, [](const Json& event) {
        return text_of(event["evidence"]["rawEventName"]) == "QuestSyntheticChampionKill";
    });
    return !any_is_guessed && deaths && snapshot["events"]["Events"].is_array() &&
           *deaths == static_cast<std::uint64_t>(told);
}

bool support_objective_events(std::span<const Json> domain_events, double time, double window) {
    return std::ranges::any_of(domain_events, [&](const Json& event) {
        return domain_event_type(event) == "objective_taken" && event["evidence"]["allyObjective"].as_bool() != true &&
               one_of(objective_of(event), {"grubs", "baron", "dragon", "rift_herald"}) &&
               std::abs(time - domain_event_time(event)) <= std::max(window, 0.0);
    });
}

bool kill_participation_near_objective(const Json& item, std::span<const Json> domain_events, double window) {
    return json_first_string(item, {"normalizedEventType", "normalized_event_type"}) == kill_participated &&
           support_objective_events(domain_events, domain_event_time(item), window);
}

void drop_kill_participations_near_objectives(std::vector<Json>& items, std::span<const Json> domain_events) {
    constexpr double near_seconds = 40;
    std::erase_if(
        items, [&](const Json& item) { return kill_participation_near_objective(item, domain_events, near_seconds); });
}

}
