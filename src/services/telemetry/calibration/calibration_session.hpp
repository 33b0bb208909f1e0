#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "services/telemetry/calibration/capture_folder.hpp"
#include "services/telemetry/consent/gates.hpp"

// When a match may be recorded for calibration, and for whom. Cheap enough to be asked every second, and again before
// each write.
namespace tarnivel::telemetry {

// The player's yes to calibration: until he chooses it counts as given, but telemetry must be on as well. Its text
// changes with each choice. Nothing once he has said no.
std::optional<std::string> calibration_activation(const settings::Settings& settings, std::string_view user);
Result<> choose_calibration(settings::Settings& settings, std::string_view user, bool enabled, std::uint64_t now_ms);

// The recording of one match, under one word of its player
struct CalibrationSession {
    TelemetrySession player;
    std::string consent;
    CapturePlace place;
    std::uint64_t began_ms = 0;
    bool operator==(const CalibrationSession&) const = default;

    bool continues(const CalibrationSession& other) const;  // the same one, whenever it began
};

std::optional<std::string> calibrated_game(const bridge::BridgeState& state);  // the running match

std::optional<CalibrationSession> new_calibration_session(const bridge::ServiceContext& context);
bool is_still_allowed(const bridge::ServiceContext& context, const CalibrationSession& session);

}
