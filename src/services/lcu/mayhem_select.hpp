#pragma once
#include "services/bridge/bridge_state.hpp"

// In the Mayhem mode champions are dealt out: what the player holds, may take from the bench and is offered.
namespace tarnivel::lcu {

// Null unless the session belongs to that mode. With the state's lock held.
Json build_mayhem_champ_select_context(const bridge::BridgeInner& inner, const Json& session);

// Keeps the context of this session for as long as it is the stored one.
void refresh_mayhem_champ_select_context(bridge::BridgeState& state, const Json& session);
void refresh_mayhem_context_from_store(bridge::BridgeState& state);

// A champion as these documents name it: {"id", "key", "name"}.
Json hero_for_id(const bridge::BridgeInner& inner, std::int64_t champion_id);
// Of the allies in a running game, those whose champion is known.
Json ingame_ally_heroes(const bridge::BridgeInner& inner, const Json& allies);

}
