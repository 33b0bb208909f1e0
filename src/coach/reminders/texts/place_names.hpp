#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How the coach calls places on the map: "their_red_buff" among the `places`, "upper" among the `areas`.
namespace tarnivel::coach {

std::optional<std::string_view> place_phrase(std::string_view group, std::string_view key, bool is_english);

// Every text that one with {place} can become
std::vector<std::string> expand_place_variants(std::string_view text, bool is_english);

}
