#include "services/telemetry/calibration/calibration_requests.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/telemetry/calibration/calibration_session.hpp"
#include "services/telemetry/calibration/capture_package.hpp"
#include "services/telemetry/calibration/capture_retention.hpp"

namespace tarnivel::telemetry {

namespace {

std::unexpected<Error> not_stored() { return fail("calibration_storage_failed"); }

struct CalibrationState {
    bool available = false, enabled = false, in_game = false;
    Json captures = Json::array();
};

Json to_json(CalibrationState state) {
    return Json::object({{"schemaVersion", "status_calibration_state_v1"},
                         {"available", state.available},
                         {"enabled", state.enabled},
                         {"consentVersion", policy::by_hand},
                         {"automaticPolicyVersion", policy::automatic},
                         {"automaticUploadEnabled", false},
                         {"gameInProgress", state.in_game},
                         {"retentionDays", capture_days},
                         {"maxCaptures", most_captures},
                         {"maxCompressedBytes", most_upload_bytes()},
                         {"captures", std::move(state.captures)}});
}

// Captures are never sent by themselves.
Json nothing_to_send() {
    return Json::object({{"schemaVersion", "status_calibration_auto_next_v1"},
                         {"available", true},
                         {"enabled", false},
                         {"item", nullptr}});
}

}

bool is_calibration_request(const Json& request) {
    constexpr std::uint64_t highest_status = 65'535;
    RecordReader read(request);
    const std::string action = read.text("action");
    if (action == "state") {
        static_cast<void>(read.find_text("expectedTokenHash"));
    } else if (action == "configure") {
        static_cast<void>(read.boolean("enabled"));
        static_cast<void>(read.text("consentVersion"));
    } else if (action == "automaticNext") {
        static_cast<void>(read.text("expectedTokenHash"));
        static_cast<void>(read.find_text("minimapPolicyVersion"));
    } else if (action == "automaticResult") {
        for (const char* member : {"expectedTokenHash", "captureId", "requestId"}) static_cast<void>(read.text(member));
        if (read.find_u64("httpStatus").value_or(0) > highest_status) read.refuse("httpStatus");
    } else if (action == "prepare") {
        static_cast<void>(read.text("captureId"));
    } else {
        read.refuse("action");
    }
    return read.result().has_value();
}

Json signed_out_calibration_state() { return to_json({}); }

CalibrationRequests::CalibrationRequests(const bridge::ServiceContext& context, CaptureRecorder& recorder,
                                         LostRows& lost, const TelemetrySession& player)
    : context_(context),
      recorder_(recorder),
      lost_(lost),
      player_(player),
      now_ms_(context.tasks.clock().unix_ms_u64()) {}

Result<Json> CalibrationRequests::answer(const Json& request) {
    const std::string_view action = text_of(request["action"]);
    const Json& expected = request["expectedTokenHash"];
    if (expected.is_text() && text_of(expected) != sha256_hex(player_.token))
        return fail("calibration_account_changed");
    const auto root = captures_of(player_.user);
    if (!root) return not_stored();
    TRY(hand_over_lost_rows());
    if (action == "automaticNext") return nothing_to_send();
    if (action == "prepare") return prepare({*root, player_.user, std::string(text_of(request["captureId"]))});
    if (action == "configure") TRY(configure(request));
    if (action == "automaticResult") TRY(note_result(*root, request));
    return state(*root);
}

Result<> CalibrationRequests::hand_over_lost_rows() {
    bool has_failed = false;
    for (const auto& [place, rows] : lost_.take_all_of(player_.user))
        if (has_failed)
            lost_.add(place, rows);
        else
            has_failed = !recorder_.add_lost_rows(place, rows);
    return has_failed ? not_stored() : Result<>();
}

Result<> CalibrationRequests::configure(const Json& request) {
    if (request["consentVersion"].as_text() != policy::by_hand) return fail("calibration_consent_required");
    const bool enabled = request["enabled"].as_bool() == true;
    return choose_calibration(context_.settings, player_.user, enabled, now_ms_) ? Result<>() : not_stored();
}

Result<> CalibrationRequests::note_result(const std::filesystem::path& root, const Json& request) {
    if (!calibration_activation(context_.settings, player_.user)) return fail("calibration_consent_required");
    return recorder_.record_upload_result({root, player_.user, std::string(text_of(request["captureId"]))},
                                          {.request_id = std::string(text_of(request["requestId"])),
                                           .receipt = request["receipt"],
                                           .http_status = request["httpStatus"].as_u64()},
                                          now_ms_);
}

Result<Json> CalibrationRequests::prepare(const CapturePlace& place) const {
    const auto is_running = [&] { return calibrated_game(context_.bridge) == place.game_id; };
    const auto in_progress = fail("calibration_in_progress");
    if (is_running()) return in_progress;
    if (!prune_captures(place.root, place.user, {}, now_ms_, most_captures)) return not_stored();
    const auto meta = load_capture(place);
    if (!meta) return fail("calibration_capture_not_found");
    auto package = package_capture(place, *meta);
    if (package && is_running()) return in_progress;
    return package;
}

Result<Json> CalibrationRequests::state(const std::filesystem::path& root) const {
    auto captures = list_captures(root, player_.user, calibrated_game(context_.bridge), now_ms_);
    if (!captures) return not_stored();
    return to_json({.available = true,
                    .enabled = calibration_activation(context_.settings, player_.user).has_value(),
                    .in_game = !gameflow_phase_allows_telemetry(bridge::current_gameflow_phase(context_.bridge)),
                    .captures = *std::move(captures)});
}

}
