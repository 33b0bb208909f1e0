#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// The last way of a reminder: what has fired is made into a card for the overlays, with or without a voice. A card that
// can't be shown after all costs its rule nothing.
namespace tarnivel::coach {

struct NoticeSurroundings {
    const Json& rules;          // in force
    bool live_bubbles = false;  // the player wants the coach's words in his role
    bool is_english = false;
};
void deliver_fired_notice(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                          const NoticeSurroundings& surroundings, const Json& notice);

// A call of the jungler whose words would end after its moment
bool jungle_call_too_late(const Json& card, std::uint64_t now_ms);

}
