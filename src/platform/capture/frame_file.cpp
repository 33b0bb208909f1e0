#include "platform/capture/frame_file.hpp"
#include <png.h>

namespace tarnivel {

Result<> write_png(const BgrFrame& frame, const std::filesystem::path& file) {
    if (frame.width <= 0 || frame.height <= 0 ||
        frame.pixels.size() !=
            std::size_t{3} * static_cast<unsigned>(frame.width) * static_cast<unsigned>(frame.height))
        return fail("png_write_failed:invalid BGR frame dimensions");
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    if (error) return fail("mkdir_failed:" + error.message());

    std::filesystem::path unfinished = file;
    unfinished.replace_extension("png.tmp");
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(frame.width);
    image.height = static_cast<png_uint_32>(frame.height);
    image.format = PNG_FORMAT_BGR;
    image.flags = PNG_IMAGE_FLAG_FAST;
    if (!::png_image_write_to_file(&image, unfinished.c_str(), 0, frame.pixels.data(), 0, nullptr)) {
        std::filesystem::remove(unfinished, error);
        return fail(std::string("png_write_failed:") + image.message);
    }
    std::filesystem::rename(unfinished, file, error);
    if (error) return fail("rename_failed:" + error.message());
    return {};
}

}
