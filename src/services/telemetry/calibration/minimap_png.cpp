/*
 * Checks a PNG's structure from the first byte to the last. `take_chunk` cuts each chunk off the
 * front of the view, so the calls follow the file's order: a header, the image data, an empty end
 * and nothing behind it. The joined image data is then unpacked to check its length and the filter
 * byte of each row.
 */
#include "services/telemetry/calibration/minimap_png.hpp"
#include <algorithm>
#include <optional>
#include <string>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t header_size = 13;

std::uint32_t big_endian(std::string_view bytes) {
    std::uint32_t value = 0;
    // Without the cast a signed char from 0x80 up would fill the higher bits with ones.
    for (const char byte : bytes.substr(0, 4)) value = (value << 8) | static_cast<unsigned char>(byte);
    return value;
}

struct Chunk {
    std::string_view type, data;
};

// The next chunk, if it is whole and its sum is right
std::optional<Chunk> take_chunk(std::string_view& rest) {
    constexpr std::size_t around = 12;  // length, type and sum
    if (rest.size() < around) return {};
    const std::size_t length = big_endian(rest);
    // The length comes from the file, so it is compared with what is left instead of being added
    // to, which could overflow.
    if (length > rest.size() - around) return {};
    // The sum covers type and data but not the length. For a 13-byte header that is 17 bytes, with
    // the sum at offset 21 and 25 bytes taken off in all.
    const std::string_view summed = rest.substr(4, 4 + length);
    if (crc32(summed) != big_endian(rest.substr(8 + length))) return {};
    rest.remove_prefix(around + length);
    return Chunk{summed.substr(0, 4), summed.substr(4)};
}

// The bytes of a point; nothing for a picture of another kind or size
std::optional<std::size_t> point_size(const Chunk& header, std::uint64_t width, std::uint64_t height) {
    // The lengths are given because the literals contain zero bytes, which would otherwise end
    // them.
    constexpr std::string_view rgb("\x08\x02\0\0\0", 5), rgba("\x08\x06\0\0\0", 5);
    if (header.type != "IHDR" || header.data.size() != header_size || big_endian(header.data) != width ||
        big_endian(header.data.substr(4)) != height)
        return {};
    const std::string_view form = header.data.substr(8);
    if (form == rgb) return 3;
    return form == rgba ? std::optional<std::size_t>(4) : std::nullopt;
}

}

bool valid_minimap_png(std::string_view png, std::uint64_t width, std::uint64_t height) {
    constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);
    constexpr std::uint64_t least = 120, most = 512;
    const auto [smaller, larger] = std::minmax(width, height);
    // The longer side may exceed the shorter by a tenth: 200 by 220 passes, 200 by 221 doesn't.
    // The bounds come first and keep the products small.
    if (smaller < least || larger > most || 10 * larger > 11 * smaller || png.size() > most_minimap_bytes ||
        !png.starts_with(signature))
        return false;
    png.remove_prefix(signature.size());

    auto chunk = take_chunk(png);
    const auto point = chunk ? point_size(*chunk, width, height) : std::nullopt;
    std::string packed;
    while ((chunk = take_chunk(png)) && chunk->type == "IDAT") packed += chunk->data;
    // The loop stops at the first chunk that isn't `IDAT`, so any other kind between header and
    // end is refused here.
    if (!point || !chunk || chunk->type != "IEND" || !chunk->data.empty() || !png.empty()) return false;

    // Each row begins with how it was filtered.
    const std::size_t row = width * *point + 1;
    constexpr char last_filter = 4;
    // At 120 by 120 points of three bytes, a row has 361 bytes and the whole 43,320.
    const auto rows = inflate(packed, height * row);
    if (!rows || rows->size() != height * row) return false;
    // Where char is signed, bytes from 128 up read as negative, hence the lower bound.
    for (std::size_t at = 0; at < rows->size(); at += row)
        if ((*rows)[at] < 0 || (*rows)[at] > last_filter) return false;
    return true;
}

}
