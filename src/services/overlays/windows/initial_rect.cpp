/*
 * Chooses where an overlay window opens, from its label and the game's phase. A Placement is built
 * for one question: its constructor gathers the session's mode, the monitors and the memory key,
 * and find() sends the label to the rule that fits it. Several rules try a remembered place first
 * and compute one when it is absent or refused. The main overlay has the longest path, split by
 * draft or match and then by mode. An empty answer means that there is no place to give for now.
 */
#include "base/core/log.hpp"
#include "base/game/game_phase.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/content/surface_visuals.hpp"
#include "services/overlays/places/build_layout.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/pregame_layout.hpp"
#include "services/overlays/places/pregame_rects.hpp"
#include "services/overlays/places/workspace.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/pregame_scale.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::placement"};

// One question, with all that the answers go by.
class Placement {
public:
    // Fields are initialised in the order of their declaration below, and key_ is made from
    // is_mayhem_, so is_mayhem_ has to stay declared before it. The monitors are read once, so the
    // steps of one answer measure against the same set.
    Placement(const bridge::ServiceContext& context, std::string_view label, GamePhase phase)
        : context_(context),
          memories_(context.application.managed().get<WindowMemoryStore>()),
          workspace_(context.application.managed().find<Workspace>()),
          label_(label),
          phase_(phase),
          is_mayhem_(bridge::is_current_session_mayhem(context.bridge)),
          in_match_(is_loading_or_playing(phase)),
          in_draft_(phase == GamePhase::champ_select),
          key_(overlay_memory_key(label, phase, is_mayhem_)),
          monitors_(current_monitors()) {}

    // The first rule that matches wins. Mode-specific rules also test the mode or phase:
    // "overlay-mayhem" before play has begun drops to the remembered place at the end, like a
    // label that no rule names.
    std::optional<LogicalRect> find() const {
        if (label_ == main_overlay) return of_main_overlay();
        if (draft_panel_from_label(label_)) return of_draft_panel();
        if (label_ == "overlay-build") return of_build_overlay();
        if (label_ == "overlay-mayhem-draft" && is_mayhem_)
            return mayhem_draft_rail_rect(context_.bridge, monitors_).value_or(usual());
        if (label_ == "overlay-mayhem" && is_mayhem_ && is_playing(phase_)) return of_augments();
        if (label_ == "overlay-postgame") return of_review_card();
        const auto remembered = remembered_in_reach();
        const bool again = remembered && economy_rect_acceptable(context_.settings, monitors_, label_, *remembered);
        return again ? *remembered : usual();
    }

private:
    LogicalRect usual() const { return first_overlay_panel_rect(context_.bridge, monitors_, label_); }

    // The card's present height is passed on if its window can be read. The companion's rect
    // counts only while it is visible, and a failure to read its visibility counts as hidden.
    LogicalRect of_review_card() const {
        const auto now = window_logical_rect(context_.application.window(label_));
        const auto companion = context_.application.window("companion-pet");
        const bool is_seen = companion && companion->is_visible().value_or(false);
        return review_card_rect(usual(), now ? std::optional(now->height) : std::nullopt,
                                is_seen ? window_logical_rect(companion) : std::nullopt);
    }

    // Where the user has left the window; where it is held while he moves it.
    std::optional<LogicalRect> remembered_in_reach() const {
        if (!label_has_window_memory(label_)) return {};
        auto rect = memories_.cached_window_memory(key_);
        // For these windows a rect held by the workspace replaces the stored one, even when
        // nothing is stored, and either then goes through the workspace's own rule. The main
        // overlay joins in only during a Mayhem match; in a draft it keeps its plain memory.
        const bool is_panel = label_ == "overlay-economy" || (label_ == main_overlay && is_mayhem_ && in_match_);
        if (is_panel && workspace_) {
            if (const auto held = workspace_->workspace_held_rect(label_)) rect = held;
            if (rect) rect = workspace_rect_for_label(*workspace_, context_.settings, label_, *rect);
        }
        if (rect && label_ == economy_window) rect = on_present_game(*rect);
        // The monitor test comes last because the steps above may have changed the rect. An empty
        // result makes the callers compute a place.
        return rect ? monitor_rect_overlapping(monitors_, *rect) : std::nullopt;
    }

    // The rect is carried over only when both the viewport stored with the memory and the present
    // one are known. A rect held by the workspace is left alone, since it doesn't come from that
    // memory.
    LogicalRect on_present_game(const LogicalRect& rect) const {
        const auto then = memories_.reference_viewport(key_), now = game_client_bounds(context_.bridge, monitors_);
        const bool is_held = workspace_ && workspace_->workspace_held_rect(label_);
        return then && now && !is_held ? carried_over(rect, *then, *now) : rect;
    }

