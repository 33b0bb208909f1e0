#pragma once
#include "base/core/shared_json.hpp"
#include "services/overlays/scoreboard/scoreboard_reader.hpp"

namespace tarnivel::overlays {

// When the enemies' Flash comes back, as the coach keeps it. Managed by it.
class EnemyFlashTimers {
public:
    virtual ~EnemyFlashTimers() = default;

    struct Match {
        SharedJson snapshot;  // what the game told last; null outside a match
        Json enemy_lanes;     // by role
    };
    virtual Match match() const = 0;
    virtual void handle_scoreboard_click_flash(const FlashReport& report) = 0;
};

}
