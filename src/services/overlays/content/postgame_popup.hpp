#pragma once
#include <functional>
#include <string_view>
#include "base/game/game_phase.hpp"

// The review of the last match, which comes up over the desktop once it has ended. Who makes it lies above this library
// and is named by set-up; until then there is none.
namespace tarnivel::overlays {

struct PostgamePopup {
    std::function<bool(GamePhase phase)> is_ready;  // there is one to come back to
    std::function<void(GamePhase phase, bool recall_allowed, bool is_wanted)> follow;
};
void set_postgame_popup(PostgamePopup popup);

bool postgame_popup_recall_ready(GamePhase phase);

// Called by every pass: shows the review when its time has come, and again when it is wanted.
void follow_postgame_popup(GamePhase phase, bool recall_allowed, bool is_wanted);

}
