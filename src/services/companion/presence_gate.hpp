#pragma once
#include <string>

namespace tarnivel::companion {

struct RuntimeRecord;

// What the presence worker may do at the moment. Whatever holds back the companion, it goes on looking while its figure
// is shown, which must make room for a game, and while the desktop is out of sight, or it would never see the user
// back.
struct PresenceGate {
    bool tick = true, presence = true, window_catalog = true;
    std::string reason = "allowed";
};
PresenceGate presence_gate(const RuntimeRecord& record);

// Why the companion doesn't come when it is called; empty when it does.
std::string reason_not_to_come(RuntimeRecord record);

}
