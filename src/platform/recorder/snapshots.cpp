#include "platform/recorder/snapshots.hpp"
#include <libyuv.h>
#include <png.h>
#include <algorithm>

namespace tarnivel::recorder {

namespace {

struct Still {
    int width = 0, height = 0;
    std::vector<std::uint8_t> pixels;  // three bytes each, blue first
};

Still still_of(const DisplayPicture& picture) {
    Still still{picture.width, picture.height, {}};
    const int row = 3 * still.width;
    still.pixels.resize(static_cast<std::size_t>(row) * static_cast<std::size_t>(still.height));
    libyuv::ARGBToRGB24(picture.pixels.data(), 4 * picture.width, still.pixels.data(), row, still.width, still.height);
    return still;
}

Result<> write_png(const Still& still, const std::filesystem::path& file) {
    constexpr std::uint8_t darkest_shown = 5;
    if (std::ranges::none_of(still.pixels, [](std::uint8_t value) { return value >= darkest_shown; }))
        return fail("snapshot_frame_black");
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    if (error) return fail("snapshot_mkdir_failed:" + error.message());

    std::filesystem::path unfinished = file;
    unfinished.replace_extension("png.tmp");
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(still.width);
    image.height = static_cast<png_uint_32>(still.height);
    image.format = PNG_FORMAT_BGR;
    image.flags = PNG_IMAGE_FLAG_FAST;
    if (!::png_image_write_to_file(&image, unfinished.c_str(), 0, still.pixels.data(), 0, nullptr))
        return fail(std::string("snapshot_png_write_failed:") + image.message);
    std::filesystem::rename(unfinished, file, error);
    if (error) return fail("snapshot_rename_failed:" + error.message());
    return {};
}

}

Result<> Snapshots::take(const RequestSnapshot& wanted, const DisplayPicture& picture, std::int64_t time) {
    if (writing_.running()) return fail("snapshot_encoder_busy");
    writing_ = tasks_.start("recorder snapshot", [this, wanted, time, still = still_of(picture)](const Scope&) {
        const auto written = write_png(still, wanted.png_path);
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
    writing_.join();
    for (const WorkerEvent& event : finished()) {
        std::error_code ignored;
        if (const auto* ready = std::get_if<SnapshotReady>(&event)) std::filesystem::remove(ready->png_path, ignored);
    }
}

}
