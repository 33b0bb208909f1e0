#include "services/overlays/content/postgame_popup.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

bool postgame_popup_recall_ready(std::string_view) { return missing<"overlays: review after the match", bool>(); }
void follow_postgame_popup(std::string_view, bool, bool) { missing<"overlays: review after the match">(); }

}
