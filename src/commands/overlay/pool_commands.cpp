/*
 * Shows and changes the champion pool of the current account and asks the backend to judge it.
 * These paths first find the account and compare its key with that of the shared pool state,
 * because the two can differ while accounts change. A change runs in PoolUpdate under the pool's
 * lock, and its snapshot is announced after the lock is released. A question runs in PoolHealth,
 * which locks only for short reads and looks at the account again after the slow steps.
 */
#include "commands/overlay/pool_commands.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/champion_pool.hpp"
#include "services/draft/local_pool_history.hpp"
#include "services/draft/public_draft_view.hpp"

namespace tarnivel::commands {

namespace {

using draft::PoolAccount;
using draft::PoolState;

constexpr std::string_view account_changed = "BP pool account changed", invalid_role = "Invalid BP pool role";

// Without an account, or while the state still belongs to another one, the page gets the "no pool"
// snapshot and no error. update_pool refuses in the same two cases.
Json pool_of_account(const bridge::ServiceContext& context) {
    const auto account = draft::pool_account_identity(context);
    if (!account) return draft::no_pool_snapshot();
    const auto state = context.application.managed().get<draft::ChampionPool>().state.lock();
    if (state->account_key != account->key) return draft::no_pool_snapshot();
    return draft::pool_snapshot(*state, context.settings, account->digest);
}

// One change of the pool by a page, with the pool's lock held
class PoolUpdate {
public:
    // Keeps references only, so the object must not outlive the call, the account or the lock on
    // the state.
    PoolUpdate(const CommandCall& call, settings::Settings& settings, const PoolAccount& account, PoolState& state)
        : call_(call), settings_(settings), account_(account), state_(state) {}

    // A resize counts only from the queue window and while a queue is active. From elsewhere it
    // matches no branch in run() and ends as an invalid action.
    bool is_resize() const {
        return call_.text("action") == "resize" && call_.window.label() == "overlay-bp-queue" && state_.queue_active;
    }

    Result<> run() {
        const std::string_view action = call_.text("action");
        if (is_resize()) return resize();
        if (action == "save") return save();
        // The position of this test is the rule: saving a pool works without a queue, while role,
        // guide and collapse need an active one.
        if (!state_.queue_active) return fail("Invalid BP pool action");
        if (action == "role") return select_role();
        if (action == "guide") return store("guideSeen", true);
        if (action != "collapse") return fail("Invalid BP pool action");
        const auto collapsed = call_["collapsed"].as_bool();
        return collapsed ? store("collapsed", *collapsed) : fail("Missing collapse state");
    }

private:
    // The key contains the account's digest, so accounts on the same machine keep separate
    // settings.
    Result<> store(std::string_view name, Json value) {
        return settings_.commit_setting_value(draft::pool_setting_key(account_.digest, name), std::move(value));
    }

    Result<> resize() {
        constexpr std::int64_t lowest = 34, highest = 400;
        const auto height = call_["contentHeight"].as_i64();
        if (!height) return fail("Missing queue height");
        // Clamped while still 64 bits wide, so a negative or huge height cannot wrap when
        // narrowed: 20 becomes 34, 500 becomes 400.
        state_.queue_panel_height = static_cast<std::uint32_t>(std::clamp(*height, lowest, highest));
        return {};
    }

    Result<> save() {
        const auto role = draft::pool_role_from_position(call_.text("lane"));
        if (!role) return fail(std::string(invalid_role));
        if (!call_["heroes"].is_array()) return fail("Missing BP pool heroes");
        std::vector<std::int64_t> heroes;
        // An entry that is no integer becomes 0 and stays in the list, which clean_pool then goes
        // through before anything is stored.
        for (const Json& hero : call_["heroes"].items()) heroes.push_back(hero.as_i64().value_or(0));
        // The setting is committed first. If that fails, the preview and the last request stay as
        // they were.
        TRY(store(*role, Json::object({{"heroes", draft::clean_pool(heroes)}, {"source", "user"}})));
        state_.hide_preview();
        state_.last_request = {};
        return {};
    }

