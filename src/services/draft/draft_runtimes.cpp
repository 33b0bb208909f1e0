#include "services/draft/draft_runtimes.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/draft/draft_algorithm.hpp"

namespace tarnivel::draft {

void start_bp_pool(const bridge::ServiceContext&) { missing<"draft: champion pool">(); }
void start_build_plan(const bridge::ServiceContext&) { missing<"draft: build plan">(); }
void build_plan_runtime_tick(const bridge::ServiceContext&, const Json&) { missing<"draft: build plan">(); }

void start_draft_algorithm(const bridge::ServiceContext& context, DraftFollowers followers) {
    ManagedObjects& managed = context.application.managed();
    auto algorithm = std::make_shared<DraftAlgorithm>(context, managed.get<lcu::ClientLink>(),
                                                      managed.get<HttpClient>(), std::move(followers));
    context.tasks.start("draft algorithm", [algorithm](const Scope& scope) { algorithm->run(scope); });
}

void note_gameflow_phase(const bridge::ServiceContext&, const std::string&) { missing<"draft: champion pool">(); }

}
