/*
 * Reduces free text and lanes to three coarse bands and says how two bands lie to each other.
 * lane_side_relation() turns the lane into its band and hands over to map_band_relation(), so both
 * answer by the same rules.
 */
#include "base/game/map_bands.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

std::string_view map_band_from_text(std::string_view text) {
    struct Band {
        std::string_view name;
        Words words;
    };
    const Band bands[] = {
        {"lower", {"dragon", "bot", "lower", "小龙", "下"}},
        {"upper", {"baron", "void", "grub", "herald", "top", "upper", "大龙", "巢虫", "先锋", "上"}},
        {"mid", {"mid", "river", "中", "河道"}},
    };
    const std::string words = to_lower(text);
    // The first band with a hit wins, so the table's order decides: "dragon or baron" gives
    // "lower". Parts of words count too, as "bot" in "bottom".
    for (const Band& band : bands)
        if (std::ranges::any_of(band.words, [&](std::string_view word) { return words.contains(word); }))
            return band.name;
    return {};
}

std::string_view map_band_relation(std::string_view band, std::string_view other) {
    // Comes before the comparison, or two unknown bands would pass for the same side.
    if (other == "unknown") return "unknown";
    if (band == other) return "same_side";
    if (band == "mid" || other == "mid") return "mid_adjacent";
    const bool are_halves = one_of(band, {"upper", "lower"}) && one_of(other, {"upper", "lower"});
    return are_halves ? "opposite_side" : "unknown";
}

std::string_view lane_side_relation(std::string_view lane, std::string_view band) {
    const std::string_view own = lane == "top" ? "upper" : lane == "bot" ? "lower" : lane == "mid" ? "mid" : "unknown";
    return map_band_relation(own, band);
}

}
