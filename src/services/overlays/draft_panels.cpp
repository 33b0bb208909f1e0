/*
 * Hands the calls about draft panels to missing under one shared feature name, with the type added
 * where a bool or Json is returned. No argument is read and no state is kept. Only
 * draft_challenge_enabled answers by itself, with a fixed false.
 */
#include "services/overlays/draft_panels.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

std::optional<DraftView> DraftPanelProjectionStore::of_session(std::string_view) const {
    return missing<"overlays: draft panels">();
}
bool draft_challenge_enabled() { return false; }
bool draft_panel_enabled(const settings::Settings&, int) { return missing<"overlays: draft panels", bool>(); }
Result<> require_active_draft_panel(const bridge::ServiceContext&, const WebWindow&, int) {
    return missing<"overlays: draft panels">();
}
Result<> ensure_draft_panel_window(const bridge::ServiceContext&, const WebWindow&) {
    return missing<"overlays: draft panels">();
}
Json build_draft_panel_view(const DraftView&, int, Json) { return missing<"overlays: draft panels", Json>(); }
Result<Json> overlay_draft_panel_state(const bridge::ServiceContext&, const WebWindow&, const Json&) {
    return missing<"overlays: draft panels">();
}

}
