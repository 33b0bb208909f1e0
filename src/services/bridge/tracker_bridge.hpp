#pragma once
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "base/game/game_phase.hpp"
#include "platform/tracker/tracker.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::bridge {

// Follows the client's and the game's windows from now to the end of the program, and tells the pages of them. Does
// nothing when it has been started already.
Result<> init_tracker_bridge(const ServiceContext& context);

// The tracker follows the game's window during a match and the client's at all other times.
Result<> retarget_tracker(GamePhase phase);
// It looks at all windows again; fails while there is no tracker.
Result<> request_tracker_refresh(std::string reason);
TargetProfile tracker_profile(GamePhase phase);

// The game's process that was last watched has ended, by a crash or as it should.
bool game_process_exit_observed();

// The tracker's callback.
void handle_tracker_event(const ServiceContext& context, const NativeEvent& event);

}
