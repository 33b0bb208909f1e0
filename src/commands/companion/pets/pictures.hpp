#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

namespace tarnivel::pets {

// What a picture takes of the machine as soon as it is shown. A file of 500 bytes can take a gigabyte, or minutes.
struct Picture {
    std::uint64_t points = 0;  // none in what is broken
    bool moves = false;
    std::size_t scans = 1;  // how often all of it is drawn until it is whole
};

// A PNG, JPEG, GIF or WebP, told by its first bytes and before anything of it is decoded.
std::optional<Picture> read_picture(std::string_view content);

}
