/*
 * Reads plans whose keys may be spelled in camel case or snake case, and falls back to a fixed
 * answer wherever a plan says nothing.
 */
#include "coach/quests/quest_plan.hpp"
#include "base/core/json_fields.hpp"
#include "coach/context/game_key.hpp"

namespace tarnivel::coach {

namespace {

// Gives a reference to a shared null when neither spelling is there, so callers can go on reading
// without a check.
const Json& member_of(const Json& record, Keys keys) {
    static const Json none;
    const Json* found = first_member(record, keys);
    return found ? *found : none;
}

}

bool is_usable_quest_plan(const Json& plan) {
    const Json& tasks = member_of(plan, {"tasksById", "tasks_by_id"});
    return member_of(plan, {"schemaVersion", "schema_version"}).as_text() == "quest_plan_v1" &&
           plan["unavailable"].is_null() && tasks.is_object() && !tasks.empty();
}

std::string_view quest_plan_phase_id(const Json& plan) {
    const Json& first = member_of(plan, {"phaseGroups", "phase_groups"})[0];
    return member_of(first, {"phaseId", "phase_id"}).as_text().value_or(early_plan);
}

std::string quest_game_key(const Json& quest_state, const Json& plan) {
    std::string game =
        first_meaningful_text({quest_state["gameId"], quest_state["game_id"], plan["gameId"], plan["game_id"]});
    if (!game.empty()) return game;
    constexpr std::string_view prefix = "quest_plan_";
    const std::string id = first_meaningful_text({member_of(plan, {"planId", "plan_id"})});
    // A plan id "7" gives "quest_plan_7", while "quest_plan_7" stays as it is and isn't prefixed
    // twice.
    return id.empty() ? "runtime_game" : id.starts_with(prefix) ? id : fmt::format("{}{}", prefix, id);
}

}
