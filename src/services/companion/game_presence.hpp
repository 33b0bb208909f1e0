#pragma once
#include <set>
#include <span>
#include <utility>
#include "services/companion/presence_state.hpp"

// How what was seen of the machine changes what the companion knows of the player's games.
namespace tarnivel::companion {

// A process by its id and its name in lower-case ASCII letters, so that a later one with the same id is another.
using ProcessKey = std::pair<std::uint32_t, std::string>;
std::set<ProcessKey> collect_live_process_keys(std::span<const CompanionGameProcessSnapshot> processes);

// One look at the machine. Of processes only id, name and path need be known.
struct PresenceObservation {
    std::vector<CompanionGameProcessSnapshot> processes;
    std::optional<ForegroundWindow> foreground;
    DesktopSession desktop_session;
};
void apply_presence_observation(PresenceState& presence, PresenceObservation seen, std::string_view reason,
                                std::uint64_t now_ms);

// From time to time only the processes are looked at, so that none is missed.
void apply_process_watchdog_scan(PresenceState& presence, std::vector<CompanionGameProcessSnapshot> processes,
                                 std::string_view reason, std::uint64_t now_ms);

// Nothing that was found by the old catalogue stays.
void apply_game_catalog(PresenceState& presence, SharedGameCatalog catalog, std::string_view reason,
                        std::uint64_t now_ms);

// Whether the window fills its monitor, a few pixels more or less
FullscreenMode classify_fullscreen_mode(const std::optional<ForegroundWindow>& window);

}
