/*
 * Fetches the latest minimap picture or the gathered icon candidates from the sidecar. Both calls
 * note the run and the match context, send the request without holding the match lock, and then
 * read the same state again. If anything has changed meanwhile, the answer is thrown away with an
 * error code, so a recording doesn't mix two matches.
 */
#include "services/sidecar/minimap_recording.hpp"
#include "base/core/json_fields.hpp"
#include "services/sidecar/minimap_request.hpp"
#include "services/sidecar/recording_token.hpp"

namespace tarnivel::sidecar {

namespace {

// Compared as a whole before and after the request, so a new token or a new context each makes the
// answer void.
struct PictureAccess {
    std::string token, context_id;
    bool operator==(const PictureAccess&) const = default;
};

// Token and context id are read under one lock, so they belong together. If either is empty there
// is no access at all.
std::optional<PictureAccess> picture_access(const SidecarCore& core) {
    const auto match = core.match.lock();
    const Json context = sidecar_match_context_active(*match, core.now_ms());
    PictureAccess access{minimap_recording_token_for(*match, context), std::string(text_of(context["contextId"]))};
    if (access.token.empty() || access.context_id.empty()) return {};
    return access;
}

// The match whose candidates the sidecar gathers, by its id; empty when it gathers none of that game.
std::string candidate_context_id(const SidecarCore& core, std::string_view game_id) {
    const auto match = core.match.lock();
    const Json context = sidecar_match_context_active(*match, core.now_ms());
    const bool gathers = match->capabilities.minimap_candidates && match->last_candidates_flag == true;
    return gathers && context["gameId"].as_text() == game_id ? std::string(text_of(context["contextId"])) : "";
}

}

Result<Json> minimap_recording_document(const Scope& scope, SidecarCore& core, std::int64_t game_id) {
    const auto run = core.current_run();
    const auto access = picture_access(core);
    if (!run || !access) return fail("minimap_recording_unavailable");
    // The token travels in a header, and the wait is far shorter than the default of a minimap
    // request.
    Json document = TRY(request_minimap(scope, core, *run,
                                        {.path = "/minimap-recording",
                                         .headers = {{"X-Minimap-Recording", access->token}},
                                         .longest_wait = 420ms,
                                         .longest_answer = 1'572'864},
                                        "minimap_recording"));
    const Json& told = document;
    // Access that has gone since compares unequal to the one held, so the end of a match is caught
    // here too. The game id is checked only now, against what the document itself says.
    if (!core.is_current(*run) || picture_access(core) != access || told["contextId"].as_text() != access->context_id ||
        parse_i64(text_of(told["gameId"])) != game_id)
        return fail("minimap_recording_context_changed");
    return document;
}

Result<Json> minimap_candidates(const Scope& scope, SidecarCore& core, std::int64_t game_id, std::uint64_t after) {
    if (!core.ports.reports_minimap()) return fail("candidate_capture_disabled");
    const auto run = core.current_run();
    if (!run) return fail("candidate_runtime_unavailable");
    // Contexts hold the game id as text, so the number is turned into text once for the comparison
    // and the query.
    const std::string game = std::to_string(game_id), context_id = candidate_context_id(core, game);
    if (context_id.empty()) return fail("candidate_context_unavailable");

    std::string path = url("", {"minimap-candidates"},
                           {{"contextId", context_id}, {"gameId", game}, {"after", std::to_string(after)}});
    Json answer =
        TRY(request_minimap(scope, core, *run, {.path = std::move(path), .longest_answer = 4'325'376}, "candidate"));
    // An empty id, as when gathering was switched off during the wait, differs from context_id and
    // fails as well.
    if (!core.is_current(*run) || !core.ports.reports_minimap() || candidate_context_id(core, game) != context_id)
        return fail("candidate_context_changed");
    return answer;
}

}
