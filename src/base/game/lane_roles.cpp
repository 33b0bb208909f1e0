#include "base/game/lane_roles.hpp"
#include <algorithm>
#include <string>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

struct Spelling {
    std::string_view text, meaning;
};
constexpr Spelling role_spellings[] = {
    {"TOP", "TOP"},    {"TOPLANE", "TOP"}, {"JUG", "JUNGLE"},      {"JUNGLE", "JUNGLE"},
    {"MID", "MID"},    {"MIDDLE", "MID"},  {"ADC", "ADC"},         {"BOT", "ADC"},
    {"BOTTOM", "ADC"}, {"SUP", "SUPPORT"}, {"SUPPORT", "SUPPORT"}, {"UTILITY", "SUPPORT"},
};
constexpr Spelling chinese_role_spellings[] = {
    {"上路", "TOP"}, {"打野", "JUNGLE"}, {"野区", "JUNGLE"}, {"中路", "MID"}, {"下路", "ADC"}, {"辅助", "SUPPORT"},
};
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

std::optional<std::string_view> normalize_role_text(std::string_view text) {
    return meaning_of(ascii_upper(trim(text)), role_spellings);
}

std::optional<std::string_view> normalize_role(std::string_view text) {
    const auto role = normalize_role_text(text);
    return role ? role : meaning_of(trim(text), chinese_role_spellings);
}

std::optional<std::string_view> normalize_lane(std::string_view text) {
    return meaning_of(ascii_lower(trim(text)), lane_spellings);
}

std::optional<std::string_view> role_lane_word(std::string_view text) {
    const auto role = normalize_role(text);
    if (role == "TOP") return "top";
    if (role == "MID") return "mid";
    if (role == "ADC" || role == "SUPPORT") return "bot";
    return {};
}

std::span<const std::string_view> lane_role_codes(std::string_view lane) {
    static constexpr std::string_view top[] = {"TOP"}, mid[] = {"MID"}, bot[] = {"ADC", "SUPPORT"};
    if (lane == "top") return top;
    if (lane == "mid") return mid;
    if (lane == "bot") return bot;
    return {};
}

std::string_view lane_label_zh(std::string_view lane) { return meaning_of(lane, lane_labels_zh).value_or("目标路"); }

}
