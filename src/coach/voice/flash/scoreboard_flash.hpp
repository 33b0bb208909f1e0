#pragma once
#include "coach/voice/voice_call.hpp"
#include "services/overlays/scoreboard/enemy_flash_timers.hpp"

namespace tarnivel::coach {

// A click on the scoreboard starts the timer of an enemy's Flash.
class ScoreboardFlash : public overlays::EnemyFlashTimers {
public:
    ScoreboardFlash(const bridge::ServiceContext& context, VoiceWindows windows)
        : context_(context), windows_(std::move(windows)) {}

    Match match() const override;
    void handle_scoreboard_click_flash(const overlays::FlashReport& report) override;

private:
    const bridge::ServiceContext context_;
    const VoiceWindows windows_;
};

}
