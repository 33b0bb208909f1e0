#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The champions that the player is ready to play in each role: at most five, chosen by him or worked out from what he
// plays. They belong to one League account; what is known only for this run also belongs to one sign-in.
namespace tarnivel::draft {

struct PoolAccount {
    std::string digest;  // of the League account: stored pools go by it
    std::string key;     // of the account and the sign-in
    bool operator==(const PoolAccount&) const = default;
};
std::optional<PoolAccount> pool_account_identity(const bridge::ServiceContext& context);

struct PoolState {
    std::string account_key;
    std::vector<std::string> preferred_roles;  // in the lobby
    std::optional<std::string> selected_role;
    std::optional<std::uint32_t> queue_panel_height;
    Json inputs;            // what the player has played: local_pool_history.hpp
    Json eligible_by_role;  // the backend's last word on who fits which role
    Json preview;           // its last answer: `pool` and `bans` are shown
    Json last_request;
    bool queue_active = false;
    bool ready_check = false;

    void set_account(const std::string& key);  // another one empties everything
    void hide_preview();                       // it was made for other champions
};

// A managed object. Its lock may be held while settings are read, not the other way round, and never across a request.
struct ChampionPool {
    Guarded<PoolState> state;
};

struct RolePool {
    std::vector<std::int64_t> heroes;
    bool is_saved = false;  // by the player
    std::string_view source() const { return is_saved ? "user" : "auto"; }
};
using RolePools = std::map<std::string, RolePool, std::less<>>;

std::string pool_setting_key(std::string_view account_digest, std::string_view name);
RolePools role_pools(const PoolState& state, const settings::Settings& settings, std::string_view account_digest);
std::vector<std::int64_t> clean_pool(const std::vector<std::int64_t>& heroes);
Json hero_pool_json(const RolePools& pools);     // a role without anybody stands there only when the player wanted that
Json recent_by_role_counts(const Json& inputs);  // {"MID": {"103": 2}, …}, of the last twenty games in each role
std::string_view current_pool_role(const PoolState& state);
std::optional<std::string_view> pool_role_from_position(std::string_view position);

// What the backend is asked for a preview of the next draft
Json pool_preview_body(const PoolState& state, const settings::Settings& settings, std::string_view account_digest);

// What pages see of the pool, or of none
Json pool_snapshot(const PoolState& state, const settings::Settings& settings, std::string_view account_digest);
Json no_pool_snapshot();
void announce_pool(Application& application, const Json& snapshot);

void set_pool_inputs(const bridge::ServiceContext& context, const Json& history);
Json draft_pool_context(const bridge::ServiceContext& context);  // null while the pool isn't this account's

}
