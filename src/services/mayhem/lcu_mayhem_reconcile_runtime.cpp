/*
 * Fetches finished matches from the client and hands the augments found in them to the ledger,
 * which concludes the player's choices. The scheduler notes who is signed in and starts a task;
 * the task asks the ledger which matches are unconfirmed and takes them one by one. The noted
 * account is compared with the present one before each request and again before each write, since
 * it may change while a request is under way.
 */
#include "services/mayhem/lcu_mayhem_reconcile_runtime.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/mayhem/lcu_mayhem_history.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu::mayhem_reconcile_runtime"};

// Whose choices are being confirmed
struct ReconcileContext {
    match_history::BoundAccount account;
    std::string user_scope = settings::current_user_scope_key();
    std::string account_key = settings::current_account_key();
    // Also passed on to the ledger, which compares it once more within its transaction.
    std::uint64_t generation = settings::account_binding_generation();

    // A match whose results haven't come yet
    static bool is_awaited(GamePhase phase) {
        return is_loading_or_playing(phase) ||
               one_of(phase, {GamePhase::pre_end_of_game, GamePhase::waiting_for_stats});
    }
    bool is_current(const bridge::BridgeState& state) const {
        return generation == settings::account_binding_generation() &&
               user_scope == settings::current_user_scope_key() && account_key == settings::current_account_key() &&
               json_trimmed_string(lcu::current_summoner(state)["puuid"]) == account.puuid &&
               bridge::current_lcu_connection(state) == account.connection &&
               !is_awaited(bridge::current_gameflow_phase(state));
    }
};

void reconcile_mayhem_choices_from_history(lcu::ClientLink& link, const Scope& scope, const ReconcileContext& context,
                                           const std::vector<std::int64_t>& game_ids, const ChoiceLedger& ledger) {
    const std::string account = settings::account_scope_hash(context.user_scope, context.account_key);
    const auto unconfirmed = ledger.list_games_with_pending_choices(account, game_ids);
    // A ledger that can't be read ends the task without a warning.
    if (!unconfirmed) return;
    for (const std::int64_t game_id : *unconfirmed) {
        if (!scope.check() || !context.is_current(link.bridge)) return;
        const auto detail =
            lcu::lcu_get_json(scope, *link.http, context.account.connection, lcu::resource::game_detail(game_id));
        // A match that can't be fetched, or whose augments are in doubt, is passed over and stays
        // unconfirmed, so a later run can take it up again.
        if (!detail) continue;
        const auto augments = mayhem_history_augments(*detail, game_id, context.account.puuid);
        if (augments.empty()) continue;

        if (!context.is_current(link.bridge)) return;
        if (const auto done = ledger.reconcile_choices({account, game_id, augments, context.generation}); !done)
            log::warn(target, "mayhem: local choice reconciliation unavailable", {{"err", done.error().text()}});
    }
}

}

void schedule_mayhem_reconcile(lcu::ClientLink& link, const match_history::SeenMatches& seen,
                               const Result<ChoiceLedger>& ledger) {
    const ReconcileContext context{.account = seen.account};
    // The account key must belong to the puuid whose matches were seen, or one player's matches
    // would confirm another's choices.
    if (!ledger || context.user_scope == settings::guest_scope || seen.game_ids.empty() ||
        context.account_key != settings::account_key_for_puuid(seen.account.puuid) || !context.is_current(link.bridge))
        return;
    // The task has its own copies of the ledger, the context and the ids, but only a reference to
    // the link, which must outlive it.
    link.tasks.start("Mayhem choices",
                     [&link, ledger = *ledger, context, game_ids = seen.game_ids](const Scope& scope) {
                         reconcile_mayhem_choices_from_history(link, scope, context, game_ids, ledger);
                     });
}

}
