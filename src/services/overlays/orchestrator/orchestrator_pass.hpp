/*
 * Declares the pass that compares the present state of the match, the settings and the windows
 * with what the windows were last made to follow. Inputs are gathered into one value and handed by
 * const reference to the helpers, so that all of them judge the same moment. A set of desired
 * labels is built beside them, and Followed joins the two for comparison with previous_. The
 * members below Parts carry over from one pass to the next, so one object has to serve all the
 * passes of a run.
 */
#pragma once
#include <optional>
#include <set>
#include <string>
#include "base/game/game_phase.hpp"
#include "services/overlays/draft/draft_panels.hpp"
#include "services/overlays/orchestrator/enforcement.hpp"
#include "services/overlays/orchestrator/mayhem_windows.hpp"
#include "services/overlays/orchestrator/pregame_surface.hpp"
#include "services/overlays/places/workspace.hpp"

namespace tarnivel::overlays {

class BuildOverlay;
class BuildPreferences;
class LifecycleSection;

// Looks at the match, the settings and the game's window ten times a second, decides which overlays there shall be, and
// has the windows follow. A pass in which nothing has changed only compares.
class OrchestratorPass {
public:
    // All but the last are references, and parts_ keeps a copy of this struct, so the objects
    // behind them must outlive the pass. Only build_overlay may be null and needs a check before
    // use.
    struct Parts {
        OverlayDesktop& desktop;
        bridge::BridgeState& bridge;
        const settings::Settings& settings;
        const WindowMemoryStore& memories;
        Workspace& workspace;
        DraftPanelProjectionStore& draft_views;
        BuildPreferences& build_preferences;
        BuildOverlay* build_overlay = nullptr;  // none where nobody plans items
    };
    explicit OrchestratorPass(const Parts& parts);

    void run();

private:
    using HiddenSet = std::set<std::string, std::less<>>;

    // What the pass goes by, read once.
    struct Inputs {
        bool authenticated = false;
        // A view and not a string. Followed keeps such a view beyond the pass, so it has to point
        // at text that lasts, such as a literal.
        std::string_view scene = "hidden";
        bool in_game = false;      // on Summoner's Rift, or where the Mayhem overlays are on
        bool mayhem_game = false;  // the latter
        bool game_gone = false;
        bool scoreboard_held = false;
        OrchestratorToggles toggles;
        OverlayMoment moment;

        // A draft seen before sign-in doesn't count, nor does the draft of a Mayhem match.
        bool is_draft_on_rift() const {
            return authenticated && moment.phase == GamePhase::champ_select && !moment.is_mayhem;
        }
        bool is_live_mayhem() const;
        bool is_other_mayhem_match() const { return is_live_mayhem() && !mayhem_game; }  // the overlays are off
    };

    // What the windows were last made to follow.
    struct Followed {
        OverlayMoment moment;
        std::string_view scene;
        bool in_game = false, mayhem_game = false;
        LabelSet desired;
        // The transparent comparison of HiddenSet lets a string_view be looked up without building
        // a string.
        HiddenSet manually_hidden;
        bool mouse_ignored = true;
        // Empty is unequal to both true and false, which keeps "not known yet" apart from
        // "hidden".
        std::optional<bool> mayhem_build_visible;
        std::uint64_t binding_generation = 0;
    };

    Inputs read_inputs();
    bool read_augment_readiness(const Inputs& inputs);
    void tell_scoreboard_hold(const Inputs& inputs);
    bool match_changed(const Inputs& inputs) const;
    bool inputs_changed(const Inputs& inputs) const;
    void hand_over_manual_hide(const Inputs& inputs);

    void add_build_overlay(const Inputs& inputs, LabelSet& desired);
    void prewarm_build_overlay();
    void settle_desired(const Inputs& inputs, LabelSet& desired);
    void log_gates(const Inputs& inputs, const LabelSet& desired);
    void lay_out_windows(const Inputs& inputs, const LabelSet& desired);
    void replace_workspace_panel_window(std::string_view label);
    void snap_main_overlay_to_game_bounds();
    void begin_scene(const Inputs& inputs, const LabelSet& desired);

    Followed now_followed(const Inputs& inputs, LabelSet desired) const;
    void apply_mouse_policy(const Inputs& inputs, const Followed& now);
    void reconcile(const Inputs& inputs, const Followed& now, LifecycleSection& section);
    void enforce(const Inputs& inputs, const Followed& now, LifecycleSection& section);
    void publish_overlay_runtime_snapshot(const Inputs& inputs, const LabelSet& desired, std::string_view reason);

    bool is_visible(std::string_view label) const { return enforcement_.visible().contains(label); }

    // Stays ahead of the objects below: members are initialised in the order of their declaration,
    // whatever order a constructor lists them in.
    const Parts parts_;
    OverlayReveal reveal_;
    OverlayEnforcement enforcement_;
    PregameSurface pregame_;
    MayhemWindows mayhem_;

    Followed previous_;
    bool augment_latch_ = false;
    // Empty until the first telling; false means that a released key was told.
    std::optional<bool> told_scoreboard_hold_;
    bool build_requested_ = false, build_available_ = false;
    std::optional<Bounds> build_place_;

    struct PresentationGates {
        bool auth = false, phase_map_allowed = false, feature = false, build_requested = false, foreground = false,
             surface_available = false, geometry_ready = false, tab_held = false, build_desired = false,
             economy_desired = false;
        // Being defaulted, it takes in every gate, also one that is added later.
        bool operator==(const PresentationGates&) const = default;
    };
    // While empty it equals no set of gates, not even one in which all are false.
    std::optional<PresentationGates> gates_;
};

}
