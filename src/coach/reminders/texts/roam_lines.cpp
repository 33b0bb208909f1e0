/*
 * Swaps a stock warning about a missing or roaming enemy for a line that names that enemy's
 * position and movement. The written text has to equal one entry of a fixed list, and the params
 * have to carry a known position and cue; that pair then picks the native text.
 */
#include "coach/reminders/texts/roam_lines.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {
namespace {

// Both languages are searched whatever is_english says, so a rule written in Chinese can still
// yield an English line. Apart from outer blanks the match is exact: an edit to the wording of a
// rule has to be repeated here.
constexpr std::string_view general_lines[] = {"对面中单没露头，往前走之前先看一眼小地图。",
                                              "Enemy mid missing. Check the map before moving up.",
                                              "对面上单没露头，往前走之前先看一眼小地图。",
                                              "Enemy top missing. Check the map before moving up.",
                                              "对面辅助离开下路或没露头，往前走之前先看一眼小地图。",
                                              "Enemy support missing. Check the map before moving up.",
                                              "对面中单游走或没露头，注意小地图和退路。",
                                              "Enemy mid roaming or missing. Watch the map and your exit.",
                                              "对面上单游走或没露头，注意小地图和退路。",
                                              "Enemy top roaming or missing. Watch the map and your exit.",
                                              "对面辅助游走或没露头，注意小地图和退路。",
                                              "Enemy support roaming or missing. Watch the map and your exit."};

}

std::optional<std::string_view> roam_line(std::string_view written, const Json& params, bool is_english) {
    if (std::ranges::find(general_lines, trim(written)) == std::end(general_lines)) return {};
    const std::string_view position = text_of(params["position"]), cue = text_of(params["roam_cue"]);
    if (!one_of(position, {"SUPPORT", "MID", "TOP"}) || !one_of(cue, {"approaching", "missing", "nearby"})) return {};
    // The checks above limit the keys to nine: MID with missing gives roam.MID.missing.
    return native_text(locale_for(is_english), fmt::format("roam.{}.{}", position, cue));
}

}
