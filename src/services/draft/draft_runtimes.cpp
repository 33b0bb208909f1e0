#include "services/draft/draft_runtimes.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::draft {

void start_bp_pool(const bridge::ServiceContext&) { missing<"draft: champion pool">(); }
void start_draft_algorithm(const bridge::ServiceContext&) { missing<"draft: algorithm runtime">(); }
void start_build_plan(const bridge::ServiceContext&) { missing<"draft: build plan">(); }
void build_plan_runtime_tick(const bridge::ServiceContext&, const Json&) { missing<"draft: build plan">(); }

void note_gameflow_phase(const bridge::ServiceContext&, const std::string&) { missing<"draft: champion pool">(); }

}
