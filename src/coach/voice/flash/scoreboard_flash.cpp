#include "coach/voice/flash/scoreboard_flash.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

ScoreboardFlash::Match ScoreboardFlash::match() const { return missing<"voice: timers of Flash", Match>(); }

void ScoreboardFlash::handle_scoreboard_click_flash(const overlays::FlashReport&) {
    missing<"voice: timers of Flash">();
}

}
