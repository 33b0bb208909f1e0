#include "platform/ocr/model_files.hpp"
#include "base/core/atomic_file.hpp"

namespace tarnivel {

Result<std::string> read_model_file(const std::filesystem::path& path) {
    std::error_code missing;
    if (!std::filesystem::exists(path, missing)) return fail("Missing recognizer asset: " + path.string());
    return read_file(path);
}

Result<> check_picture(const BgrFrame& picture, std::string_view empty, std::string_view name) {
    if (picture.width <= 0 || picture.height <= 0) return fail(fmt::format("Invalid text strip input: {}", empty));
    const std::size_t expected =
        std::size_t{3} * static_cast<std::size_t>(picture.width) * static_cast<std::size_t>(picture.height);
    if (picture.pixels.size() == expected) return {};
    return fail(fmt::format("Invalid text strip input: expected {} bytes for {}{}x{}{}, received {}", expected, name,
                            picture.width, picture.height, name.empty() ? "" : "x3", picture.pixels.size()));
}

double Stopwatch::lap_ms() {
    const TimePoint now = std::chrono::steady_clock::now();
    return std::chrono::duration<double, std::milli>(now - std::exchange(last_, now)).count();
}

}
