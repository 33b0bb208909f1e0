/*
 * Collects minimap frames from a queue and appends them as lines to the track file of the running
 * recording. The loop waits for one frame, takes along those already queued, drops settlements
 * told before, and writes the batch in one go. Whether there is a recording to write to is decided
 * anew for each batch, and a failed write is logged without ending the loop.
 */
#include "services/recording/minimap/track_writer.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/minimap/recording_target.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
}

void SettlementMemory::keep_new(MinimapTrackFrame& frame) {
    constexpr std::size_t most = 64;
    // Two settlements are the same when source, generation, frame and time agree; their positions
    // aren't compared. With 64 keys known, the next new one pushes out the oldest, and a repeat
    // doesn't renew its key.
    std::erase_if(frame.settled, [&](const MinimapTrackFrame::Settlement& settlement) {
        Key key{frame.source, frame.generation, settlement.source_frame_id, settlement.captured_at_ms};
        if (std::ranges::find(known_, key) != known_.end()) return true;
        if (known_.size() == most) known_.pop_front();
        known_.push_back(std::move(key));
        return false;
    });
}

void run_minimap_track_writer(const Scope& scope, Recorder& recorder, Queue<MinimapTrackFrame>& frames) {
    SettlementMemory told;
    while (auto first = frames.pop(scope)) {
        if (recorder.ending) return;
        std::vector<MinimapTrackFrame> batch;
        // Only the first frame is waited for. The rest is what take() gives until it has nothing
        // more, so a backlog costs one append.
        for (std::optional next = *std::move(first); next; next = frames.take()) {
            told.keep_new(*next);
            batch.push_back(*std::move(next));
        }
        const auto written = append_minimap_track_frames(recorder, batch);
        if (!written && admit_recording_diagnostic_log("minimap_track_write_failed", recorder.now_ms()))
            log::warn(target, "recording: minimap track write failed", {{"error", written.error().text()}});
    }
}

Result<> append_minimap_track_frames(const Recorder& recorder, std::span<const MinimapTrackFrame> frames) {
    const settings::Settings& settings = recorder.context.settings;
    const auto session = recording_target(recorder);
    // Having nowhere to write, or not being meant to, is a success without a line, so the writer
    // logs nothing.
    if (!session || settings::smooth_mode_enabled(settings) || collection_mode(settings, false) != session->mode)
        return {};
    const std::string segment = segment_id(session->session_id, session->segment);
    std::string lines;
    for (const MinimapTrackFrame& frame : frames) {
        const bool belongs = frame.game_id == session->game_id && frame.captured_at_ms >= session->started_at_ms;
        if (belongs && track_frame_valid(frame)) lines += (lines.empty() ? "" : "\n") + track_line(frame, segment);
    }
    if (lines.empty()) return {};
    const fs::path file = session->folder / session_files::minimap_track;
    // The 1 counts a line break beside the text. A batch that would pass the bound is left out
    // whole: with 25,165,000 bytes in the file, 823 more still fit and 824 don't.
    if (!may_write_in(session->folder, file) || size_so_far(file) + lines.size() + 1 > largest_track_file) return {};
    return append_line(file, lines);
}

}
