#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/sidecar/capture_redaction.hpp"

namespace tarnivel::telemetry {

// The streams of a capture, in the order in which a package holds them. Each line is a JSON value.
namespace stream {
inline constexpr std::string_view decisions = "runtime_decision_events.jsonl", snapshots = "raw_game_snapshots.ndjson",
                                  health_frames = "raw_hp_frames.ndjson", events = "raw_live_client_events.ndjson";
inline constexpr std::string_view all[] = {decisions, snapshots, health_frames, events};
}

// What a capture was collected under. Only the last one covers pictures.
namespace policy {
inline constexpr std::string_view by_hand = "status_calibration_v1", automatic = "status_calibration_auto_v1",
                                  with_pictures = "status_calibration_auto_minimap_v2";
}

inline constexpr std::string_view calibration_roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
bool is_calibration_role(std::string_view role);

// Whom the names in a capture stand for: "Player1" and so on instead
struct CapturePlayers {
    sidecar::CaptureRedactionContext redaction;
    std::uint64_t known = 0;

    void learn(const Json& snapshot);  // ten at most
};

// What became of sending a capture by itself
struct CaptureUpload {
    std::string policy_version = std::string(policy::automatic), request_id, sha256;
    std::uint64_t size = 0;
    std::uint32_t attempts = 0;
    std::uint64_t next_retry_at_ms = 0;
    std::string status;
    std::optional<std::string> report_id;
};

// What is known of one capture, as its capture-meta.json keeps it
struct CaptureMeta {
    std::string schema_version = "status_calibration_capture_v1";
    std::string user, game_id, role = "UNKNOWN", client_version, channel;
    std::uint64_t created_at_ms = 0, updated_at_ms = 0;
    double start_sec = 0, end_sec = 0;  // of the game
    std::uint64_t bytes = 0;
    std::map<std::string, std::uint64_t, std::less<>> counts;  // of the lines in each stream
    bool truncated = false;
    std::uint64_t dropped_rows = 0;
    std::string evidence_boundary = "recorded_client_data";
    CapturePlayers players;
    std::string collection_policy = std::string(policy::by_hand);
    std::optional<CaptureUpload> upload;
    std::vector<Json> minimap_snapshots;

    static Result<CaptureMeta> read(const Json& record);
    std::string to_text() const;

    bool is_closed() const;  // it has been sent or never will be, so that nothing more belongs into it
    std::uint64_t rows(std::string_view stream) const;
    void count_dropped(std::uint64_t rows);
};

}
