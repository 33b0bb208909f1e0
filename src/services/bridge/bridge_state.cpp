/*
 * Creates the inner record here, where BridgeInner is a complete type.
 */
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::bridge {

BridgeState::BridgeState(Clock& clock) : clock_(clock) { inner.value_ = std::make_shared<Guarded<BridgeInner>>(); }

}
