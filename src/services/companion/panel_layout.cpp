/*
 * Keeps the form, height and side of one panel within the rules for its kind. The rules stand in a
 * fixed table, from which a new layout takes its first values and against which later modes and
 * heights are checked. Each change also replaces the reason and time of the last one.
 */
#include "services/companion/panel_layout.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

struct Rules {
    std::string_view schema;
    // A panel with fewer forms leaves the rest empty, and parse_mode() passes over those, so blank
    // text never counts as a form.
    std::array<std::string_view, 3> modes;  // the first one at first
    std::string_view side;                  // at first; none for a panel that has only one
    double least_height, most_height;

    // Infinity and NaN become the least height; std::clamp alone would let NaN through. For
    // replies 300 gives 220, 50 gives 70, and infinity gives 70 as well.
    double fit(double height) const {
        return std::isfinite(height) ? std::clamp(height, least_height, most_height) : least_height;
    }
};

const Rules& rules_of(Panel panel) {
    // In the order of the enum Panel, whose value is the index.
    static constexpr std::array<Rules, 3> rules{{
        {"tarnivel_companion_input_panel_layout_v1", {"inline", "wrapped", "stacked"}, "left", 76, 212},
        {"tarnivel_companion_reply_panel_layout_v1", {"compact", "standard", "expanded"}, "above", 70, 220},
        {"tarnivel_companion_menu_panel_layout_v1", {"compact", "expanded"}, "", 280, 492},
    }};
    return rules[static_cast<std::size_t>(panel)];
}

}

PanelLayout::PanelLayout(Panel panel, Change change)
    : panel_(panel),
      mode_(rules_of(panel).modes[0]),
      side_(rules_of(panel).side),
      requested_height_(rules_of(panel).least_height),
      applied_height_(requested_height_),
      last_change_(last_change_by(change)) {}

std::optional<std::string_view> PanelLayout::parse_mode(Panel panel, std::string_view text) {
    const std::string wanted = ascii_lower(trim(text));
    // Returns the table's own text and not the caller's, so mode_ can keep the view for good.
    for (const std::string_view mode : rules_of(panel).modes)
        if (!mode.empty() && mode == wanted) return mode;
    return {};
}

double PanelLayout::fit_height(Panel panel, double height) { return rules_of(panel).fit(height); }

void PanelLayout::resize(const Size& size, Change change) {
    mode_ = size.mode;
    // Both heights are fitted again here, whatever the caller has done, so the record stays within
    // the rules.
    requested_height_ = fit_height(panel_, size.requested_height);
    applied_height_ = fit_height(panel_, size.applied_height);
    last_change_ = last_change_by(change);
}

void PanelLayout::place(std::string_view side, Change change) {
    side_ = side;
    last_change_ = last_change_by(change);
}

Json PanelLayout::to_json() const {
    const Rules& rules = rules_of(panel_);
    Json layout = Json::object({{"schemaVersion", rules.schema},
                                {"mode", mode_},
                                {"appliedHeight", applied_height_},
                                {"minHeight", rules.least_height},
                                {"maxHeight", rules.most_height},
                                {"lastReason", last_change_.reason},
                                {"updatedAtMs", last_change_.at_ms}});
    if (side_.empty()) return layout;  // it always stands where it fits, at the height that it gets
    layout.set("placement", side_);
    layout.set("requestedHeight", requested_height_);
    return layout;
}

}
