#pragma once
#include "services/overlays/scoreboard/enemy_flash_timers.hpp"

namespace tarnivel::coach {

// A click on the scoreboard starts the timer of an enemy's Flash.
class ScoreboardFlash : public overlays::EnemyFlashTimers {
public:
    Match match() const override;
    void handle_scoreboard_click_flash(const overlays::FlashReport& report) override;
};

}
