#include "commands/matches/growth_commands.hpp"
#include "services/match_history/gank_growth.hpp"

namespace tarnivel::commands {

void add_growth_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const auto growth = std::make_shared<match_history::GankGrowth>(context.application, context.tasks);
    registry.add("growth_gank_get_summary", [growth](CommandCall& call) {
        return growth->summary({.backfill = call["backfill"].as_bool().value_or(false),
                                .reset_failures = call["resetFailures"].as_bool().value_or(false)});
    });
}

}
