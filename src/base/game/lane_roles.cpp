/*
 * Translates between texts, MatchRole values and lane words. Role names are left to
 * match_role_named(), while lane names are looked up in the table here. The functions that lead
 * from a role to a lane or back must agree that ADC and SUPPORT share "bot". Lane words, labels
 * and spans come from static data, so they outlive the arguments.
 */
#include "base/game/lane_roles.hpp"
#include <algorithm>
#include <string>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

struct Spelling {
    std::string_view text, meaning;
};
// Entries have to be in lower case and without blanks around, because normalize_lane() brings its
// input into that form before it compares: " TopLane " is found as "toplane".
constexpr Spelling lane_spellings[] = {
    {"top", "top"},    {"upper", "top"},   {"toplane", "top"}, {"上路", "top"}, {"mid", "mid"},
    {"middle", "mid"}, {"midlane", "mid"}, {"中路", "mid"},    {"bot", "bot"},  {"bottom", "bot"},
    {"adc", "bot"},    {"duo", "bot"},     {"下路", "bot"},
};
constexpr Spelling lane_labels_zh[] = {{"top", "上路"}, {"mid", "中路"}, {"bot", "下路"}};

std::optional<std::string_view> meaning_of(std::string_view text, std::span<const Spelling> spellings) {
    const auto found = std::ranges::find(spellings, text, &Spelling::text);
    if (found == spellings.end()) return {};
    return found->meaning;
}

}

std::optional<std::string_view> normalize_role(std::string_view text) {
    const MatchRole role = match_role_named(text);
    return role == MatchRole::unknown ? std::nullopt : std::optional(match_role_label(role));
}

std::optional<std::string_view> normalize_role_text(std::string_view text) {
    // In UTF-8 each byte of a Chinese character is 0x80 or more. Without the cast, a signed char
    // would hold 0xE4 as -28 and pass for ASCII.
    const bool is_ascii = std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
    return is_ascii ? normalize_role(text) : std::nullopt;
}

std::optional<std::string_view> normalize_lane(std::string_view text) {
    return meaning_of(ascii_lower(trim(text)), lane_spellings);
}

std::optional<std::string_view> role_lane_word(MatchRole role) {
    using enum MatchRole;
    if (role == top) return "top";
    if (role == mid) return "mid";
    // Junglers and unknown roles have no lane.
    return one_of(role, {adc, support}) ? std::optional<std::string_view>("bot") : std::nullopt;
}

std::span<const MatchRole> roles_beside(MatchRole role) {
    using enum MatchRole;
    // Static, since the caller gets a span that points into these arrays.
    static constexpr MatchRole of_top[] = {top}, of_mid[] = {mid}, of_bottom[] = {adc, support};
    if (role == top) return of_top;
    if (role == mid) return of_mid;
    if (one_of(role, {adc, support})) return of_bottom;
    return {};
}

std::span<const std::string_view> lane_role_codes(std::string_view lane) {
    static constexpr std::string_view top[] = {"TOP"}, mid[] = {"MID"}, bot[] = {"ADC", "SUPPORT"};
    if (lane == "top") return top;
    if (lane == "mid") return mid;
    if (lane == "bot") return bot;
    return {};
}

// Expects the lane word exactly as normalize_lane() gives it. "TOP" isn't found here and gets the
// general label.
std::string_view lane_label_zh(std::string_view lane) { return meaning_of(lane, lane_labels_zh).value_or("目标路"); }

}