    Result<> select_role() {
        const auto role = draft::pool_role_from_position(call_.text("lane"));
        if (!role) return fail(std::string(invalid_role));
        const auto& preferred = state_.preferred_roles;
        // An empty list of preferences allows any valid role; otherwise the role must be in it.
        // The choice is kept in the state and not written to the settings.
        if (!preferred.empty() && std::ranges::find(preferred, *role) == preferred.end())
            return fail("Lane is not a lobby preference");
        state_.selected_role = *role;
        state_.hide_preview();
        return {};
    }

    const CommandCall& call_;
    settings::Settings& settings_;
    const PoolAccount& account_;
    PoolState& state_;
};

Result<Json> update_pool(const bridge::ServiceContext& context, const CommandCall& call) {
    const auto account = draft::pool_account_identity(context);
    if (!account) return fail("BP pool account unavailable");
    Json snapshot;
    // This and the snapshot are declared outside the block because they are needed after the lock
    // is gone.
    bool is_resize = false;
    {
        const auto state = context.application.managed().get<draft::ChampionPool>().state.lock();
        if (state->account_key != account->key) return fail("BP pool unavailable");
        PoolUpdate update(call, context.settings, *account, *state);
        // Asked before run(), since the answer depends on the state that run() may change.
        is_resize = update.is_resize();
        TRY(update.run());
        snapshot = draft::pool_snapshot(*state, context.settings, account->digest);
    }
    // Happens without the lock. A resize is not announced to other pages, though its caller still
    // gets the snapshot.
    if (!is_resize) draft::announce_pool(context.application, snapshot);
    return snapshot;
}

// What the backend thinks of the pool, or of one champion in it. Whatever was begun for another account is dropped.
class PoolHealth {
public:
    // Names one champion in one role. Where no Question is given, the whole pool is meant.
    struct Question {
        std::string_view role;
        std::int64_t champion = 0;
        bool generate = false;
    };

    PoolHealth(const bridge::ServiceContext& context, const Scope& scope)
        : context_(context), scope_(scope), pool_(context.application.managed().get<draft::ChampionPool>()) {}

    // Answers in three ways: a refusal object if there is no account or the pool is not bound to
    // it, an error if the request fails or the account changes on the way, and otherwise the
    // backend's JSON. The member account_ is set first because the helpers below dereference it.
    Result<Json> ask(const std::optional<Question>& question) {
        account_ = draft::pool_account_identity(context_);
        if (!account_) return refusal("login_required");
        if (!is_bound()) return refusal("disabled");
        TRY(complete_inputs());
        const auto body = request_body(question);
        if (!body) return refusal("disabled");
        TRY(check_account());

        // Only a question that asks to generate gets the long limit; a stored explanation or the
        // health of the pool has 6 seconds.
        constexpr Duration usual_limit = 6s, longest_limit = 32s;
        const auto response = context_.application.managed().get<backend::Service>().ask_once(
            scope_, {.endpoint = question ? backend::endpoint::pool_explanation : backend::endpoint::pool_health,
                     .body = *body,
                     .limit = question && question->generate ? longest_limit : usual_limit,
                     .insists = true});
        if (!response.is_successful()) return fail(why(response));
        auto answer = response.json();
        if (!answer) return fail("Invalid BP pool health response");
        // The request can take up to 32 seconds, so an answer for an account that has since been
        // left is dropped here.
        TRY(check_account());
        return answer;
    }

private:
    // The cause "not offered" is passed on as it is, so a page can tell it apart; a missing token
    // reads as an unavailable account, and the rest share one general message.
    static std::string why(const backend::Attempt& failed) {
        const std::string_view cause = failed.error ? std::string_view(failed.error->cause()) : "";
        if (cause == backend::not_offered) return std::string(cause);
        return cause == backend::missing_token ? "BP pool account unavailable" : "BP pool health unavailable";
    }
    // A successful result in which access is denied. The empty roles object lets a page read that
    // member without a special case.
    static Json refusal(std::string_view reason) {
        return Json::object(
            {{"access", Json::object({{"granted", false}, {"reason", reason}})}, {"roles", Json::object()}});
    }

