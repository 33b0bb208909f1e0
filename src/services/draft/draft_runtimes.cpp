/*
 * Starts the draft's background work and lets other code reach the item plan without holding it.
 * Each start function builds a shared object from managed services and gives it to a named task,
 * whose function keeps it alive. The algorithm and the item plan are also handed to the managed
 * objects. The last three functions look the plan up there at each call, so they can be called
 * before it is started.
 */
#include "services/draft/draft_runtimes.hpp"
#include "platform/web_view/application.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/draft/draft_algorithm.hpp"

namespace tarnivel::draft {

void start_bp_pool(const bridge::ServiceContext& context, PoolPanel panel) {
    ManagedObjects& managed = context.application.managed();
    auto refresh = std::make_shared<PoolRefresh>(context, managed.get<lcu::ClientLink>(),
                                                 managed.get<backend::Service>(), std::move(panel));
    // The captured pointer is the only one that is kept here, so the refresh lives as long as the
    // task's function.
    context.tasks.start("champion pool", [refresh](const Scope& scope) { refresh->run(scope); });
}

void start_draft_algorithm(const bridge::ServiceContext& context, DraftFollowers followers) {
    ManagedObjects& managed = context.application.managed();
    auto algorithm = std::make_shared<DraftAlgorithm>(context, managed.get<lcu::ClientLink>(),
                                                      managed.get<backend::Service>(), std::move(followers));
    managed.manage(algorithm);  // the question for a line-up's plan may end after the task below
    context.tasks.start("draft algorithm", [algorithm](const Scope& scope) { algorithm->run(scope); });
}

void start_build_plan(const bridge::ServiceContext& context, std::function<Json()> presentation) {
    ManagedObjects& managed = context.application.managed();
    auto plan = std::make_shared<BuildPlanRuntime>(context, managed.get<backend::Service>(), std::move(presentation));
    // Handed over before the task starts, so the lookups below don't depend on how far the task
    // has got.
    managed.manage(plan);
    context.tasks.start("build plan", [plan](const Scope& scope) { plan->run(scope); });
}

// Without a plan the tick is dropped, not kept for later.
void build_plan_runtime_tick(const bridge::ServiceContext& context, const Json& snapshot, const Json& client) {
    if (auto* plan = context.application.managed().find<BuildPlanRuntime>()) plan->tick(snapshot, client);
}

// Nothing can mean two things: no plan has been started, or the plan has no version to tell.
std::optional<std::string> game_program_version(const bridge::ServiceContext& context) {
    auto* plan = context.application.managed().find<BuildPlanRuntime>();
    return plan ? plan->game_program_version() : std::nullopt;
}

Json build_purchase_context_for(const bridge::ServiceContext& context, std::string_view match_id,
                                std::string_view role) {
    auto* plan = context.application.managed().find<BuildPlanRuntime>();
    return plan ? plan->purchase_context_for(match_id, role) : Json();
}

}
