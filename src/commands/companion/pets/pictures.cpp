#include "commands/companion/pets/pictures.hpp"
#include <algorithm>

namespace tarnivel::pets {

namespace {

// Reads numbers behind each other; past the end there are only zeros.
class Bytes {
public:
    explicit Bytes(std::string_view content) : content_(content) {}

    std::uint64_t at(std::size_t place) const {
        return place < content_.size() ? static_cast<unsigned char>(content_[place]) : 0;
    }
    std::uint64_t big_endian(std::size_t place, std::size_t count) const {
        std::uint64_t number = 0;
        for (std::size_t i = 0; i < count; ++i) number = number << 8 | at(place + i);
        return number;
    }
    std::uint64_t little_endian(std::size_t place, std::size_t count) const {
        std::uint64_t number = 0;
        for (std::size_t i = count; i > 0; --i) number = number << 8 | at(place + i - 1);
        return number;
    }
    bool has(std::size_t place, std::string_view text) const {
        return !ends_before(place) && content_.substr(place).starts_with(text);
    }
    bool ends_before(std::size_t place) const { return place >= content_.size(); }

private:
    std::string_view content_;
};

Picture read_png(const Bytes& file, std::string_view content) {
    return {.points = file.big_endian(16, 4) * file.big_endian(20, 4), .moves = content.contains("acTL")};
}

// Who draws a GIF reads more of some blocks than these say they have, and then finds other frames behind them. So only
// what is exactly as the format has it is a picture.
constexpr std::size_t nowhere = std::string_view::npos;  // there, as past the end, no block begins

std::size_t size_of_colours(std::uint64_t flags) { return flags & 0x80 ? std::size_t{3} << ((flags & 7) + 1) : 0; }

// Where a chain ends that begins here: blocks, each behind its length, up to an empty one
std::size_t end_of_chain(const Bytes& file, std::size_t place, std::uint64_t only_length = 0) {
    for (std::uint64_t length = file.at(place); length != 0; length = file.at(place)) {
        if (only_length != 0 && length != only_length) return nowhere;
        place += 1 + length;
    }
    return place + 1;
}

std::size_t end_of_extension(const Bytes& file, std::size_t place) {
    constexpr std::uint64_t control = 0xf9, application = 0xff;
    const std::uint64_t kind = file.at(place + 1);
    const std::size_t first = place + 2, second = first + 1 + file.at(first);
    if (kind == control) return file.at(first) == 4 && file.at(second) == 0 ? second + 1 : nowhere;
    const bool repeats =
        kind == application && (file.has(first + 1, "NETSCAPE2.0") || file.has(first + 1, "ANIMEXTS1.0"));
    return repeats ? end_of_chain(file, second, 3) : end_of_chain(file, first);
}

// Nearly every GIF moves.
std::optional<Picture> read_gif(const Bytes& file) {
    constexpr std::uint64_t extension = 0x21, frame = 0x2c, end = 0x3b;
    const auto number = [&](std::size_t place) { return file.little_endian(place, 2); };
    std::uint64_t width = number(6), height = number(8);
    std::size_t place = 13 + size_of_colours(file.at(10));
    while (file.at(place) != end) {
        if (file.at(place) == extension) {
            place = end_of_extension(file, place);
        } else if (file.at(place) == frame) {  // it may lie outside of the screen
            width = std::max(width, number(place + 1) + number(place + 5));
            height = std::max(height, number(place + 3) + number(place + 7));
            place = end_of_chain(file, place + 11 + size_of_colours(file.at(place + 9)));
        } else {
            return {};
        }
    }
    return Picture{.points = width * height, .moves = true};
}

bool has_size(std::uint64_t jpeg_marker) {
    return jpeg_marker >= 0xc0 && jpeg_marker <= 0xcf && jpeg_marker != 0xc4 && jpeg_marker != 0xc8 &&
           jpeg_marker != 0xcc;
}

// Marks of the end, of a beginning, and for who reads on after a fault, have nothing behind them; a zero is no mark.
bool has_content(std::uint64_t jpeg_marker) {
    return jpeg_marker >= 0xc0 && !(jpeg_marker >= 0xd0 && jpeg_marker <= 0xd9);
}

// Goes from mark to mark as those who draw it do: what is hidden from one would be hidden from the other.
Picture read_jpeg(const Bytes& file) {
    constexpr std::uint64_t end = 0xd9, scan = 0xda;
    Picture picture{.scans = 0};
    for (std::size_t place = 2; !file.ends_before(place);) {
        while (!file.ends_before(place) && file.at(place) != 0xff) ++place;
        while (file.at(place) == 0xff) ++place;
        const std::uint64_t marker = file.at(place);
        if (marker == end) break;
        if (has_size(marker))
            picture.points = std::max(picture.points, file.big_endian(place + 4, 2) * file.big_endian(place + 6, 2));
        picture.scans += marker == scan;
        place += 1 + (has_content(marker) ? file.big_endian(place + 1, 2) : 0);
    }
    return picture;
}

Picture read_webp(const Bytes& file) {
    if (file.has(12, "VP8X"))
        return {.points = (file.little_endian(24, 3) + 1) * (file.little_endian(27, 3) + 1),
                .moves = (file.at(20) & 2) != 0};
    constexpr std::uint64_t side = 0x3fff;
    if (file.has(12, "VP8 "))
        return {.points = (file.little_endian(26, 2) & side) * (file.little_endian(28, 2) & side)};
    const std::uint64_t bits = file.little_endian(21, 4);
    return {.points = ((bits & side) + 1) * ((bits >> 14 & side) + 1)};
}

}

std::optional<Picture> read_picture(std::string_view content) {
    const Bytes file(content);
    if (file.has(0, "\x89PNG")) return read_png(file, content);
    if (file.has(0, "GIF8")) return read_gif(file);
    if (file.has(0, "\xff\xd8")) return read_jpeg(file);
    if (file.has(0, "RIFF") && file.has(8, "WEBP")) return read_webp(file);
    return {};
}

}
