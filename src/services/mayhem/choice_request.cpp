/*
 * Builds the two forms of the question about an offer and decides whether what was last seen of
 * the player may go with it. current_runtime_context reads the shared KnownRuntimeContext and
 * gives it out only if session, match and age fit; the body functions then add it through
 * apply_runtime_context.
 */
#include "services/mayhem/choice_request.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/mayhem/session_generation.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::uint64_t context_lasts_ms = 3'000;

Json apply_runtime_context(Json body, const std::optional<MayhemRuntimeContext>& context) {
    // Gold and items are added separately, and an unknown one is left out of the body.
    if (context && context->item_ids) body.set("item_ids", *context->item_ids);
    if (context && context->current_gold) body.set("current_gold", *context->current_gold);
    return body;
}

}

std::optional<MayhemRuntimeContext> current_runtime_context(const bridge::ServiceContext& context) {
    bridge::BridgeState& state = context.bridge;
    if (!settings::is_runtime_authenticated(context.settings) || !bridge::is_current_session_mayhem(state) ||
        !is_playing(bridge::current_gameflow_phase(state)) || !bridge::current_game_id(state))
        return {};
    const auto identity = live_client::live_match_identity_key(state);
    const SessionGeneration generation = mayhem_generation_snapshot(state);
    // A guest or an unbound account isn't enough to identify a match, even if the stored identity
    // is equal.
    if (!generation.active || identity.user_scope == settings::guest_scope ||
        identity.account == settings::unbound_account)
        return {};

    const auto known = state.area<KnownRuntimeContext>().lock();
    const std::uint64_t now = state.clock().unix_ms_u64(), then = known->captured_at_ms;
    // A time ahead of the clock is refused before the unsigned subtraction could wrap. Captured at
    // 10'000, the context still holds at 13'000 and is gone at 13'001. The generation keeps out
    // what an earlier session left behind.
    if (known->match != identity || known->runtime_generation != generation.count || then > now ||
        now - then > context_lasts_ms)
        return {};
    return known->context;
}

Json choice_request_body_v3(std::string_view hero_key, std::string_view response_version, const OfferSlots& slots,
                            const std::optional<MayhemRuntimeContext>& context) {
    Json ids = Json::array();
    // Each slot takes its place, with or without an id, because needs_v2_compatibility compares
    // question and answer place by place.
    for (const MayhemOfferSlot& slot : slots) ids.push(slot.augment_id);
    return apply_runtime_context(
        Json::object(
            {{"hero_key", hero_key}, {"response_version", response_version}, {"offered_augment_ids", std::move(ids)}}),
        context);
}

Json choice_request_body_v2(std::string_view hero_key, const OfferSlots& slots,
                            const std::optional<MayhemRuntimeContext>& context) {
    Json texts = Json::array();
    for (const MayhemOfferSlot& slot : slots) texts.push(slot.ocr_text);
    return apply_runtime_context(
        Json::object({{"hero_key", hero_key}, {"response_version", "v2"}, {"offered_augments", std::move(texts)}}),
        context);
}

}
