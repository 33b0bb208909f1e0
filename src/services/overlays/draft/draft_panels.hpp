#pragma once
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"

// The panels of a draft that the user has taken out of the main overlay: whether each may be there, and what its page
// shows and asks for.
namespace tarnivel::overlays {

// What the main overlay's page has made of the draft.
struct DraftView {
    std::string session_key;  // the draft that it belongs to
    bool is_light_theme = false;
    Json normalized_algo, bp, challenge;
};

// What the page of one panel gets; null for the team's panel, which shows the player inspector instead.
Json build_draft_panel_view(const DraftView& view, int panel, const Json& challenge_state);

// The last view that was published: a panel's page may load after that. One managed object.
class DraftPanelProjectionStore {
public:
    void replace(DraftView view) { *view_.lock() = std::move(view); }
    void clear_draft_panel_state() { view_.lock()->reset(); }

    // Null when nothing was published for this draft.
    Json panel_view(std::string_view session_key, int panel, const Json& challenge_state) const;

private:
    Guarded<std::optional<DraftView>> view_;
};

// Whether the user wants the panel in a window of its own, and it has something to show.
bool draft_panel_enabled(const settings::Settings& settings, int panel);

// Fails with "rift_draft_only" outside a draft on Summoner's Rift, and with "draft_panel_inactive" when the window
// isn't the panel's, or the panel is switched off or hidden by hand.
Result<> require_active_draft_panel(const bridge::ServiceContext& context, const WebWindow& caller, int panel);

// For commands that other windows may call too: one that is a draft panel must be active and visible.
Result<> ensure_draft_panel_window(const bridge::ServiceContext& context, const WebWindow& caller);

// What the panels' pages ask for, and how the main overlay's page publishes its view.
Result<Json> overlay_draft_panel_state(const bridge::ServiceContext& context, const WebWindow& caller,
                                       const Json& request);

}