    // A game in progress is tested before the phase, and then the answer is the client's bounds or
    // nothing, with no fallback to a panel.
    std::optional<LogicalRect> of_main_overlay() const {
        if (is_overlay_game_in_progress(context_.bridge)) return game_client_bounds(context_.bridge, monitors_);
        if (in_draft_ && is_mayhem_) return in_mayhem_draft();
        if (in_draft_) {
            const LogicalRect rect = in_rift_draft();
            // A compact panel keeps its size; other sizes are fitted to the height of the text.
            if (is_compact_panel_size(rect.width, rect.height)) return rect;
            return as_tall_as_text(rect, context_.bridge.area<OverlayState>().lock()->pregame_text_height,
                                   settings::pregame_visual_scale(context_.settings));
        }
        auto remembered = remembered_in_reach();
        if (!in_match_) return remembered.value_or(usual());
        // Only places for a match are clamped here. Outside one, the remembered rect was already
        // returned as it is.
        if (remembered) remembered = clamp_main_overlay_ingame(context_.settings, monitors_, *remembered, is_mayhem_);
        if (is_mayhem_) return in_mayhem_match(remembered);
        return remembered.value_or(main_overlay_ingame_panel_rect(context_.bridge, monitors_, false));
    }

    LogicalRect in_rift_draft() const {
        using Layout = PregameLayout;
        // Copied whole, so mode and view come from the same moment and the state isn't locked
        // during the calls below.
        const Layout layout = context_.bridge.area<OverlayState>().lock()->pregame_layout;
        const double scale = settings::pregame_visual_scale(context_.settings);
        const LogicalRect area = game_monitor_work_area(context_.bridge, monitors_);
        // Docking outranks a remembered place: the panel follows the client's window, and the
        // stored memory isn't read.
        if (layout.mode == Layout::Mode::docked)
            return anchored_draft_panel_rect(league_client_window_rect(context_.bridge, monitors_), layout.view, area,
                                             window_logical_rect(context_.application.window(label_)).value_or(usual()),
                                             scale)
                .rect;

        // Without a mode the stored view is ignored and the panel opens expanded.
        const PregameView view = layout.mode == Layout::Mode::none ? PregameView::expanded : layout.view;
        // A remembered rect is fitted to the area of its own monitor, while the default goes on
        // the game's monitor. The default also serves when stored_draft_panel_rect refuses the
        // memory.
        if (rift_pregame_manual_placement(context_.settings))
            if (const auto remembered = memories_.cached_window_memory(key_))
                if (const auto again = stored_draft_panel_rect(view, *remembered,
                                                               monitor_area_for_rect(monitors_, *remembered), scale))
                    return *again;
        return default_draft_panel_rect(view, area, scale);
    }

    // With manual placement off the memory isn't looked at, so turning that setting off is enough
    // to bring the default back.
    LogicalRect in_mayhem_draft() const {
        if (mayhem_pregame_manual_placement(context_.settings))
            if (const auto remembered = remembered_in_reach())
                if (const auto again = remembered_mayhem_pregame_rect(monitors_, *remembered)) return *again;
        return default_mayhem_pregame_rect(monitors_, usual());
    }

    // Only while this build has no overlays for the mode's matches; otherwise the main overlay covers the game.
    LogicalRect in_mayhem_match(const std::optional<LogicalRect>& remembered) const {
        const LogicalRect game =
            game_client_bounds(context_.bridge, monitors_).value_or(game_monitor_work_area(context_.bridge, monitors_));
        const LogicalRect rect =
            mayhem_main_ingame_rect(game, remembered, memories_.reference_viewport(key_),
                                    surface_visual_scale(context_.settings, "mayhem-build").value_or(1));
        if (!workspace_) return rect;
        // The workspace is told the rect as it was before its own rule changes it. While the match
        // is loading, that rule is skipped and the rect is used unchanged.
        workspace_->note_mayhem_main_rect_applied(rect);
        return is_playing(phase_) ? workspace_rect_for_label(*workspace_, context_.settings, label_, rect) : rect;
    }

    // Only the corner is remembered. The size always comes from the constants, so a memory stored
    // with another width or height still gives a panel of the present size.
    LogicalRect of_draft_panel() const {
        if (const auto remembered = memories_.cached_window_memory(key_)) {
            const LogicalRect again{remembered->x, remembered->y, draft_panel_width, draft_panel_height};
            if (monitor_rect_overlapping(monitors_, again)) return again;
        }
        return usual();
    }

    std::optional<LogicalRect> of_build_overlay() const {
        const auto placement = compute_build_overlay_placement(
            context_.bridge, context_.application.managed().get<BuildPreferences>(), monitors_);
        return placement ? std::optional(placement->logical) : std::nullopt;
    }

    std::optional<LogicalRect> of_augments() const {
        const auto rect = mayhem_overlay_ingame_rect(context_.bridge, monitors_);
        if (!rect) log::debug(target, "orchestrator: waiting for game client bounds", {{"label", label_}});
        return rect;
    }

    const bridge::ServiceContext& context_;
    const WindowMemoryStore& memories_;
    // Null when the application has no workspace, so each use has to be guarded.
    Workspace* const workspace_;
    // A view of the caller's text, which is enough because a Placement lives only for one call of
    // initial_overlay_rect.
    const std::string_view label_;
    const GamePhase phase_;
    const bool is_mayhem_, in_match_, in_draft_;
    const std::string_view key_;
    const Monitors monitors_;
};

}

// Callers have to expect an empty answer, for instance when the game client's bounds aren't known;
// put_windows_back then leaves the window where it is.
std::optional<LogicalRect> initial_overlay_rect(const bridge::ServiceContext& context, std::string_view label,
                                                GamePhase phase) {
    return Placement(context, label, phase).find();
}

}
