/*
 * Words the damage still missing after a failed skill as one localized line for each entry, up to
 * a limit.
 */
#include "coach/combo/skill_impact.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

std::vector<std::string> skill_impact_lines(std::span<const SkillImpact> entries, bool english, std::size_t limit) {
    std::vector<std::string> lines;
    for (const auto& [skill, left] : entries.first(std::min(limit, entries.size()))) {
        // 134 becomes 13.4, then 13, then 130.
        const std::int64_t about = rounded_i64(left / 10) * 10;
        lines.push_back(
            native_text(locale_for(english), "combos.missed", fmt::arg("skill", skill), fmt::arg("damage", about)));
    }
    return lines;
}

}
