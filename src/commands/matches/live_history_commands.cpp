#include "commands/matches/live_history_commands.hpp"
#include "services/recording/history/recorded_games.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

struct HistoryScope {
    std::string account, user;
    bool operator==(const HistoryScope&) const = default;
};

Result<HistoryScope> resolve_history_scope(const settings::Settings& settings, const WebWindow& window) {
    if (window.label() != "main") return fail("history_main_window_only");
    if (!settings::is_runtime_authenticated(settings)) return fail("auth_required");
    HistoryScope scope{settings::current_account_key(), settings::current_user_scope_key()};
    if (!settings::is_known_player(scope.account, scope.user)) return fail("history_account_unavailable");
    return scope;
}

// One read at a time: each goes through whole recordings. Nothing of an account that has gone meanwhile is shown.
Result<Json> run_history_read(const settings::Settings& settings, Semaphore& reads, const CommandCall& call,
                              const Json* query) {
    const HistoryScope scope = TRY(resolve_history_scope(settings, call.window));
    const auto permit = reads.acquire(call.scope.within(5s));
    if (!permit) return fail(permit.error().cause() == timed_out ? "history_busy" : "history_unavailable");
    const auto is_current = [&] {
        return scope == HistoryScope{settings::current_account_key(), settings::current_user_scope_key()};
    };
    if (!is_current()) return fail("history_account_changed");
    Json document = TRY(query ? recording::read_live_history_window(call.scope, scope.account, scope.user, *query)
                              : recording::list_live_history(scope.account, scope.user));
    if (TRY(resolve_history_scope(settings, call.window)) != scope) return fail("history_account_changed");
    return document;
}

}

void add_live_history_commands(CommandRegistry& registry, const settings::Settings& settings) {
    const auto reads = std::make_shared<Semaphore>(1);
    registry.add("client_live_get_history",
                 [&settings, reads](CommandCall& call) { return run_history_read(settings, *reads, call, nullptr); });
    registry.add("client_live_get_history_window", [&settings, reads](CommandCall& call) {
        return run_history_read(settings, *reads, call, &call["payload"]);
    });
}

}
