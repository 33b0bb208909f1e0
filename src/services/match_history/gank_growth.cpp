/*
 * Sums up gank profiles of stored matches and fills in those that are missing. A call to summary
 * answers at once from the profiles there are and leaves the rest to one background task, which
 * stores what it builds for a later call to find. The account key and a generation number, kept
 * under a lock in latest_, tell both sides whether their request still counts.
 */
#include "services/match_history/gank_growth.hpp"
#include "base/game/ganks/gank_summary.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "services/bridge/bridge.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_history {

GankGrowth::Request GankGrowth::begin(const std::string& account_key, bool anew) {
    const auto latest = latest_.lock();
    // The same account keeps its generation and its known failures, so repeated calls don't end a
    // running read. A new account or a reset raises the number, say from 3 to 4, and forgets the
    // failures.
    if (anew || latest->account_key != account_key)
        *latest = {.account_key = account_key, .generation = latest->generation + 1, .failures = {}};
    return *latest;
}

bool GankGrowth::is_current(const Request& request) const {
    // The bound account is compared as well, since it can change before a new call to summary has
    // replaced latest_.
    if (settings::current_account_key() != request.account_key) return false;
    const auto latest = latest_.lock();
    return latest->account_key == request.account_key && latest->generation == request.generation;
}

Result<Json> GankGrowth::summary(Options options) {
    const std::string account_key = settings::current_account_key();
    if (account_key == settings::unbound_account) return fail("current account unavailable");
    const Request request = begin(account_key, options.backfill && options.reset_failures);
    auto matches = TRY(match_store::list_canonical_match_bundles(account_key, options.backfill, request.failures));
    GankGrowthTotals totals;
    for (const auto& [participant_id, profile] : matches.profiled) totals.add(participant_id, profile);

    // Reading the store took time, so the account is compared again before its numbers are handed
    // out.
    if (settings::current_account_key() != account_key) return fail("current account changed");
    if (!is_current(request)) return fail("growth backfill request changed");
    Json summary = totals.summary();
    summary.set("backfillPending", !matches.pending.empty());
    // The order matters: exchange sets the flag, so it may run only when there is something to
    // read, or the flag would stay set with no task to clear it. If an earlier reader is still
    // running, none is started here.
    if (!matches.pending.empty() && !is_reading_.exchange(true))
        tasks_.start("ganks of stored matches", [this, request, pending = std::move(matches.pending)](Scope& scope) {
            read_missing(scope, request, pending);
        });
    return summary;
}

void GankGrowth::read_missing(const Scope& scope, const Request& request,
                              const std::vector<match_store::UnprofiledMatch>& matches) {
    // Whatever ends this, the next request can begin anew.
    const std::shared_ptr<void> at_end(nullptr, [this](void*) {
        is_reading_ = false;
        bridge::emit_to_all(application_, "growth-gank-updated", Json());
    });
    for (const auto& match : matches) {
        if (scope.stopping() || !is_current(request)) return;
        if (read_match(request, match)) continue;
        // The request may have been replaced during the read, and read_match also returns false
        // for that. Comparing under the same lock as the insertion keeps an old request's failure
        // out of the new one's list.
        const auto latest = latest_.lock();
        if (latest->account_key == request.account_key && latest->generation == request.generation)
            latest->failures.emplace(match.game_id, match.cache_key);
    }
}

bool GankGrowth::read_match(const Request& request, const match_store::UnprofiledMatch& match) const {
    const auto detail = match_store::decode_blob(match.match), timeline = match_store::decode_blob(match.timeline);
    if (!detail || !timeline) return false;
    const auto profile = build_match_gank_profile(*detail, *timeline);
    // Asked once more after building the profile, so that a request replaced meanwhile stores
    // nothing.
    return profile && is_current(request) &&
           match_store::store_derived_product(request.account_key, match.game_id,
                                              match_store::gank_profile_product(match.cache_key, *profile))
               .has_value();
}

}
