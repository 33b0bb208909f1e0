#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

namespace tarnivel::pets {

// How many points a PNG, JPEG, GIF or WebP has, before anything of it is decoded: a file of 500 bytes can take a
// gigabyte. None of what is something else, or broken.
std::optional<std::uint64_t> picture_points(std::string_view content);

}
