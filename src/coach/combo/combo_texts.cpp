/*
 * Builds the assumption texts that name the version of the combo profiles. Each text is formatted
 * on the first call and kept in a static string, so the returned view stays valid after the call.
 */
#include "coach/combo/combo_texts.hpp"
#include "base/core/json_fields.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

namespace {

std::string with_version(fmt::format_string<std::string_view> text) {
    return fmt::format(text, text_of(combo_profiles()["version"]));
}

}

std::string_view formulas_assumption() {
    static const std::string text = with_version("仅计{}候选公式的指定伤害，假设命中");
    return text;
}

std::string_view attack_crits_assumption() {
    static const std::string text = with_version("普通暴击按{}基础倍率及无尽之刃估算，其他特殊暴击和目标减免未计");
    return text;
}

std::string_view garen_crits_assumption() {
    static const std::string text = with_version("E暴击按{}基础倍率及无尽之刃估算，其他目标暴击减免未计");
    return text;
}

}
