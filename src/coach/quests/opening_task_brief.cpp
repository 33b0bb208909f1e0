/*
 * Turns the opening brief stored in a quest plan into the update that is shown to the player. The
 * plan passes a row of checks first, and failing one gives null. Caption and locale are chosen
 * here, while the text and the lists of task ids come from the plan.
 */
#include "coach/quests/opening_task_brief.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/task_events.hpp"

namespace tarnivel::coach {

namespace {

// Blank reasons are skipped and don't use up one of the two places.
Json reasons_of(const Json& task) {
    constexpr std::size_t most = 2;
    Json reasons = Json::array();
    for (const Json& reason : first_present_key(task, {"generatedReason", "generated_reason"}).items())
        if (const std::string_view text = trim(text_of(reason)); !text.empty() && reasons.size() < most)
            reasons.push(text);
    return reasons;
}

// Whatever isn't an array becomes an empty one, so the update has a list under each of its id
// keys.
Json task_ids(const Json& brief, Keys keys) {
    const Json& ids = first_present_key(brief, keys);
    return ids.is_array() ? ids : Json::array();
}

}

Json build_quest_opening_brief(const Json& plan, const ToldBrief& last, std::uint64_t now_ms) {
    const std::string_view phase = quest_plan_phase_id(plan), plan_id = json_first_string(plan, {"planId", "plan_id"});
    const Json& brief = first_present_key(plan, {"openingTaskBrief", "opening_task_brief"});
    const std::string_view text = trim(text_of(brief["text"]));
    // Both the phase and the plan id must differ from those last told: a new plan for the same
    // phase stays silent, and so does the same plan in another phase.
    if (!is_usable_quest_plan(plan) || !one_of(phase, {early_plan, post_laning_plan}) || phase == last.phase_id ||
        plan_id.empty() || plan_id == last.plan_id || text.empty() ||
        trim(text_of(first_present_key(brief, {"schemaVersion", "schema_version"}))) != "quest_opening_task_brief_v1")
        return {};

    const std::string_view locale = payload_locale(plan);
    const std::string_view caption =
        native_text(locale, phase == early_plan ? "notice.early_tasks" : "notice.later_tasks");
    Json primary = task_ids(brief, {"primaryTaskIds", "primary_task_ids"});
    // The first primary task is the main one, whose reasons are told. It has to be looked up
    // before the list is moved into the record below.
    const Json& main_task = first_present_key(plan, {"tasksById", "tasks_by_id"})[text_of(std::as_const(primary)[0])];
    return Json::object({{"schemaVersion", "quest_opening_task_brief_update_v1"},
                         {"locale", locale},
                         {"source", "quest_plan_v1"},
                         {"planId", plan_id},
                         {"gameId", json_first_string(plan, {"gameId", "game_id"})},
                         {"role", quest_plan_role(plan)},
                         {"phaseId", phase},
                         {"caption", caption},
                         {"reasons", reasons_of(main_task)},
                         {"text", text},
                         {"primaryTaskIds", std::move(primary)},
                         {"timingTaskIds", task_ids(brief, {"timingTaskIds", "timing_task_ids"})},
                         {"conversionTaskIds", task_ids(brief, {"conversionTaskIds", "conversion_task_ids"})},
                         {"fallbackTaskIds", task_ids(brief, {"fallbackTaskIds", "fallback_task_ids"})},
                         {"emittedAtMs", now_ms}});
}

}
