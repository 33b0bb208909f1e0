/*
 * Answers both calls with missing and the same feature name; the arguments are unnamed and go
 * unread, so no panel changes place here.
 */
#include "services/overlays/draft_panel_placement.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

Result<> check_draft_panel_placement(const bridge::ServiceContext&, const WebWindow&, int) {
    return missing<"overlays: draft panels in windows of their own">();
}

Result<Json> place_draft_team_panel(const bridge::ServiceContext&, const WebWindow&, int, bool,
                                    std::optional<PhysicalPosition>) {
    return missing<"overlays: draft panels in windows of their own">();
}

}
