/*
 * Builds PNG pictures in memory that tests can spoil in one chosen way. The text is made of the
 * signature, a header, optional extra chunks, the packed rows in two parts and an end. Each chunk
 * goes through png_chunk, which gives it a matching length and checksum, so a spoiled field isn't
 * hidden behind a broken checksum.
 */
#pragma once
#include <string>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::test {

inline std::string big_endian(std::size_t value) {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(value >> shift);
    return text;
}

inline std::string png_chunk(std::string_view type, std::string_view data) {
    // The checksum covers the type and the data, but the length counts the data alone.
    const std::string summed = std::string(type) + std::string(data);
    return big_endian(data.size()) + summed + big_endian(crc32(summed));
}

// A picture in one colour, and ways in which it may be another than a plain one
struct MadePng {
    std::size_t width = 200, height = 200;
    char depth = 8, colours = 2, interlaced = 0, filter = 0;
    std::string before_data, after_data;  // chunks
    std::string more_data;                // after the last point

    std::string header() const {
        return png_chunk(
            "IHDR", big_endian(width) + big_endian(height) + depth + colours + std::string{'\0', '\0', interlaced});
    }
    std::string packed() const {
        const std::size_t point = colours == 6 ? 4 : 3;
        std::string rows;
        // Each row starts with its filter byte, so 200 points in three colours take 601 bytes.
        for (std::size_t y = 0; y < height; ++y) rows += filter + std::string(width * point, 'x');
        return deflate(rows + more_data);
    }
    std::string text() const {
        const std::string data = packed(), half = data.substr(0, data.size() / 2), rest = data.substr(half.size());
        return "\x89PNG\r\n\x1a\n" + header() + before_data + png_chunk("IDAT", half) + png_chunk("IDAT", rest) +
               after_data + png_chunk("IEND", "");
    }
};

}
