/*
 * Checks a picture document from the sidecar and stores it in two files: the JPEG bytes one after
 * the other, and a JSON line for each that says where they lie. validate_native_minimap_frame
 * tests game, time, crop and picture and prepares the index line without its offset.
 * append_native_minimap_frame adds the offset, which is the picture file's size just before
 * writing. Both files count towards one budget.
 */
#include "services/recording/minimap/native_minimap.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/own_files.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

// The part of the game's picture that shows the minimap: a square in one of the lower corners
struct Crop {
    std::uint64_t side = 0, x = 0, y = 0, frame_width = 0, frame_height = 0;

    bool is_possible() const {
        constexpr std::uint64_t smallest = 120, largest = 1024, largest_frame = 16'384;
        // The side must be from 10 to 55 percent of the frame's height, in whole numbers. With
        // 1920 by 1080 that allows 120 to 594, as the smallest side outweighs the 108 that 10
        // percent gives; a side of 270 must then have y at 810 and x at 0 or 1650. The frame's
        // limits come first and keep the products small.
        return side >= smallest && side <= largest && frame_width <= largest_frame && frame_height <= largest_frame &&
               (x == 0 || x + side == frame_width) && y + side == frame_height && side <= frame_width / 2 &&
               10 * frame_height <= 100 * side && 100 * side <= 55 * frame_height;
    }
};

std::optional<Crop> crop_of(const Json& document) {
    const auto side = document["side"].as_u64(), x = document["x"].as_u64(), y = document["y"].as_u64(),
               width = document["frameWidth"].as_u64(), height = document["frameHeight"].as_u64();
    if (!side || !x || !y || !width || !height) return {};
    const Crop crop{*side, *x, *y, *width, *height};
    return crop.is_possible() ? std::optional(crop) : std::nullopt;
}

std::optional<std::string> jpeg_in(const Json& document) {
    constexpr std::size_t largest = 1'048'576;
    auto jpeg = from_base64(text_of(document["jpeg"]));
    // A JPEG starts with FF D8 and ends with FF D9, so a picture that was cut off is refused. The
    // size limit is for the decoded bytes.
    if (!jpeg || jpeg->size() > largest || !jpeg->starts_with("\xff\xd8") || !jpeg->ends_with("\xff\xd9")) return {};
    return *std::move(jpeg);
}

bool is_timely(std::uint64_t captured, const RecordingTarget& recording, std::uint64_t now_ms, std::uint64_t last_ms) {
    constexpr std::uint64_t fresh_for_ms = 1500, interval_ms = 375;
    // A capture later than now must be refused before the subtraction, which would wrap. At 12000,
    // with the last picture from 10000, a capture must be at least 10500 to be fresh, which also
    // keeps the interval that ends at 10375.
    return captured >= recording.started_at_ms && captured <= now_ms && now_ms - captured <= fresh_for_ms &&
           captured >= last_ms + interval_ms;
}

Result<> check_place(const fs::path& folder, const fs::path& file) {
    // Links are refused for the folder as well as the file, since writing through one would end up
    // somewhere else.
    if (is_link(folder) || is_link(file)) return fail("unsafe minimap recording path");
    if (!may_write_in(folder, file)) return fail("invalid minimap recording file");
    return {};
}

// On a full disk no part of a picture stays.
Result<> append_picture(const fs::path& file, std::uintmax_t size, std::string_view jpeg) {
    const OpenFile stream = TRY(open_for_appending(file));
    auto written = write_all(stream.descriptor(), jpeg);
    std::error_code none;
    // The file is cut back to its size before the picture, as the next offset is taken from its
    // length. An error in cutting is ignored, and the caller gets the one from writing.
    if (!written && size_so_far(file) > size) fs::resize_file(file, size, none);
    return written;
}

}

std::optional<NativeMinimapRecord> validate_native_minimap_frame(const Json& document, const RecordingTarget& recording,
                                                                 std::uint64_t now_ms, std::uint64_t last_accepted_ms) {
    constexpr double longest_game_sec = 86'400;
    const auto captured = document["capturedAtMs"].as_u64();
    const auto game_time = document["contextGameTime"].as_f64();
    if (document["schemaVersion"].as_text() != "minimap_recording_v1" ||
        parse_u64(text_of(document["gameId"])) != static_cast<std::uint64_t>(recording.game_id) || !captured ||
        !is_timely(*captured, recording, now_ms, last_accepted_ms) || !game_time || *game_time < 0 ||
        *game_time > longest_game_sec)
        return {};
    const auto crop = crop_of(document);
    // The picture is decoded only when the crop is possible.
    auto jpeg = crop ? jpeg_in(document) : std::nullopt;
    if (!jpeg) return {};

    // The box ends at the frame's height because a possible crop touches the bottom edge: 1650,
    // 810, 1920, 1080 for the side of 270.
    Json index =
        Json::object({{"schemaVersion", 1},
                      {"gameId", recording.game_id},
                      {"segment", recording.segment},
                      {"capturedAtMs", *captured},
                      {"contextGameTime", document["contextGameTime"]},
                      {"frameSize", Json::array({crop->frame_width, crop->frame_height})},
                      {"minimapBox", Json::array({crop->x, crop->y, crop->x + crop->side, crop->frame_height})},
                      {"bytes", jpeg->size()},
                      {"sha256", sha256_hex(*jpeg)}});
    for (std::string_view key : {"contextObservedAtMs", "sourceFrameId", "sourceGeneration", "observationSeq"}) {
        // All four must be whole numbers; one that is missing drops the picture.
        if (!document[key].as_u64()) return {};
        index.set(key, document[key]);
    }
    return NativeMinimapRecord{*std::move(jpeg), *captured, std::move(index)};
}

Result<bool> append_native_minimap_frame(const fs::path& folder, const NativeMinimapRecord& record,
                                         std::uintmax_t byte_budget) {
    const fs::path pictures = folder / session_files::minimap_pictures,
                   places = folder / session_files::minimap_picture_index;
    TRY(check_place(folder, pictures));
    TRY(check_place(folder, places));
    const std::uintmax_t offset = size_so_far(pictures);
    Json index = record.index;
    index.set("offset", offset);
    const std::string line = index.to_text();
    // The 1 is for the line's end. The sum is tested before anything is written, so false leaves
    // both files as they were.
    if (record.jpeg.size() + line.size() + 1 + offset + size_so_far(places) > byte_budget) return false;
    // The picture goes first, so that no index line points to bytes that aren't there. If the line
    // then fails, its picture stays without a place, and the next offset still fits.
    TRY(append_picture(pictures, offset, record.jpeg));
    TRY(append_line(places, line));
    return true;
}

}
