/*
 * Works out the number of points of a picture from its header alone. points_in picks the format by
 * the first bytes and hands a Bytes over the content to the function for that format, which
 * multiplies width by height. Bytes answers zero past the end, so the readers need no length
 * checks of their own and a file cut short still ends their loops.
 */
#include "commands/companion/pets/picture_size.hpp"
#include <algorithm>

namespace tarnivel::pets {

namespace {

// Reads numbers behind each other; past the end there are only zeros.
class Bytes {
public:
    explicit Bytes(std::string_view content) : content_(content) {}

    std::uint64_t at(std::size_t place) const {
        // Without the cast a signed char would make 0xff a huge number, and no JPEG marker would
        // be found.
        return place < content_.size() ? static_cast<unsigned char>(content_[place]) : 0;
    }
    // The bytes 01 2c give 300.
    std::uint64_t big_endian(std::size_t place, std::size_t count) const {
        std::uint64_t number = 0;
        for (std::size_t i = 0; i < count; ++i) number = number << 8 | at(place + i);
        return number;
    }
    // The bytes 2c 01 give 300.
    std::uint64_t little_endian(std::size_t place, std::size_t count) const {
        std::uint64_t number = 0;
        for (std::size_t i = count; i > 0; --i) number = number << 8 | at(place + i - 1);
        return number;
    }
    bool ends_before(std::size_t place) const { return place >= content_.size(); }

private:
    std::string_view content_;
};

// Two numbers of 32 bits, whose product fits into 64.
std::uint64_t png_points(const Bytes& file) { return file.big_endian(16, 4) * file.big_endian(20, 4); }

// A frame may be larger than the screen that the file speaks of first.
std::uint64_t gif_points(const Bytes& file) {
    constexpr std::size_t header = 13;
    const std::uint64_t flags = file.at(10);
    // The colour table follows only if the top bit is set, with three bytes a colour: for low bits
    // of 1 it is 3 << 2, or 12 bytes for 4 colours.
    std::size_t place = header + (flags & 0x80 ? std::size_t{3} << ((flags & 7) + 1) : 0);
    while (file.at(place) == 0x21) {
        // Steps over an extension: two bytes, then blocks led by their lengths, up to a length of
        // zero.
        place += 2;
        while (file.at(place) != 0) place += 1 + file.at(place);
        place += 1;
    }
    // The larger is taken for each side: a screen of 300 by 100 and a first frame of 100 by 200
    // count as 300 by 200, or 60000.
    return std::max(file.little_endian(6, 2), file.little_endian(place + 5, 2)) *
           std::max(file.little_endian(8, 2), file.little_endian(place + 7, 2));
}

bool has_size(std::uint64_t jpeg_marker) {
    return jpeg_marker >= 0xc0 && jpeg_marker <= 0xcf && jpeg_marker != 0xc4 && jpeg_marker != 0xc8 &&
           jpeg_marker != 0xcc;
}

std::uint64_t jpeg_points(const Bytes& file) {
    for (std::size_t place = 2; !file.ends_before(place);) {
        while (!file.ends_before(place) && file.at(place) != 0xff) ++place;
        while (file.at(place) == 0xff) ++place;
        if (has_size(file.at(place))) return file.big_endian(place + 4, 2) * file.big_endian(place + 6, 2);
        // The length counts its own two bytes but not the marker: a marker at 3 with length 16
        // leads on to 20. Even a length of zero moves one place, so the loop ends.
        place += 1 + file.big_endian(place + 1, 2);
    }
    return 0;
}

std::uint64_t webp_points(const Bytes& file, std::string_view kind) {
    if (kind == "VP8X") return (file.little_endian(24, 3) + 1) * (file.little_endian(27, 3) + 1);
    constexpr std::uint64_t side = 0x3fff;
    if (kind == "VP8 ") return (file.little_endian(26, 2) & side) * (file.little_endian(28, 2) & side);
    const std::uint64_t bits = file.little_endian(21, 4);
    // Both sides are stored less one in 14 bits each: 99 and 49 mean 100 by 50, or 5000 points.
    return ((bits & side) + 1) * ((bits >> 14 & side) + 1);
}

std::uint64_t points_in(std::string_view content) {
    const Bytes file(content);
    if (content.starts_with("\x89PNG")) return png_points(file);
    if (content.starts_with("GIF8")) return gif_points(file);
    if (content.starts_with("\xff\xd8")) return jpeg_points(file);
    // substr throws for a start beyond the end, so short content needs the min.
    if (content.starts_with("RIFF") && content.substr(std::min<std::size_t>(8, content.size())).starts_with("WEBP"))
        return webp_points(file, content.substr(std::min<std::size_t>(12, content.size()), 4));
    return 0;
}

}

std::optional<std::uint64_t> picture_points(std::string_view content) {
    const std::uint64_t points = points_in(content);
    // Zero stands for an unknown format and also for a side of zero, so both give none.
    return points ? std::optional(points) : std::nullopt;
}

}
