#pragma once
#include <functional>
#include "base/game/game_phase.hpp"
#include "services/backend/service.hpp"
#include "services/draft/champion_pool.hpp"
#include "services/draft/client_rounds.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::draft {

// The pool beside the League client while the player queues. It lies above the draft.
struct PoolPanel {
    std::function<void(const Json& snapshot, std::uint32_t height)> place = [](auto&&...) {};
    std::function<void()> hide = [] {};
};

// What the lobby says of the player and his queue
struct LobbyPoolState {
    std::vector<std::string> preferred_roles;  // none unless he has named two that exist
    std::int64_t queue = 0;
    bool searching = false;
};
LobbyPoolState lobby_pool_state(const Json& lobby, std::int64_t known_queue);
bool pool_queue_active(GamePhase phase, const LobbyPoolState& lobby);

// Keeps the pool in step with the account, the lobby and the backend, and tells all windows when it looks different.
class PoolRefresh {
public:
    PoolRefresh(const bridge::ServiceContext& context, lcu::ClientLink& link, backend::Service& service,
                PoolPanel panel);

    void run(const Scope& scope);
    void pass(const Scope& scope);

private:
    void leave_account();
    void follow_account(const PoolAccount& account);
    bool read_lobby(const Scope& scope, const PoolAccount& account);  // false when the account has changed meanwhile
    std::optional<std::int64_t> queue_now(GamePhase phase, GamePhase phase_before) const;
    void update_queue(PoolState& state) const;
    Json take_over_lobby(const PoolAccount& account, bool in_lobby) const;  // and what a preview is asked for now
    bool preview_due(const Json& body, GamePhase phase, std::optional<std::int64_t> queue) const;
    bool request_preview(const Scope& scope, const PoolAccount& account, Json body);  // false as above
    void publish(const Json& snapshot);

    bool is_current(const PoolAccount& account) const { return pool_account_identity(context_) == account; }
    TimePoint now() const { return context_.tasks.clock().now(); }

    const bridge::ServiceContext context_;
    lcu::ClientLink& link_;
    backend::Service& service_;
    const PoolPanel panel_;
    ChampionPool& pool_;
    ClientRounds rounds_;

    std::string account_key_;
    LobbyPoolState lobby_;
    std::optional<std::int64_t> lobby_queue_;  // read in this pass
    TimePoint next_preview_{}, next_lobby_read_{};
    Json published_;
};

}
