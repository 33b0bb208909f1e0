#include "coach/reminders/texts/place_names.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

const Json& place_names() {
    static const Json names = json_resource("reminders/place_names.json");
    return names;
}

}

std::optional<std::string_view> place_phrase(std::string_view group, std::string_view key, bool is_english) {
    return place_names()[group][key][is_english ? 1 : 0].as_text();
}

std::optional<std::string> fill_place(std::string text, std::string_view key, bool is_english) {
    const Json& names = place_names();
    const Json& forms = names["places"].contains(key) ? names["places"][key] : names["halves"][key];
    const auto name = forms[is_english ? 1 : 0].as_text();
    if (!name) return {};
    // Of the enemies' jungler who is at home it is told as of anybody at home.
    constexpr std::string_view of_their_jungler = "打野在{place}";
    if (const auto own = forms[2].as_text())
        text = replace_all(std::move(text), of_their_jungler, fmt::format("打野在{}", *own));
    return replace_all(std::move(text), "{place}", *name);
}

std::vector<std::string> expand_place_variants(std::string_view text, bool is_english) {
    std::vector<std::string> variants;
    for (const std::string_view group : {"places", "halves"})
        for (const auto& [key, names] : place_names()[group].members())
            if (auto filled = fill_place(std::string(text), key, is_english)) variants.push_back(*std::move(filled));
    return variants;
}

}
