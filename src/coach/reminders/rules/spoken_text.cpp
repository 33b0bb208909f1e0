/*
 * Decides whether a line of a rule can be read aloud unchanged. The line is trimmed and measured,
 * then searched for pieces that can't be spoken, and one hit is enough to turn it down.
 */
#include "coach/reminders/rules/spoken_text.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

std::optional<std::string> speakable_rule_text(const Json& text, const Json& conditions) {
    constexpr std::size_t longest = 40;
    const std::string_view line = trim(text_of(text));
    if (line.empty() || count_characters(line) > longest) return {};
    // A condition about a lane brings the lane's name, so {lane} is taken out of the copy that is
    // searched. Any other brace still rejects the line.
    const bool knows_lane = std::ranges::any_of(conditions.items(), [](const Json& condition) {
        return one_of(condition_kind(condition),
                      {ConditionKind::lane_wave, ConditionKind::lane_over_river, ConditionKind::ally_lane_state});
    });
    const std::string said = knows_lane ? replace_all(std::string(line), "{lane}", "") : std::string(line);
    const auto is_said = [&](std::string_view part) { return said.contains(part); };
    if (std::ranges::any_of(Words{"\r", "\n", "{", "}", "<", ">", "原片", "说明", "若", "则", "因此", "即使", "需要",
                                  "结合", "防御塔增殖"},
                            is_said))
        return {};
    // The line goes back with {lane} still in it; the copy without it served the search.
    return std::string(line);
}

}
