/*
 * Settles which champions stand for each role and shows the result to pages, the draft and the
 * backend. For each known role, role_pools prefers the list that the player saved in the settings
 * and otherwise works one out from recent games and mastery. The saved lists go by the account
 * digest alone, while PoolState is bound to the account and sign-in through set_account, which has
 * to run before new inputs are stored. The functions that take a PoolState don't lock it;
 * set_pool_inputs and draft_pool_context do so themselves.
 */
#include "services/draft/champion_pool.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/roles.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/settings/pregame_scale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::draft {

namespace {

constexpr std::size_t most_heroes = 5;
constexpr std::string_view recent = "_bp_pool_recent";

// Entries that aren't integers are skipped without a word, so the result can be shorter than the
// list.
std::vector<std::int64_t> integers_of(const Json& list) {
    std::vector<std::int64_t> numbers;
    for (const Json& entry : list.items())
        if (const auto number = entry.as_i64()) numbers.push_back(*number);
    return numbers;
}

// Reads two stored forms: a list of heroes and source, or an object with those names. Any source
// but "user" counts as not saved, so the pool is worked out anew. An empty list from the user is
// still a saved pool.
std::optional<RolePool> saved_pool(const settings::SettingValue& stored) {
    if (!stored) return {};
    const bool is_list = stored->is_array();
    const Json& heroes = is_list ? (*stored)[0] : (*stored)["heroes"];
    const Json& source = is_list ? (*stored)[1] : (*stored)["source"];
    if (!heroes.is_array() || source.as_text() != "user") return {};
    return RolePool{clean_pool(integers_of(heroes)), true};
}

// The order decides who gets in, because clean_pool keeps the first five. Recent champions come
// first and aren't checked against the eligible ones; mastery only fills up. With recent 103 and
// 1, mastery 103, 7 and 99, and only 103 and 7 eligible, the candidates 103, 1, 103, 7 become 103,
// 1, 7, if draft_champion_id takes them all.
RolePool worked_out_pool(const PoolState& state, std::string_view role) {
    std::vector<std::int64_t> candidates = integers_of(state.inputs[recent][role]);
    const std::vector<std::int64_t> eligible = integers_of(state.eligible_by_role[role]);
    for (const Json& mastery : state.inputs["mastery"].items())
        if (const auto champion = mastery["championId"].as_i64())
            if (std::ranges::find(eligible, *champion) != eligible.end()) candidates.push_back(*champion);
    return {clean_pool(candidates), false};
}

// Compares pairs of count and "is mid", so mid wins every tie, also when nothing was played.
// Between two other roles with equal counts the later in known_match_roles wins, since only a
// smaller pair is passed over.
std::string_view most_played_role(const PoolState& state) {
    std::string_view found = match_role_label(MatchRole::mid);
    std::pair<std::size_t, bool> most{0, true};
    for (const MatchRole role : known_match_roles) {
        const std::string_view label = match_role_label(role);
        const std::pair played{integers_of(state.inputs[recent][label]).size(), role == MatchRole::mid};
        if (played < most) continue;
        most = played;
        found = label;
    }
    return found;
}

}

// Gives nothing without a sign-in token, a puuid or a reachable League client. A new token changes
// the key but not the digest, so saved pools are found again after another sign-in while PoolState
// starts afresh.
std::optional<PoolAccount> pool_account_identity(const bridge::ServiceContext& context) {
    const auto token = settings::runtime_auth_token(context.settings);
    const Json summoner = bridge::current_summoner(context.bridge);
    const std::string_view puuid = trim(text_of(summoner["puuid"]));
    if (!token || puuid.empty() || !bridge::lcu_transport_status(context.bridge).available) return {};
    std::string digest = sha256_hex(puuid);
    // The key has to be built before the digest is moved away in the next line.
    std::string key = digest + ":" + sha256_hex(*token);
    return PoolAccount{std::move(digest), std::move(key)};
}

// Everything goes at once, preferred roles and queue state included, so that nothing of one
// account is mixed with another. The key is set after the reset, which would empty it.
void PoolState::set_account(const std::string& key) {
    if (account_key == key) return;
    *this = {};
    account_key = key;
}

// Only these two are emptied; other fields of the preview and last_request stay.
void PoolState::hide_preview() {
    preview.set("pool", Json::array());
    preview.set("bans", Json::array());
}

// Roles and panel flags share this form, for example "bpPoolV1:<digest>:MID" and
// "bpPoolV1:<digest>:collapsed", so a flag must not be named like a role.
std::string pool_setting_key(std::string_view account_digest, std::string_view name) {
    return fmt::format("bpPoolV1:{}:{}", account_digest, name);
}

// Keeps the first appearance of each champion, in the given order: with valid ids, 1, 1, 2, 3, 4,
// 5, 6 becomes 1, 2, 3, 4, 5. Duplicates and refused ids take no place.
std::vector<std::int64_t> clean_pool(const std::vector<std::int64_t>& heroes) {
    std::vector<std::int64_t> kept;
    for (const std::int64_t hero : heroes)
        if (kept.size() < most_heroes && draft_champion_id(hero) && std::ranges::find(kept, hero) == kept.end())
            kept.push_back(hero);
    return kept;
}

