/*
 * Settles which line-up advice is about and for which account it holds. During champion select the
 * client's session is the source; otherwise it is the context of the selected player, taken from
 * the cache while fresh and else built from the client's data. The account digest changes with the
 * user, the player or the client's connection.
 */
#include "services/draft/draft_source.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/draft/selected_player.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/session_record.hpp"

namespace tarnivel::draft {

namespace {

constexpr Duration advice_lasts = 5s;

// The coach works it out every second of a match, with what the game itself tells.
Json cached_selected_context(const bridge::BridgeState& state, const std::string& key) {
    // The key must match as well as the age, or another player's context could be served. Advice
    // stored exactly 5 seconds ago still holds.
    const auto advice = state.area<SelectedPlayerAdvice>().lock();
    const bool holds = advice->key == key && state.clock().now() - advice->stored_at <= advice_lasts;
    return holds ? advice->context : Json();
}

}

bool is_drafting(const bridge::BridgeState& state) {
    return bridge::current_gameflow_phase(state) == GamePhase::champ_select;
}

std::optional<DraftSource> draft_source_payload(const bridge::ServiceContext& context) {
    const bridge::BridgeState& state = context.bridge;
    // Comes first, so a selected player can't take the place of a draft that is on.
    if (is_drafting(state)) return DraftSource{bridge::build_lcu_update_payload(state), false};
    const auto key = selected_player_context(context);
    if (!key) return {};
    Json played = cached_selected_context(state, *key);
    // Null means no usable cache here; if the built context is null too, there is no source.
    if (played.is_null())
        played = build_selected_context(bridge::lcu_update_payload(state), bridge::current_summoner(state));
    return played.is_null() ? std::nullopt : std::optional(DraftSource{std::move(played), true});
}

std::optional<std::string> draft_account_digest(const bridge::ServiceContext& context) {
    const auto token = settings::runtime_auth_token(context.settings);
    const auto connection = bridge::current_lcu_connection(context.bridge);
    const Json summoner = bridge::current_summoner(context.bridge);
    const auto player = settings::auth_identity_digest(token.value_or(""), trim(text_of(summoner["puuid"])));
    if (!player || !connection) return {};
    // Password and process id are included, so a restarted client gives another digest for the
    // same player. The array keeps the parts apart: "ab", "c" differs from "a", "bc".
    return sha256_hex(
        Json::array({*player, lcu::lcu_base_url(*connection), connection->password, connection->pid}).to_text());
}

}
