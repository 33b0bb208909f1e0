#pragma once
#include <compare>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// A package is a folder of files that gives the companion another look. Strangers make them, so what they call
// themselves and their files is read by these.
namespace tarnivel::pets {

// The words of a text, at most so many characters of them; a number as it is written; else empty.
std::string manifest_text(const Json& value, std::size_t characters);

std::string asset_sha256(const Json& asset);  // as its maker says, in lower case; empty when he doesn't

std::string normalize_package_path(std::string_view path);  // with slashes, and without "./" in front
bool is_safe_package_path(std::string_view path);           // can't lead out of the package, on any system

// A package lies in a folder named by its segment, "mochi@1.0.0". One that begins with a dot would be taken for what an
// installation has left behind.
std::string package_segment_part(std::string_view text, std::string_view fallback);
bool is_safe_pet_package_segment(std::string_view segment);

// What lies beside the packages: ".removed-mochi@1.0.0-1766570000000". Whoever makes such a folder says when.
struct WorkFolder {
    std::string segment;
    std::optional<std::uint64_t> at_ms;  // none for a number beyond all times
};
inline constexpr std::string_view installing_prefix = ".installing-", rollback_prefix = ".rollback-",
                                  removed_prefix = ".removed-";
std::string work_folder_name(std::string_view prefix, std::string_view segment, std::uint64_t at_ms);
std::optional<WorkFolder> parse_work_folder(std::string_view prefix, std::string_view name);

std::string install_directory(std::string_view segment);     // "companion-pets/mochi@1.0.0"
std::string manifest_target_path(std::string_view segment);  // the same with "/manifest.json"
std::string path_text(const std::filesystem::path& path);    // for records and messages

std::uint64_t saturating_sum(std::uint64_t a, std::uint64_t b);  // of sizes and counts that strangers have written

// Versions have one to four numbers, and perhaps a hyphen and what comes before a release. One that can't be read has
// no order.
std::partial_ordering compare_package_versions(std::string_view a, std::string_view b);

}
