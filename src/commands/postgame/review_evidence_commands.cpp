#include "commands/postgame/review_evidence_commands.hpp"
#include "base/core/env_flags.hpp"
#include "commands/postgame/review_readers.hpp"
#include "services/recording/catalog/recorded_matches.hpp"
#include "services/recording/research/review_evidence.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> query_evidence(const bridge::ServiceContext& context, ReviewReaders& readers, const CommandCall& call) {
    if (!env_switch_or_on("TARNIVEL_REVIEW_RESEARCH_ENABLED")) return fail("review_research_disabled");
    const recording::ResearchRequest request = TRY(recording::parse_review_request(call["request"]));
    return readers.run(
        call.scope, [&] { return authorize_review_research(context, request); },
        [&](const ReviewScope&) { return recording::query_review_evidence(call.scope, request); });
}

}

void add_review_evidence_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const auto readers = std::make_shared<ReviewReaders>();
    registry.add("postgame_get_recorded_matches", [context, readers](CommandCall& call) {
        return readers->run(
            call.scope, [&] { return review_scope_for_current_account(context); },
            [&](const ReviewScope& player) {
                return recording::list_recorded_matches(call.scope, player.account, player.user_scope);
            });
    });
    registry.add("postgame_query_evidence",
                 [context, readers](CommandCall& call) { return query_evidence(context, *readers, call); });
}

}
