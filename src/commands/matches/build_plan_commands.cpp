/*
 * Registers one command for each part of a build plan and one that applies several parts together.
 * Both kinds first make sure of the draft panel window and then use the writers listed in `steps`,
 * so a new entry there gets its own command and a place in the combined one.
 */
#include "commands/matches/build_plan_commands.hpp"
#include <algorithm>
#include "services/lcu/build_plan.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/item_set.hpp"
#include "services/lcu/rune_page.hpp"
#include "services/lcu/summoner_spells.hpp"
#include "services/overlays/draft/draft_panels.hpp"

namespace tarnivel::commands {

namespace {

using Writer = Json (*)(lcu::ClientLink&, const Scope&, const Json&);

// `name` is both the key under the plan's "apply" and the key of the outcome in "results".
struct Step {
    std::string_view name;
    const char* command;
    Writer write;
};
constexpr Step steps[] = {
    {"perks", "lcu_apply_perk_page", lcu::apply_rune_page},
    {"itemSet", "lcu_apply_item_set", lcu::apply_item_set},
    {"summonerSpells", "lcu_apply_summoner_spells", lcu::apply_summoner_spells},
};

// Has an empty "results" so that pages can read it like the reply of a plan that was tried.
Json refused(std::string_view error) {
    return Json::object({{"success", false}, {"error", error}, {"results", Json::object()}});
}

// Every step that was asked for is tried, whatever became of the one before, for the champion that the player has.
Json apply_all(lcu::ClientLink& link, const Scope& scope, Json plan) {
    if (!plan.is_object()) return refused("bp_config_identity_missing");
    // Set before the plan is handed to `begin` and to the writers; the commands for single parts
    // pass their payload on as it came.
    plan.set("requireSelectedChampion", true);
    const auto writing = lcu::PlanWriting::begin(link, scope, plan);
    if (!writing) return refused(writing.error().text());
    if (const auto checked = writing->check_champion(); !checked) return refused(checked.error().text());

    Json results = Json::object();
    bool any_done = false, any_failed = false;
    for (const Step& step : steps) {
        // Only a literal true asks for a step. One that is skipped doesn't appear in the results.
        if (std::as_const(plan)["apply"][step.name].as_bool() != true) continue;
        const Json& result = results.set(step.name, step.write(link, scope, plan));
        (result["success"].as_bool() == true ? any_done : any_failed) = true;
    }
    // One step done and one failed gives success and partial both true. If all fail, or none was
    // asked for, both are false.
    return Json::object({{"success", any_done}, {"partial", any_done && any_failed}, {"results", std::move(results)}});
}

}

void add_build_plan_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    for (const Step& step : steps)
        registry.add(step.command, [context, write = step.write](CommandCall& call) -> Result<Json> {
            // An error here ends the command before anything is written.
            TRY(overlays::ensure_draft_panel_window(context, call.window));
            return write(call.application.managed().get<lcu::ClientLink>(), call.scope, call["payload"]);
        });
    registry.add("lcu_apply_bp_recommendation_config", [context](CommandCall& call) -> Result<Json> {
        TRY(overlays::ensure_draft_panel_window(context, call.window));
        return apply_all(call.application.managed().get<lcu::ClientLink>(), call.scope, call.take("payload"));
    });
}

}
