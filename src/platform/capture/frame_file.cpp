/*
 * Encodes a frame as PNG in memory, writes it under a temporary name and renames that to the
 * wanted one. Each step runs only when the one before has succeeded, so the final name is touched
 * last.
 */
#include "platform/capture/frame_file.hpp"
#include <png.h>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace {

Result<> write_whole(const std::filesystem::path& file, std::string_view content) {
    return TRY(FileWriter::create(file, FileWriter::Existing::replace))
    .write(content);
}

}

Result<> write_png(const BgrFrame& frame, const std::filesystem::path& file) {
    // The encoder gets a bare pointer and reads as much as the sides demand, so the size must
    // match exactly: 2x2 pixels need 12 bytes.
    if (frame.width <= 0 || frame.height <= 0 ||
        frame.pixels.size() !=
            std::size_t{3} * static_cast<unsigned>(frame.width) * static_cast<unsigned>(frame.height))
        return fail("png_write_failed:invalid BGR frame dimensions");
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    if (error) return fail("mkdir_failed:" + error.message());

    std::filesystem::path unfinished = file;
    // "shot.png" is first written as "shot.png.tmp" in the same folder, where a rename needs no
    // copying.
    unfinished.replace_extension("png.tmp");
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(frame.width);
    image.height = static_cast<png_uint_32>(frame.height);
    image.format = PNG_FORMAT_BGR;
    image.flags = PNG_IMAGE_FLAG_FAST;
    // This is an upper bound; the encoder sets size to what it used, and the content is cut to
    // that.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::string content(size, '\0');
    if (!::png_image_write_to_memory(&image, content.data(), &size, 0, frame.pixels.data(), 0, nullptr))
        return fail(std::string("png_write_failed:") + image.message);
    const Result<> written = write_whole(unfinished, std::string_view(content).substr(0, size));
    if (!written) {
        std::filesystem::remove(unfinished, error);
        return in("png_write_failed", written);
    }
    std::filesystem::rename(unfinished, file, error);
    if (error) return fail("rename_failed:" + error.message());
    return {};
}

}
