#pragma once
#include <string>
#include "base/game/live_match.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

// Whether the player has just got an item that the condition names. The game tells only what he holds, so it is
// compared with the last time; the first time is never a purchase.
struct ItemPurchase {
    Truth found = Truth::unknown;
    const LiveItem* item = nullptr;  // the player's new one, for the rule's text
};
// The key is the rule's, the condition's and the player's together: each rule sees every purchase for itself.
ItemPurchase evaluate_item_condition(ConditionMemory& memory, const std::string& key, const LivePlayer& player,
                                     const Json& condition);

}
