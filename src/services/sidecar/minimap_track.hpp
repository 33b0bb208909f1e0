#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/sidecar/minimap_box.hpp"
#include "services/sidecar/panel_positions.hpp"

// What one frame shows on the minimap of a match that is being recorded.
namespace tarnivel::sidecar {

struct MinimapTrackFrame {
    enum class Scope : std::uint8_t { none, both_teams, allies };  // whose places were taken

    struct Position {
        std::string champion;
        std::uint16_t x = 0, y = 0;  // of the map, up to 14820
        double confidence = 0;
    };
    // Where somebody was in an earlier frame, as it has turned out since
    struct SettledPosition : Position {
        std::string position_recovery, confidence_kind;  // how that was found out
        bool estimated = false;
    };
    struct Settlement {
        std::uint64_t source_frame_id = 0, captured_at_ms = 0;  // of the earlier frame
        std::uint64_t lag_frames = 0;
        std::vector<SettledPosition> positions;
    };

    std::int64_t game_id = 0;
    std::uint64_t captured_at_ms = 0, game_time_ms = 0;
    std::string source;  // which run of the sidecar
    std::uint64_t generation = 0, sequence = 0;
    std::optional<MinimapBox> bounds;
    Scope scope = Scope::none;
    std::vector<Position> positions;
    std::vector<std::string> blocked;  // champions who can't be placed in this frame
    std::optional<std::uint64_t> source_frame_id;
    std::vector<Settlement> settled;
};

inline constexpr std::uint16_t last_map_unit = 14'820;
inline constexpr std::uint64_t last_game_ms = 86'400'000;

bool is_compact_identifier(std::string_view text);  // 1 to 32 ASCII letters and digits

// Whether a place that was found in this way is an estimate; nothing for ways that don't count.
std::optional<bool> position_recovery_estimated(std::string_view recovery, std::string_view confidence_kind);

// None unless the frame is new and of this very match. When the map of a panel was read in place of the minimap, the
// allies that it shows are given besides; else that list is null.
std::optional<MinimapTrackFrame> minimap_track_frame(const Json& observation, const WatchedMatch& match,
                                                     const Json& panel_allies);

}
