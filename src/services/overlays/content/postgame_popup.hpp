#pragma once
#include <string_view>

// The review of the last match, which comes up over the desktop once it has ended.
namespace tarnivel::overlays {

bool postgame_popup_recall_ready(std::string_view phase);  // there is one to come back to

// Called by every pass: shows the review when its time has come, and again when it is wanted.
void follow_postgame_popup(std::string_view phase, bool recall_allowed, bool is_wanted);

}
