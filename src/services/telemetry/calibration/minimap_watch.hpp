#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "services/telemetry/calibration/calibration_session.hpp"
#include "services/telemetry/calibration/minimap_document.hpp"

namespace tarnivel::telemetry {

// Decides when a picture of the minimap helps: one to begin with, and then whenever the sidecar couldn't tell where
// the player is. One at a time, eight in a match, and never two within 45 s.
class MinimapWatch {
public:
    // With every frame; null where the sidecar saw nothing. What it answers is to be taken now, and ends with
    // `finish()`.
    std::optional<AwaitedPicture> observe(const CalibrationSession& session, const Json& seen, std::uint64_t now_ms);
    void finish() { is_taking_ = false; }

    void pause(const CalibrationSession& session);  // this match isn't recorded at the moment
    void count_stored(const CalibrationSession& session);

    // The match whose frames still come; nothing when the last is 3 s old
    std::optional<CalibrationSession> live_session(std::uint64_t now_ms) const;
    bool still_sees(const CalibrationSession& session, const SidecarSource& source, std::uint64_t now_ms) const;

private:
    std::optional<CalibrationSession> session_;
    std::optional<SidecarSource> source_;
    std::uint64_t last_frame_ms_ = 0, last_picture_ms_ = 0;
    std::size_t stored_ = 0;
    bool is_taking_ = false;
};

// Whether exactly one entry of the minimap is surely the player, at a place on the map
bool knows_own_position(const Json& seen);

}
