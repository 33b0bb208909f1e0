/*
 * Reads the version of the game out of documents and cuts it down to the patch. Texts are checked
 * strictly before use, part by part. Extraction keeps "not told" apart from "told wrongly": the
 * first is an empty result, the second a failure. The patch functions drop that difference and
 * give nothing for both.
 */
#include "base/game/patch_version.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/game/game_patch.hpp"
#include "base/game/live_match.hpp"

namespace tarnivel {

namespace {

constexpr std::size_t longest_text = 160, longest_core = 40;

// Digits too many for 64 bits fail to parse and are counted as one above the largest, so they are
// refused like other numbers out of range.
bool is_part(std::string_view part, std::uint64_t largest) {
    return !part.empty() && std::ranges::all_of(part, [](char c) { return is_ascii_digit(c); }) &&
           parse_u64(part).value_or(largest + 1) <= largest;
}

bool is_build_word(std::string_view word) {
    return !word.empty() &&
           std::ranges::all_of(word, [](char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '-'; });
}

// Two to four parts, the first not 0: "16.15" passes, "16" and "0.15" don't. The first two go up
// to 65535, the later ones up to 4294967295.
bool is_version(std::string_view core) {
    const auto parts = split(core, '.');
    if (core.size() > longest_core || parts.size() < 2 || parts.size() > 4) return false;
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (!is_part(parts[i],
                     i < 2 ? std::numeric_limits<std::uint16_t>::max() : std::numeric_limits<std::uint32_t>::max()))
            return false;
    return parse_u64(parts.front()) != 0;
}

Result<std::optional<std::string>> version_of(const Json& value) {
    auto version = parse_game_version(value);
    if (!version) return fail("invalid_game_version");
    return version;
}

// Patches run from 1 to 99 within a season; 16.0 and 16.100 give nothing.
std::optional<std::string> patch_of(const std::optional<std::string>& version) {
    constexpr std::uint64_t last_of_a_season = 99;
    const auto patch = version ? game_patch(*version) : std::nullopt;
    if (!patch || patch->second < 1 || patch->second > last_of_a_season) return {};
    return fmt::format("{}.{}", patch->first, patch->second);
}

}

std::optional<std::string> parse_game_version(const Json& value) {
    const std::string_view text = trim(text_of(value));
    const std::size_t plus = text.find('+');
    const std::string_view core = text.substr(0, plus);
    // The limit on the whole text covers the build suffix too, which is checked below but not
    // returned.
    if (count_characters(text) > longest_text || !is_version(core)) return {};
    if (plus != std::string_view::npos && !std::ranges::all_of(split(text.substr(plus + 1), '.'), is_build_word))
        return {};
    return std::string(core);
}

Result<std::optional<std::string>> extract_game_version(const Json& snapshot, const Json& other) {
    // The first field that isn't null decides. If it is no version, the call fails and the other
    // value isn't asked.
    for (const char* field : {"gameVersion", "version"})
        if (const Json& told = snapshot["gameData"][field]; !told.is_null()) return version_of(told);
    if (json_is_blank(other)) return std::nullopt;
    if (!other.is_object()) return version_of(other);
    // A record must have at least one of the two keys. If they are there but null, the result is
    // empty and no failure.
    if (!first_member(other, {"gameVersion", "version"})) return fail("invalid_game_version");

    std::optional<std::string> found;
    for (const char* field : {"gameVersion", "version"}) {
        if (other[field].is_null()) continue;
        auto version = TRY(version_of(other[field]));
        // Both fields may be filled if they agree once parsed: "16.15.1+a" and "16.15.1" are the
        // same version.
        if (found && found != version) return fail("invalid_game_version");
        found = std::move(version);
    }
    return found;
}

std::optional<std::string> game_patch_version(const Json& snapshot, const Json& other) {
    return patch_of(extract_game_version(snapshot, other).value_or(std::nullopt));
}

std::optional<std::string> played_patch(const LiveMatch& match) {
    return match.version.empty() ? std::nullopt : patch_of(match.version);
}

}
