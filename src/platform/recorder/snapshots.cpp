/*
 * Turns a captured picture into a PNG file without holding up the recording. take() copies the
 * picture and starts a task, which writes the file and leaves an event in `finished_`; the session
 * collects these events with finished(). The lock on that list is what the two threads share it
 * by.
 */
#include "platform/recorder/snapshots.hpp"
#include <libyuv.h>
#include <algorithm>
#include "platform/capture/frame_file.hpp"

namespace tarnivel::recorder {

namespace {

BgrFrame still_of(const DisplayPicture& picture) {
    BgrFrame still{picture.width, picture.height, {}};
    const int row = 3 * still.width;
    still.pixels.resize(static_cast<std::size_t>(row) * static_cast<std::size_t>(still.height));
    // In libyuv's naming ARGB lies in memory as B, G, R, A and RGB24 as B, G, R, so this drops the
    // alpha byte and keeps the order.
    libyuv::ARGBToRGB24(picture.pixels.data(), 4 * picture.width, still.pixels.data(), row, still.width, still.height);
    return still;
}

Result<> write_still(const BgrFrame& still, const std::filesystem::path& file) {
    constexpr std::uint8_t darkest_shown = 5;
    // One byte of 5 or more is enough to pass; a picture with none is refused before a file is
    // written.
    if (std::ranges::none_of(still.pixels, [](std::uint8_t value) { return value >= darkest_shown; }))
        return fail("snapshot_frame_black");
    if (auto written = write_png(still, file); !written) return fail("snapshot_" + written.error().text());
    return {};
}

}

Result<> Snapshots::take(const RequestSnapshot& wanted, const DisplayPicture& picture, std::int64_t time) {
    if (writing_.running()) return fail("snapshot_encoder_busy");
    // The copy is made here on the caller's thread, so `picture` needn't outlive the call.
    writing_ = tasks_.start("recorder snapshot", [this, wanted, time, still = still_of(picture)](const Scope&) {
        const auto written = write_still(still, wanted.png_path);
        WorkerEvent event = SnapshotSkipped{wanted.request_id, written ? "" : written.error().text()};
        if (written)
            event = SnapshotReady{wanted.request_id,
                                  wanted.png_path,
                                  static_cast<std::uint32_t>(still.width),
                                  static_cast<std::uint32_t>(still.height),
                                  time,
                                  system_clock().unix_ms_u64()};
        finished_.lock()->push_back(std::move(event));
    });
    return {};
}

std::vector<WorkerEvent> Snapshots::finished() { return std::exchange(*finished_.lock(), {}); }

void Snapshots::cancel() {
    // Joining comes first: a still that is being written then has its event in the list, and its
    // file is found and removed below.
    writing_.join();
    for (const WorkerEvent& event : finished()) {
        std::error_code ignored;
        if (const auto* ready = std::get_if<SnapshotReady>(&event)) std::filesystem::remove(ready->png_path, ignored);
    }
}

}
