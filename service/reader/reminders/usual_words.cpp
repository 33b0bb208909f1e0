#include "service/reader/reminders/usual_words.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

using Places = std::map<std::string, std::string_view, std::less<>>;

const Json& table() {
    static const Json read = json_document("usual_words.json");
    return read;
}

// "{who}阵亡" in "敌方「亚索」阵亡": each place takes as little as it can.
bool fits(std::string_view pattern, std::string_view phrase, Places& places) {
    const std::size_t open = pattern.find('{');
    if (open == pattern.npos) return pattern == phrase;
    if (!phrase.starts_with(pattern.substr(0, open))) return false;
    const std::size_t close = pattern.find('}', open);
    const std::string_view name = pattern.substr(open + 1, close - open - 1), rest = pattern.substr(close + 1);
    for (std::size_t end = open + 1; end <= phrase.size(); ++end) {
        const std::string_view value = phrase.substr(open, end - open);
        const bool is_number = std::ranges::all_of(value, is_ascii_digit);
        if (one_of(name, {"n", "item"}) != is_number || !fits(rest, phrase.substr(end), places)) continue;
        places.insert_or_assign(std::string(name), value);
        return true;
    }
    return false;
}

std::string quoted_name(std::string_view value, std::string_view language) {
    const std::size_t open = value.find("「"), begin = open + std::string_view("「").size();
    return open == value.npos ? ""
                              : everyday_champion_name(value.substr(begin, value.find("」") - begin),
                                                       language == "en" ? "en-US" : "zh-CN");
}

// "对面打野" as "their jungler", "敌方「亚索」" as "Yasuo"
std::string named(std::string_view value, std::string_view language) {
    if (std::string champion = quoted_name(value, language); !champion.empty()) return champion;
    if (value.contains("任意")) return "{champion}";
    std::string_view side;
    for (const auto& [said, theirs] :
         {std::pair("我方", "our "), std::pair("敌方", "their "), std::pair("对面", "their "), std::pair("哪方", "")})
        if (value.starts_with(said) && value != "对面半区") {
            side = theirs;
            value.remove_prefix(std::string_view(said).size());
            break;
        }
    value = value.substr(0, value.find("（"));  // "魔抗装备（含魔抗鞋）"
    if (language == "zh") return fmt::format("{}{}", side.empty() ? "" : side == "our " ? "我们" : "对面", value);
    std::string name(side);
    for (bool goes_on = true; goes_on && !value.empty();) {
        goes_on = false;
        for (const auto& [chinese, english] : table()["english"].members()) {
            if (!value.starts_with(chinese)) continue;
            name += fmt::format("{}{}", name.empty() || name.ends_with(' ') ? "" : " ", text_of(english));
            value.remove_prefix(chinese.size());
            goes_on = true;
            break;
        }
    }
    return name;
}

std::string item_name(std::string_view id, std::string_view language) {
    static const Json items = json_resource("reminders/item_catalogue.json");
    return std::string(text_of(items["items"][id][language == "en" ? "nameEn" : "name"]));
}

}

std::string usual_words(std::string_view phrase, std::string_view language) {
    for (const Json& row : table()["phrases"].items()) {
        Places places;
        if (!fits(text_of(row[0]), phrase, places)) continue;
        std::string words(text_of(row[language == "en" ? 2 : 1]));
        for (const auto& [name, value] : places) {
            const std::string told = name == "n"      ? std::string(value)
                                     : name == "item" ? item_name(value, language)
                                                      : named(value, language);
            words = replace_all(std::move(words), fmt::format("{{{}}}", name), told);
        }
        return ascii_upper(words.substr(0, 1)) + words.substr(1);
    }
    return "";
}

std::string told_figure(std::string_view wanted, std::string_view moment, std::string_view language) {
    for (const Json& row : table()["figures"].items()) {
        if (!row[3].is_null() && text_of(row[3]) != moment) continue;  // when he is back is only known then
        for (const std::string_view said : split(text_of(row[0]), ','))
            if (ascii_equal(trim(said), wanted)) return std::string(text_of(row[language == "en" ? 2 : 1]));
    }
    return "";
}

}
