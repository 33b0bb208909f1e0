/*
 * Registers the commands by which pages read a finished match and ask for its review. Those that
 * read local data go through `for_current_player`, which notes account, token and user scope, runs
 * the read and drops the result if any of them has changed. Reviews, their cache and the upload
 * memory belong to the managed `Reviews`, which the handlers look up at each call. What is sent
 * away by a page itself passes through `upload_payload`, which picks the size limit first.
 */
#include "commands/postgame/review_commands.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/payload_request.hpp"
#include "commands/postgame/request/reviews.hpp"
#include "commands/postgame/request/upload_payload.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "services/backend/endpoints.hpp"
#include "services/backend/service.hpp"
#include "services/match_history/match_list_record.hpp"
#include "services/match_store/derived_products.hpp"
#include "services/match_store/match_index.hpp"
#include "services/recording/lookup/match_artifacts.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

// Gives an empty value until the scene index is ready. A stored manifest is preferred, but one
// that no longer fits the recording is passed over and another is built from the recording alone,
// without payload or clips. Video addresses are added last, to either kind.
Json local_playback(const recording::RecordedMatch& match, bool in_english) {
    const Json recorded = recording::recorded_match_artifacts(match);
    if (recorded["sceneIndexReady"].as_bool() != true) return {};
    auto stored = match_store::read_derived_product(match.account, match.game_id, "scene_manifest");
    // The order matters: the read must have succeeded and found something before the manifest
    // inside may be looked at.
    const bool is_usable = stored && *stored && fits_recording(**stored, match.game_id, recorded);
    Json manifest = is_usable ? **std::move(stored)
                              : build_scene_manifest({.game_id = match.game_id,
                                                      .payload = {},
                                                      .recording = recorded,
                                                      .clips = {},
                                                      .in_english = in_english});
    return Json::object({{"gameId", match.game_id},
                         {"accountKey", match.account},
                         {"sceneIndex", recorded["sceneIndex"]},
                         {"postgameSceneManifest", with_video_addresses(std::move(manifest))},
                         {"sceneCount", recorded["sceneCount"]}});
}

Json performance_inputs(const recording::RecordedMatch& match) {
    // A failed read counts the same as a missing summary, so both go on to the local record below.
    auto current = match_store::read_match_summary(match.account, match.game_id).value_or(std::nullopt);
    // Of some matches only the details are kept, such as those that an earlier release left.
    if (!current) current = match_history::local_match_record_for_game(match.account, match.game_id);
    if (!current) return {};
    // Taken before `current` is moved into the answer, where nothing could be read from it any
    // more.
    const std::int64_t begun = timeline_json_int((*current)["gameCreation"]);
    return Json::object(
        {{"gameId", match.game_id},
         {"accountKey", match.account},
         {"current", *std::move(current)},
         {"history",
          Json(match_store::list_recent_match_summaries(match.account, begun).value_or(std::vector<Json>()))}});
}

// For who is signed in and plays; what was read for somebody who has gone meanwhile is dropped.
template <class Read>
Json for_current_player(const bridge::ServiceContext& context, std::int64_t game_id, Read read) {
    // Without a bound account, a game of at least 1 and a token there is no player, and the answer
    // is empty rather than an error.
    const auto player = ReviewRequestContext::make(review_account(context), game_id,
                                                   settings::runtime_auth_token(context.settings).value_or(""));
    if (!player) return {};
    const std::string user = settings::current_user_scope_key();
    Json answer = read(recording::RecordedMatch{game_id, player->account(), user});
    // Asked after the read, since the player or the user may have changed while it ran. The user
    // scope is compared apart, as `ReviewRequestContext` doesn't hold it.
    const bool is_same = player->is_current(context) && settings::current_user_scope_key() == user;
    return is_same ? std::move(answer) : account_binding_changed_result();
}

// As far as is known. A service that writes no reviews says so to a mere look at their place; any other answer means
// nothing.
bool has_reviewer(const CommandCall& call) {
    namespace endpoint = backend::endpoint;
    // Without the service nothing speaks against reviews, so they count as offered. Otherwise the
    // offer is asked for only while the review endpoint isn't known to be lacking, with two
    // seconds at most and no token. The reply itself is thrown away: what counts is what `lacks`
    // says afterwards, so a failure that leaves it unchanged still means yes.
    auto* service = call.application.managed().find<backend::Service>();
    if (!service) return true;
    if (!service->lacks(endpoint::review))
        static_cast<void>(service->ask_once(
            call.scope, {.endpoint = endpoint::review_offer, .limit = 2s, .token = backend::Token::none}));
    return !service->lacks(endpoint::review) && !service->lacks(endpoint::review_offer);
}

Json upload_payload(const bridge::ServiceContext& context, UploadMemory& uploads, CommandCall& call) {
    const std::string_view service = call.text("apiBase");
    // A missing or unreadable limit becomes 0, which means that the page named none. With 0 the
    // budget remembered for this service is used; with 5000000 that number goes to
    // `remember_budget`, and what it returns is the budget.
    const std::uint64_t most = call["maxBytes"].as_u64().value_or(0);
    const std::size_t budget = most ? uploads.remember_budget(service, most) : uploads.budget(service);
    return prepare_upload_payload(call.take("payload"), review_account(context), budget, call.scope.clock().unix_ms());
}

}

// Each handler that needs the context holds its own copy, because it is called after this function
// has returned and the reference may be gone by then.
void add_review_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("postgame_get_payload_by_game_id",
                 [context](CommandCall& call) { return load_postgame_payload(context, call.scope, call["payload"]); });
    registry.add("postgame_get_cached_review", [](CommandCall& call) {
        return call.application.managed().get<Reviews>().cache().find(call["payload"]);
    });
    registry.add("reviews_offered", [](CommandCall& call) -> Result<Json> {
        return Json::object({{"success", true}, {"offered", has_reviewer(call)}});
    });
    registry.add("postgame_analyze", [](CommandCall& call) {
        return call.application.managed().get<Reviews>().ask(call.scope, {.request = call.take("payload")});
    });
    registry.add("postgame_get_local_playback", [context](CommandCall& call) -> Result<Json> {
        const bool in_english = settings::client_locale_from_settings(context.settings) == "en-US";
        return for_current_player(context, *call["gameId"].as_i64(), [&](const recording::RecordedMatch& match) {
            // Stricter than the check around it: `for_current_player` takes any account that
            // `review_account` names, while this also refuses one that isn't the bound account,
            // or, with none bound, any account while a client is connected.
            const bool is_bound = is_current_account_key(context, match.account);
            return is_bound ? local_playback(match, in_english) : account_binding_changed_result();
        });
    });
    registry.add("postgame_get_performance_inputs", [context](CommandCall& call) -> Result<Json> {
        return for_current_player(context, *call["gameId"].as_i64(), performance_inputs);
    });
    registry.add("postgame_prepare_upload_payload", [context](CommandCall& call) -> Result<Json> {
        return upload_payload(context, call.application.managed().get<Reviews>().uploads(), call);
    });
    registry.add("postgame_review_upload_support", [](CommandCall& call) -> Result<Json> {
        UploadMemory& uploads = call.application.managed().get<Reviews>().uploads();
        const std::string_view service = call.text("apiBase");
        // Noted before the question below is asked, so one call can both report a service that
        // needs plain uploads and get the answer that follows.
        if (call["rememberPlain"].as_bool() == true) uploads.remember_plain(service, "renderer");
        return Json(uploads.may_compress(service));
    });
}

}
