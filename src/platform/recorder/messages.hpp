#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>
#include "base/core/result.hpp"

// What the program and its recorder worker tell each other: a JSON object on each line, commands to the worker's
// standard input, events from its standard output. The members stand in the order in which they are written.
namespace tarnivel::recorder {

// The ways to the game's pictures: its window's own, its part of the screen, its window as the screen has it
enum class CaptureRouteMode : std::uint8_t { own_pictures, part_of_screen, visible_pictures };
std::string_view route_display_name(CaptureRouteMode route);    // "WgcWindowBorderless"
std::string_view capture_backend_name(CaptureRouteMode route);  // "windows_graphics_capture_game_window"

enum class AudioCapturePreference : std::uint8_t { game_audio, disabled };
enum class AudioCaptureBackend : std::uint8_t { game_alone, whole_system, disabled };

struct StartRequest {
    std::string session_id;
    std::uint64_t target_hwnd = 0;
    std::uint32_t target_pid = 0;
    std::uint64_t monitor_handle = 0;
    std::filesystem::path output_path;
    std::uint32_t output_width = 0, output_height = 0;
    std::uint32_t fps = 0;
    std::uint32_t bitrate_bps = 0;
    std::vector<CaptureRouteMode> preferred_routes;  // the best first
    AudioCapturePreference audio_preference{};
    std::uint64_t first_frame_timeout_ms = 0;  // for each route
    bool operator==(const StartRequest&) const = default;
};

struct Pause {
    std::uint64_t ack_id = 0;
    bool operator==(const Pause&) const = default;
};
struct Resume {
    std::uint64_t ack_id = 0;
    bool operator==(const Resume&) const = default;
};
struct RequestSnapshot {
    std::uint64_t request_id = 0;
    std::filesystem::path png_path;
    bool operator==(const RequestSnapshot&) const = default;
};
struct Stop {
    bool operator==(const Stop&) const = default;
};

// A short trial of the encoder in place of a recording
struct ProbeRequest {
    std::filesystem::path output_path;  // gets a copy of the trial's file
    std::uint32_t width = 0, height = 0;
    std::uint32_t fps = 0;
    std::uint32_t bitrate_bps = 0;
    bool with_audio = false;
    bool operator==(const ProbeRequest&) const = default;
};

using HostCommand = std::variant<StartRequest, Pause, Resume, RequestSnapshot, Stop, ProbeRequest>;

// Times in _unix_ms are the wall clock's; those in _qpc_100ns are the monotonic clock's, in units of 100 ns.
struct Started {
    std::string capture_backend;
    CaptureRouteMode route{};
    std::string encoder_name, adapter_name;
    AudioCaptureBackend audio_backend = AudioCaptureBackend::disabled;
    std::optional<std::string> audio_warning;
    std::uint32_t width = 0, height = 0, fps = 0;
    std::uint32_t bitrate_bps = 0;  // as it was asked for
    std::optional<std::string> fallback_reason;
    bool operator==(const Started&) const = default;
};
struct FirstFrame {
    std::uint64_t observed_at_unix_ms = 0;
    std::int64_t first_qpc_100ns = 0;
    std::uint32_t source_width = 0, source_height = 0;
    bool operator==(const FirstFrame&) const = default;
};
struct Progress {
    std::uint64_t frame_count = 0, dropped_frames = 0;
    double last_media_sec = 0;
    std::int64_t last_qpc_100ns = 0;
    std::uint32_t source_width = 0, source_height = 0;
    std::uint64_t audio_packets = 0;
    AudioCaptureBackend audio_backend = AudioCaptureBackend::disabled;
    std::optional<std::string> audio_warning;
    std::string capture_backend;
    CaptureRouteMode route{};
    std::optional<std::string> fallback_reason;
    bool operator==(const Progress&) const = default;
};
struct Interruption {
    std::string kind;
    std::uint64_t observed_at_unix_ms = 0;
    std::optional<std::uint32_t> width, height;
    std::string reason;
    bool operator==(const Interruption&) const = default;
};
struct Recovered {
    std::uint64_t observed_at_unix_ms = 0;
    std::uint32_t width = 0, height = 0;
    bool operator==(const Recovered&) const = default;
};
struct RouteChanged {
    std::string capture_backend;
    CaptureRouteMode route{};
    std::string fallback_reason;
    bool operator==(const RouteChanged&) const = default;
};
struct Paused {
    std::uint64_t ack_id = 0;
    bool operator==(const Paused&) const = default;
};
struct Resumed {
    std::uint64_t ack_id = 0;
    bool operator==(const Resumed&) const = default;
};
struct SnapshotReady {
    std::uint64_t request_id = 0;
    std::filesystem::path png_path;
    std::uint32_t width = 0, height = 0;
    std::int64_t source_capture_qpc_100ns = 0;
    std::uint64_t captured_at_unix_ms = 0;
    bool operator==(const SnapshotReady&) const = default;
};
struct SnapshotSkipped {
    std::uint64_t request_id = 0;
    std::string reason;
    bool operator==(const SnapshotSkipped&) const = default;
};
struct Stopped {
    std::uint64_t frame_count = 0, dropped_frames = 0, audio_packets = 0;
    bool has_audio = false;
    std::optional<std::string> audio_warning;
    std::string reason;
    bool source_closed_unexpectedly = false;
    bool operator==(const Stopped&) const = default;
};
struct ProbeResult {
    bool ok = false;
    std::string reason;
    std::optional<std::string> hardware_encoder_name, adapter_name;
    bool supports_nv12_vp = false, supports_fragmented_mp4 = false, audio_aac_ready = false;
    std::uint32_t video_sample_count = 0, audio_sample_count = 0;
    bool operator==(const ProbeResult&) const = default;
};
struct Fatal {
    std::string code, detail;
    bool operator==(const Fatal&) const = default;
};

using WorkerEvent = std::variant<Started, FirstFrame, Progress, Interruption, Recovered, RouteChanged, Paused, Resumed,
                                 SnapshotReady, SnapshotSkipped, Stopped, ProbeResult, Fatal>;

// Without the line's end. Writing fails only for a path that isn't Unicode.
Result<std::string> write_command(const HostCommand& command);
Result<HostCommand> read_command(std::string_view line);
Result<std::string> write_event(const WorkerEvent& event);
Result<WorkerEvent> read_event(std::string_view line);

}
