#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "services/telemetry/calibration/capture_meta.hpp"
#include "services/telemetry/calibration/pictures.hpp"

// Captures lie in a folder for each match, in one for each player. Nothing here follows a link, and only files of known
// names are touched: what somebody else has put there stays as it is.
namespace tarnivel::telemetry {

inline constexpr std::size_t most_minimap_pictures = 8;
inline constexpr std::string_view capture_temporary = "capture-meta.upload.tmp";  // for whatever is being written

// One match of one player
struct CapturePlace {
    std::filesystem::path root;  // of all captures of this player
    std::string user, game_id;
    std::filesystem::path folder() const { return root / game_id; }
    bool operator==(const CapturePlace&) const = default;
};

Result<std::filesystem::path> captures_of(std::string_view user);  // the root; it may not be there yet

bool is_capture_id(std::string_view game_id);
std::string minimap_picture_name(std::size_t place);  // counted from 0

// These fail with "not_found" where there is nothing, else with what is wrong with it.
Result<> check_capture_root(const std::filesystem::path& root);
Result<> check_capture_folder(const CapturePlace& place);
Result<std::filesystem::path> capture_file(const std::filesystem::path& folder, std::string_view name);

Result<CaptureMeta> load_capture(const CapturePlace& place);
Result<> store_capture(const CapturePlace& place, const CaptureMeta& meta, WriteOptions options = {});
Result<> flush_capture(const CapturePlace& place);  // what was stored without that

// With the bytes as they lie there; none for a match without a capture
Result<std::vector<MinimapSnapshot>> read_minimap_pictures(const CapturePlace& place);

}
