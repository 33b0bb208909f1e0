#pragma once
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/recording/replay/context_references.hpp"
#include "services/recording/session/session_identity.hpp"
#include "services/recording/video/playback_video.hpp"

// The recording of one match, or of a part of it, while it runs. All times are Unix milliseconds unless they say
// otherwise; game times are in seconds.
namespace tarnivel::recording {

class LiveMoments;
using SharedLiveMoments = std::shared_ptr<Guarded<LiveMoments>>;

enum class CollectionMode { video_and_telemetry, telemetry_only };

// A picture that was kept for a scene which may still come
struct FrameRingEntry {
    std::string id;
    std::filesystem::path file;
    std::uint64_t observed_at_ms = 0;
    std::optional<std::uint64_t> captured_monotonic_ms;
    std::optional<double> game_time;  // derived anew by each pass
    std::string window_handle;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

struct SceneFrame {
    std::filesystem::path file;
    std::optional<double> game_time;
};

// A moment worth seeing again
struct SceneRecord {
    std::string id;
    std::string kind;  // "kill", "death", "objective" or "teamfight"
    std::string title;
    std::vector<std::string> event_refs;
    std::optional<SceneFrame> frame;
    std::string frame_rule;
    Json score_breakdown = Json::object();
    double game_time = 0;
    double start = 0;
    double end = 0;
    double score = 0;
};

struct SceneState {
    bool enabled = true;  // false on maps whose scenes nobody reviews
    std::string status = "waiting";
    std::string reason = "waiting_for_map_id";
    std::optional<std::string> last_error;
    std::optional<std::uint64_t> last_capture_at_ms;
    std::optional<std::uint64_t> last_request_at_ms;
    std::uint64_t frame_count = 0;
    std::vector<FrameRingEntry> ring;
    std::vector<SceneRecord> scenes;
    std::set<std::string, std::less<>> seen_events;
    std::map<std::string, std::uint32_t, std::less<>> counts;  // by kind
};

// How many samples the recording should have and hasn't
struct SampleIntegrity {
    std::uint64_t dropped_rows = 0;
    std::uint64_t skipped_slots = 0;
    std::uint64_t dropped_after_last = 0;
    bool has_sample = false;

    void add_dropped(std::uint64_t count);
    void add_skipped(std::uint64_t count);
    void sample_written();
};

struct SampleCadence {
    std::optional<std::uint64_t> last_due_at_ms;  // of the runtime's own clock
    std::optional<std::uint64_t> interval_ms;
};

struct LifeObservation {
    struct Player {
        std::string name;
        std::uint16_t team = 0;
        bool dead = false;
    };
    std::vector<Player> players;
    std::uint64_t time_ms = 0;  // of the game
    std::uint64_t observed_at_ms = 0;
    std::uint64_t uncertainty_ms = 0;
};

struct LifeState {
    std::optional<LifeObservation> last;
    std::uint32_t segment = 0;
    std::optional<std::uint64_t> hold_until_ms;  // of the game: until then samples stay dense after a death
};

// Of what others hand over while the recording goes on
struct DecisionEvents {
    std::uint64_t count = 0;
    std::map<std::string, std::string, std::less<>> signatures;  // the last one of each channel
};

// Of the game that a video shows. One that was started anew may get the old handle again.
struct FilmedWindow {
    std::string handle;
    std::uint32_t process_id = 0;
    bool operator==(const FilmedWindow&) const = default;
};

struct RecordingSession {
    std::string id;
    std::filesystem::path folder;
    SessionIdentity identity;
    std::uint64_t binding_generation = 0;    // when the identity was bound
    std::uint64_t live_game_generation = 0;  // `ended_count` of the live game's view when the recording began
    CollectionMode mode = CollectionMode::telemetry_only;
    std::uint64_t started_at_ms = 0;
    std::optional<std::int64_t> queue_id;
    bool audio = true;
    bool replay_archive_ready = false;

    std::uint64_t sample_count = 0;
    std::optional<std::uint64_t> last_sample_at_ms;
    std::optional<double> last_game_time;
    std::uint64_t last_binding_generation = 0;  // of the last sample
    bool classic_map = false;                   // at the last sample
    std::uint32_t segment = 1;
    std::uint64_t segment_started_at_ms = 0;
    std::optional<std::uint64_t> phase_conflict_since_ms;
    std::optional<std::string> last_error;
    SampleCadence cadence;
    SampleIntegrity integrity;
    ReplayContextDedupState replay_anchors;

    std::shared_ptr<Guarded<DecisionEvents>> decision_events = std::make_shared<Guarded<DecisionEvents>>();
    LifeState life;

    PlaybackVideoState video;
    FilmedWindow filmed;
    std::optional<std::uint64_t> next_video_attempt_at_ms;
    std::uint32_t video_attempts = 0;
    bool recorder_failed = false;  // at one of them, although there was a window to film
    bool game_left = false;        // while the match went on: its window wasn't closed by the end
    SceneState scenes;
    SharedLiveMoments live_moments;  // none without a video

    bool telemetry_only() const { return mode == CollectionMode::telemetry_only; }
    std::uint64_t decision_event_count() const { return decision_events->lock()->count; }
    std::filesystem::path file(std::string_view name) const { return folder / name; }
};

// A recording's segments are named after it: "game_7001_…:segment:2".
std::string segment_id(std::string_view session_id, std::uint32_t segment);
bool is_segment_of(std::string_view segment_id, std::string_view session_id);

// The names of a recording's files in its folder
namespace session_files {
inline constexpr std::string_view manifest = "manifest.json";
inline constexpr std::string_view scene_index = "scene_index.json";
inline constexpr std::string_view samples = "live_client_samples.jsonl";
inline constexpr std::string_view coach_notes = "coach_notes.jsonl";
inline constexpr std::string_view decision_events = "runtime_decision_events.jsonl";
inline constexpr std::string_view reminder_starts = "review_reminder_starts_v1.jsonl";
inline constexpr std::string_view life = "minimap_life_v1.jsonl";
inline constexpr std::string_view minimap_track = "minimap_track_v1.jsonl";
inline constexpr std::string_view replay_context = "replay_context.json";
inline constexpr std::string_view replay_catalogs = "replay_catalogs";
inline constexpr std::string_view official_evidence = "official_evidence.json";
inline constexpr std::string_view minimap_pictures = "minimap_native_v1.mjpg";
inline constexpr std::string_view minimap_picture_index = "minimap_native_v1.jsonl";
inline constexpr std::string_view minimap_candidates = "minimap_candidates_v1.jsonl";
inline constexpr std::string_view minimap_backfill_job = "minimap_backfill_job_v1.json";
inline constexpr std::string_view minimap_backfill = "minimap_backfill_v1.json";
inline constexpr std::string_view scene_frames = "scene_frames";
inline constexpr std::string_view scenes = "scenes";
}

inline constexpr std::string_view session_suffix = "_razu_razerudu";  // ends the name of every recording's folder

}
