/*
 * Finds the recordings that belong to the asking account, has them queried, and completes the
 * result according to the kind of question. State windows are merged with the official timeline,
 * and overviews are stored as a derived product before they are returned. A recording whose
 * manifest doesn't settle the ownership is used only when its samples confirm the account against
 * the stored match.
 */
#include "services/recording/research/review_evidence.hpp"
#include <algorithm>
#include <set>
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/derived_products.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/recorded_player.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/research/official_timeline.hpp"
#include "services/recording/research/record_indexes.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

Result<std::vector<RecordedSession>> find_research_sessions(const ResearchRequest& request) {
    const RecordedMatch match{request.game_id, request.account, settings::current_user_scope_key()};
    const auto canonical = match_store::read_canonical_match(request.account, request.game_id);
    // A store that can't be read fails the query; a match that simply isn't stored only leaves out
    // the recordings that need proof.
    if (!canonical) return fail("review_repository_unavailable");
    std::vector<RecordedSession> sessions;
    std::set<fs::path> seen;
    for (const fs::path& root : recording_root_directories())
        for (const fs::path& folder : recordings_of_game(root, request.game_id)) {
            auto manifest = read_session_json(folder, session_files::manifest);
            if (!manifest) continue;
            const RecordingScope scope = check_recording_scope(*manifest, match);
            const bool needs_proof = scope == RecordingScope::needs_proof;
            // The samples are looked at last, only for a recording that needs proof and only when
            // there is a stored match to compare them with.
            if (scope == RecordingScope::other ||
                (needs_proof &&
                 (!*canonical || !samples_confirm_account(folder, (*canonical)->document, request.account))))
                continue;
            std::error_code error;
            // The resolved path makes a folder reached through two roots or a link count once. A
            // folder that can't be resolved is left out.
            const fs::path real = fs::canonical(folder, error);
            if (!error && seen.insert(real).second)
                sessions.push_back(
                    {real, *std::move(manifest), needs_proof ? "canonical_active_player" : "recorded_account"});
        }
    // Ids don't depend on the order in which folders were listed, so the accounts, and which of
    // two equal files is used, stay the same from query to query.
    std::ranges::sort(sessions, {}, [&](const RecordedSession& session) { return session.id(request); });
    return sessions;
}

Result<Json> query_review_evidence(const Scope& scope, const ResearchRequest& request) {
    if (request.query.kind.starts_with("visual")) return fail("review_query_requires_visual_command");
    const auto sessions = TRY(find_research_sessions(request));
    Json result = TRY(query_recorded_evidence(scope, sessions, request, stored_record_indexes(scope, request)));
    if (request.query.kind == "state_window") merge_official_timeline(result, request);
    if (request.query.is_overview()) {
        const auto product =
            match_store::product_of_itself("review_match_overview", "review_match_overview_v1", result);
        // An overview that can't be stored is not returned either.
        if (!match_store::store_derived_product(request.account, request.game_id, product))
            return fail("review_overview_persist_failed");
    }
    return result;
}

}
