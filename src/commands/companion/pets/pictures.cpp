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
    bool ends_before(std::size_t place) const { return place >= content_.size(); }

private:
    std::string_view content_;
};

Picture read_png(const Bytes& file, std::string_view content) {
    return {.points = file.big_endian(16, 4) * file.big_endian(20, 4), .moves = content.contains("acTL")};
}

// Nearly every GIF moves. A frame may be larger than the screen that the file speaks of first.
Picture read_gif(const Bytes& file) {
    constexpr std::size_t header = 13;
    const std::uint64_t flags = file.at(10);
    std::size_t place = header + (flags & 0x80 ? std::size_t{3} << ((flags & 7) + 1) : 0);
    while (file.at(place) == 0x21) {
        place += 2;
        while (file.at(place) != 0) place += 1 + file.at(place);
        place += 1;
    }
    return {.points = std::max(file.little_endian(6, 2), file.little_endian(place + 5, 2)) *
                      std::max(file.little_endian(8, 2), file.little_endian(place + 7, 2)),
            .moves = true};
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

Picture read_webp(const Bytes& file, std::string_view kind) {
    if (kind == "VP8X")
        return {.points = (file.little_endian(24, 3) + 1) * (file.little_endian(27, 3) + 1),
                .moves = (file.at(20) & 2) != 0};
    constexpr std::uint64_t side = 0x3fff;
    if (kind == "VP8 ") return {.points = (file.little_endian(26, 2) & side) * (file.little_endian(28, 2) & side)};
    const std::uint64_t bits = file.little_endian(21, 4);
    return {.points = ((bits & side) + 1) * ((bits >> 14 & side) + 1)};
}

}

std::optional<Picture> read_picture(std::string_view content) {
    const Bytes file(content);
    if (content.starts_with("\x89PNG")) return read_png(file, content);
    if (content.starts_with("GIF8")) return read_gif(file);
    if (content.starts_with("\xff\xd8")) return read_jpeg(file);
    if (content.starts_with("RIFF") && content.substr(std::min<std::size_t>(8, content.size())).starts_with("WEBP"))
        return read_webp(file, content.substr(std::min<std::size_t>(12, content.size()), 4));
    return {};
}

}