    bool is_bound() const { return pool_.state.lock()->account_key == account_->key; }
    Result<> check_account() const {
        // Compares the whole optional identity, so signing out counts as a change just as another
        // account does.
        return draft::pool_account_identity(context_) == account_ ? Result<>() : fail(std::string(account_changed));
    }

    // The draft's own look at what the player has played may not have come this far.
    Result<> complete_inputs() {
        constexpr std::string_view recent = "_bp_pool_recent";
        // Nothing is fetched if the recent games are already there. The lock ends with this
        // condition and is not held during the fetch below.
        if (pool_.state.lock()->inputs.contains(recent)) return {};
        const Json summoner = bridge::current_summoner(context_.bridge);
        const std::string_view puuid = trim(text_of(summoner["puuid"]));
        const auto client = bridge::current_lcu_connection(context_.bridge);
        // Without a player id or a client connection this is still a success, and the question
        // goes out with the inputs at hand.
        if (puuid.empty() || !client) return {};
        Json history =
            draft::fetch_local_pool_history(scope_, context_.application.managed().get<lcu::ClientLink>(),
                                            {.account = account_->key, .client = *client, .puuid = std::string(puuid)});
        if (history.is_null()) return {};
        TRY(check_account());
        const auto state = pool_.state.lock();
        // Tested again because the lock was free during the fetch: inputs that arrived meanwhile
        // are kept, and a state now bound to another account is left alone.
        if (state->account_key == account_->key && !state->inputs.contains(recent)) state->inputs = std::move(history);
        return {};
    }

    std::optional<Json> request_body(const std::optional<Question>& question) const {
        const auto state = pool_.state.lock();
        // The state may have been bound anew since is_bound() was asked; the empty result makes
        // ask() answer "disabled".
        if (state->account_key != account_->key) return {};
        const auto pools = draft::role_pools(*state, context_.settings, account_->digest);
        Json body = Json::object({{"heroPool", draft::hero_pool_json(pools)},
                                  {"recentByRole", draft::recent_by_role_counts(state->inputs)},
                                  {"clientCapabilities", Json::array({"bp_pool_v1"})}});
        if (question) {
            body.set("role", question->role);
            body.set("championId", question->champion);
            body.set("generate", question->generate);
        }
        return body;
    }

    const bridge::ServiceContext& context_;
    const Scope& scope_;
    draft::ChampionPool& pool_;
    std::optional<PoolAccount> account_;
};

Result<Json> ask_health(const bridge::ServiceContext& context, const CommandCall& call,
                        const std::optional<PoolHealth::Question>& question) {
    // Other windows get an error here, before any account lookup or request.
    if (call.window.label() != "main") return fail("BP pool health requires the main window");
    return PoolHealth(context, call.scope).ask(question);
}

}

void add_pool_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                       std::function<Result<>()> show_main_window) {
    registry.add("bp_pool_snapshot", [context](CommandCall&) { return pool_of_account(context); });
    registry.add("bp_pool_update", [context](CommandCall& call) { return update_pool(context, call); });
    // From the small window to the page that says what the pool lacks.
    registry.add("bp_pool_upgrade",
                 [context, show_main_window = std::move(show_main_window)](CommandCall&) -> Result<Json> {
                     // The event is sent only if the window could be shown; otherwise the caller
                     // gets the error.
                     TRY(show_main_window());
                     bridge::emit_to_window(context.application, "main", "bp-pool-upgrade", Json::object({}));
                     return Json();
                 });
    registry.add("bp_pool_health", [context](CommandCall& call) { return ask_health(context, call, {}); });
    registry.add("bp_pool_explain", [context](CommandCall& call) -> Result<Json> {
        const auto role = draft::pool_role_from_position(call.text("lane"));
        if (!role) return fail(std::string(invalid_role));
        const auto champion = call["championId"].as_i64();
        // Role and champion are checked before the backend is involved, so a malformed question
        // costs no request.
        if (!champion || !draft::draft_champion_id(*champion)) return fail("Invalid BP pool champion");
        return ask_health(context, call,
                          PoolHealth::Question{*role, *champion, call["generate"].as_bool().value_or(false)});
    });
}

}
