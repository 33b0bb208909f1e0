#include "services/telemetry/calibration/capture_folder.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view meta_name = "capture-meta.json", package_name = "automatic-upload.zip";
constexpr std::size_t longest_meta = 256 << 10;

bool is_capture_file(std::string_view name) {
    if (one_of(name, {meta_name, capture_temporary, package_name})) return true;
    if (std::ranges::find(stream::all, name) != std::end(stream::all)) return true;
    for (std::size_t place = 0; place < most_minimap_pictures; ++place)
        if (name == minimap_picture_name(place)) return true;
    return false;
}

Result<fs::file_status> status_without_link(const fs::path& path) {
    std::error_code error;
    const fs::file_status status = fs::symlink_status(path, error);
    if (status.type() == fs::file_type::not_found) return fail("not_found");
    if (error) return fail(error.message());
    if (fs::is_symlink(status)) return fail("link rejected");
    return status;
}

bool is_missing(const Error& error) { return error.cause() == "not_found"; }

}

Result<fs::path> captures_of(std::string_view user) {
    return TRY(app_data_dir())
    / "status-calibration" / sha256_hex(user);
}

bool is_capture_id(std::string_view game_id) {
    return std::ranges::all_of(game_id, [](unsigned char c) { return is_ascii_digit(c); }) && game_id.size() <= 20 &&
           parse_u64(game_id).value_or(0) != 0;
}

std::string minimap_picture_name(std::size_t place) { return fmt::format("minimap_{:02}.png", place + 1); }

Result<> check_capture_root(const fs::path& root) {
    TRY(status_without_link(root));
    return {};
}

Result<> check_capture_folder(const CapturePlace& place) {
    if (!is_capture_id(place.game_id)) return fail("invalid capture id");
    TRY(check_capture_root(place.root));
    if (!fs::is_directory(TRY(status_without_link(place.folder())))) return fail("capture not directory");
    return {};
}

Result<fs::path> capture_file(const fs::path& folder, std::string_view name) {
    if (!is_capture_file(name)) return fail("invalid stream");
    fs::path file = folder / name;
    if (!fs::is_regular_file(TRY(status_without_link(file)))) return fail("not a file");
    return file;
}

Result<CaptureMeta> load_capture(const CapturePlace& place) {
    TRY(check_capture_folder(place));
    const auto text = read_file(TRY(capture_file(place.folder(), meta_name)), longest_meta);
    if (!text) return fail(text.error().cause() == "too_large" ? "oversized metadata" : text.error().cause());
    CaptureMeta meta = TRY(CaptureMeta::read(TRY(parse_json(*text, {.refuse_equal_keys = true}))));
    if (meta.schema_version != CaptureMeta().schema_version || meta.user != place.user || meta.game_id != place.game_id)
        return fail("capture owner mismatch");
    return meta;
}

Result<> store_capture(const CapturePlace& place, const CaptureMeta& meta, WriteOptions options) {
    TRY(check_capture_folder(place));
    for (const std::string_view name : {meta_name, capture_temporary})
        if (const auto file = capture_file(place.folder(), name); !file && !is_missing(file.error()))
            return std::unexpected(file.error());
    options.only_owner = true;
    options.make_folders = false;
    options.temporary_name = capture_temporary;
    return replace_file(place.folder() / meta_name, meta.to_text(), options);
}

Result<> flush_capture(const CapturePlace& place) {
    TRY(check_capture_folder(place));
    TRY(flush_to_disk(TRY(capture_file(place.folder(), meta_name))));
    return flush_to_disk(place.folder());
}

Result<std::vector<MinimapSnapshot>> read_minimap_pictures(const CapturePlace& place) {
    std::vector<MinimapSnapshot> pictures;
    auto meta = load_capture(place);
    if (!meta && is_missing(meta.error())) return pictures;
    if (!meta) return std::unexpected(meta.error());
    if (meta->minimap_snapshots.size() > most_minimap_pictures) return fail("invalid screenshot count");
    for (Json& told : meta->minimap_snapshots) {
        const std::string name = minimap_picture_name(pictures.size());
        if (std::as_const(told)["entry"].as_text() != name) return fail("invalid screenshot entry");
        auto png = read_file(TRY(capture_file(place.folder(), name)), most_minimap_bytes);
        if (!png) return fail(png.error().cause() == "too_large" ? "oversized screenshot" : png.error().cause());
        pictures.push_back({*std::move(png), std::move(told)});
    }
    return pictures;
}

}