RolePools role_pools(const PoolState& state, const settings::Settings& settings, std::string_view account_digest) {
    RolePools pools;
    for (const MatchRole role : known_match_roles) {
        const std::string_view label = match_role_label(role);
        auto saved = saved_pool(settings.read_setting_value(pool_setting_key(account_digest, label)));
        pools[std::string(label)] = saved ? *std::move(saved) : worked_out_pool(state, label);
    }
    return pools;
}

Json hero_pool_json(const RolePools& pools) {
    Json object = Json::object();
    for (const auto& [role, pool] : pools)
        if (pool.is_saved || !pool.heroes.empty()) object.set(role, pool.heroes);
    return object;
}

// Counts the first twenty entries of each role, so the order of the list decides which games are
// left out. A role without games still gets an empty object.
Json recent_by_role_counts(const Json& inputs) {
    constexpr std::size_t most_games = 20;
    Json counts = Json::object();
    for (const MatchRole role : known_match_roles) {
        std::map<std::int64_t, int> played;
        const auto heroes = integers_of(inputs[recent][match_role_label(role)]);
        for (const std::int64_t hero : heroes | std::views::take(most_games)) ++played[hero];
        Json& of_role = counts.set(match_role_label(role), Json::object());
        for (const auto& [hero, games] : played) of_role.set(std::to_string(hero), games);
    }
    return counts;
}

// The selected role counts only if it is among the preferred ones, or if there are none: with TOP
// and MID preferred and JUNGLE selected, the answer is TOP. The result may point into the state,
// so it must not outlive it or the lock around it.
std::string_view current_pool_role(const PoolState& state) {
    const auto& preferred = state.preferred_roles;
    if (state.selected_role &&
        (preferred.empty() || std::ranges::find(preferred, *state.selected_role) != preferred.end()))
        return *state.selected_role;
    return preferred.empty() ? most_played_role(state) : std::string_view(preferred.front());
}

// The check comes first so that an empty or unknown position gives nothing instead of whatever
// normalize_draft_role would make of it.
std::optional<std::string_view> pool_role_from_position(std::string_view position) {
    if (!one_of(ascii_upper(position), {"TOP", "JUNGLE", "MIDDLE", "MID", "BOTTOM", "ADC", "UTILITY", "SUPPORT"}))
        return {};
    return normalize_draft_role(position);
}

Json pool_preview_body(const PoolState& state, const settings::Settings& settings, std::string_view account_digest) {
    return Json::object({{"role", current_pool_role(state)},
                         {"heroPool", hero_pool_json(role_pools(state, settings, account_digest))},
                         {"clientCapabilities", Json::array({"bp_pool_v1"})}});
}

Json pool_snapshot(const PoolState& state, const settings::Settings& settings, std::string_view account_digest) {
    // Only a stored true switches a flag on; a missing value or another type counts as off.
    const auto is_on = [&](std::string_view name) {
        const auto stored = settings.read_setting_value(pool_setting_key(account_digest, name));
        return stored && stored->as_bool() == true;
    };
    // Without preferred roles every known role is offered, while "preferred" itself stays empty,
    // so that a page can tell the two cases apart.
    Json choices = state.preferred_roles, roles = Json::object();
    if (choices.empty())
        for (const MatchRole role : known_match_roles) choices.push(match_role_label(role));
    for (const auto& [role, pool] : role_pools(state, settings, account_digest))
        roles.set(role, Json::object({{"heroes", pool.heroes}, {"source", pool.source()}}));
    return Json::object({{"enabled", true},
                         {"role", current_pool_role(state)},
                         {"queue", state.queue_active},
                         {"choices", std::move(choices)},
                         {"preferred", state.preferred_roles},
                         {"roles", std::move(roles)},
                         {"bans", state.preview["bans"]},
                         {"pool", state.preview["pool"]},
                         {"collapsed", is_on("collapsed")},
                         {"guideSeen", is_on("guideSeen")},
                         {"scale", settings::pregame_visual_scale(settings)},
                         {"dragAllowed", !state.ready_check}});
}

Json no_pool_snapshot() { return Json::object({{"enabled", false}}); }

void announce_pool(Application& application, const Json& snapshot) {
    bridge::emit_to_all(application, "bp-pool-state", snapshot);
}

// The account is worked out before the lock is taken, so the lock isn't held while the client is
// asked. set_account must come before the inputs are stored, because a change of account empties
// them.
void set_pool_inputs(const bridge::ServiceContext& context, const Json& history) {
    auto* pool = context.application.managed().find<ChampionPool>();
    const auto account = pool_account_identity(context);
    if (!pool || !account) return;
    const auto state = pool->state.lock();
    state->set_account(account->key);
    if (state->inputs != history) state->inputs = history;
}

// Unlike set_pool_inputs this doesn't switch the state to the present account: if the keys differ
// it gives null, so that nobody gets pools worked out from another account's games.
Json draft_pool_context(const bridge::ServiceContext& context) {
    const auto* pool = context.application.managed().find<ChampionPool>();
    const auto account = pool_account_identity(context);
    if (!pool || !account) return {};
    const auto state = pool->state.lock();
    if (state->account_key != account->key) return {};
    return hero_pool_json(role_pools(*state, context.settings, account->digest));
}

}
