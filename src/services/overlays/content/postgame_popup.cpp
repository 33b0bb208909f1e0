/*
 * Keeps the popup's functions behind one lock. Each call copies its function under the lock and
 * runs the copy after release, so the function may take its time or name another popup.
 */
#include "services/overlays/content/postgame_popup.hpp"
#include "base/core/async.hpp"

namespace tarnivel::overlays {

namespace {

Guarded<PostgamePopup>& named_popup() {
    static Guarded<PostgamePopup> popup;
    return popup;
}

}

void set_postgame_popup(PostgamePopup popup) { *named_popup().lock() = std::move(popup); }

bool postgame_popup_recall_ready(GamePhase phase) {
    const auto is_ready = named_popup().lock()->is_ready;
    return is_ready && is_ready(phase);
}

void follow_postgame_popup(GamePhase phase, bool recall_allowed, bool is_wanted) {
    if (const auto follow = named_popup().lock()->follow) follow(phase, recall_allowed, is_wanted);
}

}
