/*
 * Answers questions about recorded matches: which there are, what happened in one, and what its
 * video shows. Each command brings a way to authorise and a read, and hands both to one shared
 * `ReviewReaders`, which decides when the read may run. Switches, consent and the form of the
 * request are checked before that, so a refused call never takes up a reader's place.
 */
#include "commands/postgame/review_evidence_commands.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/review_readers.hpp"
#include "services/recording/catalog/recorded_matches.hpp"
#include "services/recording/catalog/visual_window.hpp"
#include "services/recording/montage/scene_clip.hpp"
#include "services/recording/research/review_evidence.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> query_evidence(const bridge::ServiceContext& context, ReviewReaders& readers, const CommandCall& call) {
    if (!env_switch_or_on("TARNIVEL_REVIEW_RESEARCH_ENABLED")) return fail("review_research_disabled");
    const recording::ResearchRequest request = TRY(recording::parse_review_request(call["request"]));
    // `run` calls the first function several times, so each check reads the account and the user
    // anew and compares the account with that of the request.
    return readers.run(
        call.scope, [&] { return authorize_review_research(context, request); },
        [&](const ReviewScope&) { return recording::query_review_evidence(call.scope, request); });
}

Result<Json> scan_video(const bridge::ServiceContext& context, ReviewReaders& readers, const CommandCall& call) {
    if (!env_switch_or_on("TARNIVEL_REVIEW_RESEARCH_ENABLED")) return fail("review_research_disabled");
    // Both switches must be on: turning off research turns off the scan as well.
    if (!env_switch_or_on("TARNIVEL_REVIEW_VISUAL_SCAN_ENABLED")) return fail("review_visual_scan_disabled");
    const recording::ResearchRequest request = TRY(recording::parse_review_request(call["request"]));
    return readers.run(
        call.scope, [&] { return authorize_review_research(context, request); },
        [&](const ReviewScope&) { return recording::prepare_visual_scan_window(call.scope, request); });
}

Result<Json> make_scene_clip(const bridge::ServiceContext& context, ReviewReaders& readers, const CommandCall& call) {
    const Json& request = call["request"];
    // A missing flag counts as no consent.
    if (request["sceneReviewConsent"].as_bool() != true) return fail("review_visual_consent_required");
    const std::int64_t game = lenient_i64(request["gameId"]);
    // A game below 1 ends here with "auth_required", since `ReviewRequestContext::make` refuses
    // it.
    const ReviewAccess access = TRY(review_access_for_game(context, game));
    if (request["accountKey"].as_text() != access.context.account()) return fail("review_user_binding_changed");
    std::vector<double> events;
    // Unusable times are left out and don't fail the request: 12.5, -3, 40 leaves 12.5 and 40, in
    // that order.
    for (const Json& time : request["officialEventTimes"].items())
        if (const auto seconds = json_finite_f64(time); seconds && *seconds >= 0) events.push_back(*seconds);
    // Unlike the other reads, this one is tied to the snapshot taken above. The scope it returns
    // is the same each time, so a change shows as the failure here and not as a difference between
    // two scopes. The token is covered too.
    const auto authorize = [&]() -> Result<ReviewScope> {
        if (!access.is_current(context)) return fail("review_user_binding_changed");
        return ReviewScope{access.context.account(), access.user_scope};
    };
    return readers.run(call.scope, authorize, [&](const ReviewScope& player) {
        return recording::make_scene_clip(call.scope, {game, player.account, player.user_scope},
                                          json_trimmed_string(request["sceneId"]), events);
    });
}

}

void add_review_evidence_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    // One object for all three commands, so its two permits are common to them: a list and a scan
    // under way make a scene clip wait. The handlers share its ownership and keep it alive.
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
    registry.add("postgame_prepare_visual_window", [context, readers](CommandCall& call) {
        // Any other purpose, or none, is taken as a scan.
        const bool is_scene = call["request"]["purpose"].as_text() == "scene_review_clip";
        return is_scene ? make_scene_clip(context, *readers, call) : scan_video(context, *readers, call);
    });
}

}
