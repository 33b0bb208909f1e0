#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "services/settings/settings.hpp"

// What goes by an overlay window's label alone.
namespace tarnivel::overlays {

inline constexpr std::string_view main_overlay = "overlay-main", economy_window = "overlay-economy";

// The panels of the draft that may stand in windows of their own, by their numbers.
inline constexpr std::array<std::string_view, 4> draft_panel_labels{"overlay-draft-bp", "overlay-draft-summary",
                                                                    "overlay-draft-challenge", "overlay-draft-team"};
inline constexpr std::array<std::string_view, 4> draft_panel_ids{"draft_bp", "draft_summary", "draft_challenge",
                                                                 "draft_team"};  // as pages name them
inline constexpr std::array<std::string_view, 4> draft_panel_pin_keys{"draftBpPinned", "draftSummaryPinned",
                                                                      "draftChallengePinned", "draftTeamPinned"};
std::optional<int> draft_panel_from_label(std::string_view label);

// Whether the panel stays above everything. Only the user's own no counts.
bool draft_panel_pinned(const settings::Settings& settings, int panel);

// Overlays that share a place always lie in the same order; a higher layer lies above a lower one.
int overlay_layer(std::string_view label);

// Only there during a match, where it leaves the mouse to the game.
bool is_ingame_only_overlay(std::string_view label);

}
