#include "platform/system/png_pictures.hpp"
#include <png.h>

namespace tarnivel {

namespace {

class PngImage {
public:
    explicit PngImage(std::string_view png) {
        image.version = PNG_IMAGE_VERSION;
        is_open = ::png_image_begin_read_from_memory(&image, png.data(), png.size()) != 0;
    }
    ~PngImage() { ::png_image_free(&image); }
    PngImage(const PngImage&) = delete;

    std::unexpected<Error> failure() const { return fail(image.message); }

    png_image image{};
    bool is_open = false;
};

}

Result<PngKind> kind_of_png(std::string_view png) {
    using Colours = PngKind::Colours;
    const PngImage opened(png);
    if (!opened.is_open) return opened.failure();
    const auto has = [&](png_uint_32 flag) { return (opened.image.format & flag) != 0; };
    const bool has_alpha = has(PNG_FORMAT_FLAG_ALPHA);
    return PngKind{opened.image.width, opened.image.height,
                   has(PNG_FORMAT_FLAG_COLORMAP) ? Colours::palette
                   : has(PNG_FORMAT_FLAG_COLOR)  ? (has_alpha ? Colours::rgba : Colours::rgb)
                                                 : (has_alpha ? Colours::grey_alpha : Colours::grey)};
}

Result<RgbaPicture> read_png(std::string_view png) {
    PngImage opened(png);
    if (!opened.is_open) return opened.failure();
    opened.image.format = PNG_FORMAT_RGBA;
    RgbaPicture picture{opened.image.width, opened.image.height,
                        std::vector<std::uint8_t>(PNG_IMAGE_SIZE(opened.image))};
    if (!::png_image_finish_read(&opened.image, nullptr, picture.pixels.data(), 0, nullptr)) return opened.failure();
    return picture;
}

}
