/*
 * Gathers the names of a match's players and lets a text through only if it contains none of them
 * and passes the checks for addresses, places, credentials and long tokens. All players must be
 * added before safe_text is asked, since it knows just the names gathered so far.
 */
#include "commands/postgame/records/player_names.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/patterns.hpp"
#include "base/core/text.hpp"

namespace tarnivel::commands {

namespace {

// Control characters count too, so a text with a tab or line break is refused.
bool has_sign_of_an_address(std::string_view text) {
    return std::ranges::any_of(characters(text),
                               [](char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F) || c == '#' || c == '@'; });
}

// Drives, shares, home and temporary folders, and what a request signs itself with
bool has_place_or_credential(std::string_view text) {
    static const Pattern pattern(
        R"((?i)(?:[a-z]:[\\/]|\\\\|file://|/(?:users|home|private|tmp|var)/|\bbearer\s+\S+|\bbasic\s+[a-z0-9+/=]+))");
    return pattern.is_in(text);
}

// A token, whatever it is for
bool has_long_run(std::string_view text) {
    // The 70th letter, digit, hyphen or underscore in a row is too much; any other character
    // starts the count anew.
    constexpr std::size_t longest_word = 69;
    std::size_t run = 0;
    return std::ranges::any_of(text, [&](char c) {
        const auto byte = static_cast<unsigned char>(c);
        run = is_ascii_letter(byte) || is_ascii_digit(byte) || c == '-' || c == '_' ? run + 1 : 0;
        return run > longest_word;
    });
}

}

void PlayerNames::add(const Json& player) {
    // A name of one character would be found in nearly every text.
    constexpr std::size_t shortest = 2;
    for (const char* key : {"puuid", "riotId", "summonerName", "riotIdGameName", "gameName"}) {
        // "Abc#123" is kept whole and as "Abc". Without a "#" both are the same, and the second is
        // skipped as known.
        const std::string_view full = trim(text_of(player[key]));
        // Nobody says the number behind a Riot id.
        for (const std::string_view name : {full, trim(full.substr(0, full.find('#')))})
            if (!known_.contains(name) && count_characters(name) >= shortest) {
                known_.emplace(name);
                lower_.insert(to_lower(name));
            }
    }
}

std::optional<std::string_view> PlayerNames::safe_text(const Json& value, std::size_t most_characters) const {
    const auto text = value.as_text();
    if (!text || trim(*text).empty() || count_characters(*text) > most_characters || has_sign_of_an_address(*text) ||
        has_place_or_credential(*text) || has_long_run(*text))
        return {};
    const std::string lower = to_lower(*text);
    // Names count inside words as well: "Ann" also blocks "channel".
    const bool names_somebody =
        std::ranges::any_of(lower_, [&](const std::string& name) { return lower.find(name) != std::string::npos; });
    return names_somebody ? std::nullopt : text;
}

}
