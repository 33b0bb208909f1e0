#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/overlays/places/newest_report.hpp"
#include "services/overlays/places/rects.hpp"

namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::overlays {

// Where the main overlay's page has its panels, as it tells it.
struct WorkspaceSurfaceReport {
    struct Surface {
        std::string id;
        std::array<double, 4> rect{};  // left, top, right, bottom, in the page's own pixels
        double scale = 1;
        bool operator==(const Surface&) const = default;
    };
    std::string session;
    std::uint64_t epoch = 0, sequence = 0;
    std::array<double, 2> viewport{};  // width, height
    std::vector<Surface> surfaces;
    bool renew_only = false;  // says that the last report still holds
    bool operator==(const WorkspaceSurfaceReport&) const = default;
};

bool validate_workspace_surfaces(const WorkspaceSurfaceReport& report);

// What the parts of the workspace share: the main overlay's panels, and which windows the program itself has just
// placed, so that it doesn't take its own moves for the user's. One managed object.
class Workspace {
public:
    explicit Workspace(Clock& clock = system_clock()) : clock_(clock) {}

    // True when the report replaced or renewed the stored one.
    bool apply_workspace_report(const WorkspaceSurfaceReport& report, const WorkspaceSetting& made_in);
    std::optional<WorkspaceSurfaceReport> current_workspace_report(const WorkspaceSetting& now) const;

    // The place that a panel's window has while it is dragged.
    void hold_workspace_rect(std::string_view label, const LogicalRect& rect);
    void release_workspace_rect(std::string_view label);
    std::optional<LogicalRect> workspace_held_rect(std::string_view label) const;

    void note_workspace_placement_time(std::string_view label);
    bool recently_placed(std::string_view label) const;

    void note_mayhem_main_rect_applied(const LogicalRect& rect);
    bool mayhem_main_rect_recently_applied(const LogicalRect& rect) const;

private:
    struct Placed {
        LogicalRect rect;
        TimePoint at;
    };
    struct State {
        NewestReport<WorkspaceSurfaceReport> report;
        std::map<std::string, Placed, std::less<>> held;
        std::map<std::string, TimePoint, std::less<>> placed;
        std::optional<Placed> mayhem_main;
    };

    Clock& clock_;
    Guarded<State> state_;
};

// Where a panel's own window belongs: where it is held, else where it is, in the size that the user has set.
LogicalRect workspace_rect_for_label(const Workspace& workspace, const settings::Settings& settings,
                                     std::string_view label, const LogicalRect& current);

// The main overlay in a Mayhem match: at the right edge of the game, where the user last left it. The remembered place
// is measured against the reference viewport, if there is one.
LogicalRect mayhem_main_ingame_rect(const LogicalRect& viewport, const std::optional<LogicalRect>& remembered,
                                    const std::optional<LogicalRect>& reference, double size_factor);

}
