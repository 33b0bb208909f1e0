#include "coach/reminders/texts/roam_lines.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {
namespace {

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

struct ExactLine {
    std::string_view position, cue, chinese, english;
};
constexpr ExactLine exact_lines[] = {
    {"SUPPORT", "approaching", "对面辅助过来了，小心被留。", "Enemy support is rotating toward you. Watch for engage."},
    {"SUPPORT", "missing", "对面辅助没露头，先看一眼小地图。", "Enemy support is missing. Check the minimap."},
    {"SUPPORT", "nearby", "对面辅助就在附近，小心被留。", "Enemy support is right nearby. Watch for engage."},
    {"MID", "approaching", "对面中单往你这边靠了，注意退路。", "Enemy mid is moving toward you. Check your exit."},
    {"MID", "missing", "对面中单没露头，先看一眼小地图。", "Enemy mid is missing. Check the minimap."},
    {"MID", "nearby", "对面中单就在附近，先别往前。", "Enemy mid is right nearby. Hold back."},
    {"TOP", "approaching", "对面上单往你这边靠了，注意退路。", "Enemy top is moving toward you. Check your exit."},
    {"TOP", "missing", "对面上单没露头，先看一眼小地图。", "Enemy top is missing. Check the minimap."},
    {"TOP", "nearby", "对面上单就在附近，先别往前。", "Enemy top is right nearby. Hold back."}};

}

std::optional<std::string_view> roam_line(std::string_view written, const Json& params, bool is_english) {
    if (std::ranges::find(general_lines, trim(written)) == std::end(general_lines)) return {};
    for (const ExactLine& line : exact_lines)
        if (params["position"].as_text() == line.position && params["roam_cue"].as_text() == line.cue)
            return is_english ? line.english : line.chinese;
    return {};
}

}
