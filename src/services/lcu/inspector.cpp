#include "services/lcu/inspector.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::lcu {

bool is_player_inspector_active(const bridge::BridgeState& state) {
    auto inner = state.inner.lock();
    return !inner->inspector_watchers.empty() || inner->inspector_active;
}

void start_inspector_refresh_pregame(ClientLink& link, const Json&) {
    if (is_player_inspector_active(link.bridge)) missing<"lcu: player inspector before a match">();
}

void start_inspector_refresh_ingame(ClientLink& link, const Json&) {
    if (is_player_inspector_active(link.bridge)) missing<"lcu: player inspector in a match">();
}

void start_inspector_reload_ingame(ClientLink& link, const Json&) {
    if (is_player_inspector_active(link.bridge)) missing<"lcu: player inspector's reload">();
}

void clear_player_inspector(ClientLink& link) {
    {
        auto inner = link.bridge.inner.lock();
        if (inner->inspector_generation < UINT64_MAX) ++inner->inspector_generation;
        inner->inspector_snapshot = {};
        inner->inspector_key.clear();
        inner->inspector_list = {};
    }
    missing<"lcu: player inspector's document without players">();
}

}
