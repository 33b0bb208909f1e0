/*
 * Reads the texts that a package brings along, such as paths, hashes, names and versions, and
 * builds the folder names used on the disk. The functions keep no state, but their rules fit
 * together: is_name_character decides what both paths and segments may hold, and parse_work_folder
 * takes apart what work_folder_name puts together. Two versions are first parsed into numbers and
 * the part before a release, then compared in that order.
 */
#include "commands/companion/pets/package_names.hpp"
#include <fmt/format.h>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::pets {

namespace {

constexpr std::string_view install_root_name = "companion-pets";

bool is_name_character(char32_t c) {
    return is_ascii_letter(c) || is_ascii_digit(c) || c == '.' || c == '-' || c == '_';
}

bool has_only(std::string_view text, char more) {
    // Goes byte by byte. The bytes of a character beyond ASCII are none of the allowed ones, so
    // such a text is refused.
    return std::ranges::all_of(text,
                               [&](char c) { return c == more || is_name_character(static_cast<unsigned char>(c)); });
}

struct PackageVersion {
    std::vector<std::uint64_t> numbers;
    // Views into the parsed text, which must outlive them. None for a release.
    std::optional<std::vector<std::string_view>> before_release;
};

std::optional<PackageVersion> parse_package_version(std::string_view text) {
    text = trim(text);
    text.remove_prefix(std::min(text.find_first_not_of("vV"), text.size()));
    // Cut off before the hyphen is looked for, so 1.0.0+a-b is read as the release 1.0.0.
    text = text.substr(0, text.find('+'));
    const std::size_t hyphen = text.find('-');
    PackageVersion version;
    for (const std::string_view piece : split(text.substr(0, hyphen), '.')) {
        const auto number = parse_u64(piece);
        if (!number) return {};
        version.numbers.push_back(*number);
    }
    constexpr std::size_t most = 4;
    if (version.numbers.empty() || version.numbers.size() > most) return {};
    version.numbers.resize(most);
    if (hyphen != text.npos) version.before_release = split(text.substr(hyphen + 1), '.');
    return version;
}

// Numbers go by value, so 2 comes before 10. A number comes before a word, and words go by their
// bytes.
std::strong_ordering compare_identifiers(std::string_view a, std::string_view b) {
    const auto first = parse_u64(a), second = parse_u64(b);
    if (first && second) return *first <=> *second;
    if (first || second) return first ? std::strong_ordering::less : std::strong_ordering::greater;
    return a <=> b;
}

}

std::string manifest_text(const Json& value, std::size_t characters) {
    if (value.is_number()) return value.to_text();
    return clip_text(value.as_text().value_or(""), characters);
}

// The limit lies above the 64 digits of a SHA-256, so a text of 70 isn't cut down to a length that
// looks right.
std::string asset_sha256(const Json& asset) {
    return ascii_lower(manifest_text(first_present_key(asset, {"sha256", "sha_256", "hash_sha256", "hash"}), 96));
}

std::string normalize_package_path(std::string_view path) {
    // Backslashes go first, so that ".\art\cat.png" becomes "./art/cat.png" and then loses its
    // front like any other.
    const std::string with_slashes = replace_all(std::string(trim(path)), "\\", "/");
    std::string_view inner = with_slashes;
    while (inner.starts_with("./")) inner.remove_prefix(2);
    return std::string(inner);
}

// A slash in front or a doubled one leaves an empty piece, so "/a" and "a//b" are refused.
// Backslashes and the colon of a drive already fail in has_only.
bool is_safe_package_path(std::string_view path) {
    return has_only(path, '/') && std::ranges::none_of(split(path, '/'), [](std::string_view piece) {
               return piece.empty() || piece == "." || piece == "..";
           });
}

// "Mochi & Cat!" becomes "mochi-cat-" in the loop, as a run of other characters leaves one hyphen,
// and "mochi-cat" once the ends are trimmed. A text with nothing left but hyphens gives the
// fallback.
std::string package_segment_part(std::string_view text, std::string_view fallback) {
    constexpr std::size_t longest = 80;
    std::string part;
    bool is_gap = false;
    for (const char32_t c : characters(ascii_lower(trim(text)))) {
        if (part.size() == longest) break;
        const bool is_kept = is_name_character(c);
        if (is_kept)
            part += static_cast<char>(c);
        else if (!is_gap)
            part += '-';
        is_gap = !is_kept;
    }
    const std::size_t first = part.find_first_not_of('-');
    if (first == part.npos) return std::string(fallback);
    return part.substr(first, part.find_last_not_of('-') - first + 1);
}

bool is_safe_pet_package_segment(std::string_view segment) {
    // The @ stands between name and version. A slash is refused, so a segment names a single
    // folder.
    return !segment.empty() && !segment.starts_with('.') && has_only(segment, '@');
}

std::string work_folder_name(std::string_view prefix, std::string_view segment, std::uint64_t at_ms) {
    return fmt::format("{}{}-{}", prefix, segment, at_ms);
}

std::optional<WorkFolder> parse_work_folder(std::string_view prefix, std::string_view name) {
    if (!name.starts_with(prefix)) return {};
    name.remove_prefix(prefix.size());
    const std::size_t hyphen = name.rfind('-');
    if (hyphen == name.npos || !is_safe_pet_package_segment(name.substr(0, hyphen))) return {};
    const std::string_view digits = name.substr(hyphen + 1);
    // Checked apart from parse_u64, so that digits too large for it still make a work folder, only
    // one without a time.
    if (digits.empty() || !std::ranges::all_of(digits, is_ascii_digit)) return {};
    return WorkFolder{std::string(name.substr(0, hyphen)), parse_u64(digits)};
}

std::string install_directory(std::string_view segment) { return fmt::format("{}/{}", install_root_name, segment); }
std::string manifest_target_path(std::string_view segment) { return install_directory(segment) + "/manifest.json"; }
std::string path_text(const std::filesystem::path& path) { return repair_utf8(path.native()); }

std::uint64_t saturating_sum(std::uint64_t a, std::uint64_t b) {
    std::uint64_t sum = 0;
    // Stays at the largest number where wrapping round would give a small one.
    return __builtin_add_overflow(a, b, &sum) ? std::numeric_limits<std::uint64_t>::max() : sum;
}

std::partial_ordering compare_package_versions(std::string_view a, std::string_view b) {
    const auto first = parse_package_version(a), second = parse_package_version(b);
    if (!first || !second) return std::partial_ordering::unordered;
    if (const auto order = first->numbers <=> second->numbers; order != 0) return order;
    // The sides are swapped because having such a part makes a version the earlier one: 1.0.0-beta
    // against 1.0.0 compares false with true, which is less.
    if (!first->before_release || !second->before_release)
        return second->before_release.has_value() <=> first->before_release.has_value();
    // Of two that begin alike the shorter comes first, so beta is before beta.2, and beta.2 before
    // beta.10.
    return std::lexicographical_compare_three_way(first->before_release->begin(), first->before_release->end(),
                                                  second->before_release->begin(), second->before_release->end(),
                                                  compare_identifiers);
}

}
