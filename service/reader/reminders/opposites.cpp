#include "service/reader/reminders/opposites.hpp"
#include <algorithm>
#include <optional>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view often = "每隔";

// Who isn't missing is seen: the jungler anywhere, and others on their way back to lane.
std::optional<std::string> seen_again(std::string_view phrase) {
    constexpr std::string_view jungler = "对面打野", roams = "游走或消失";
    const bool is_unseen = phrase.ends_with("没露头");
    const std::string_view who = phrase.substr(0, phrase.find(is_unseen ? "已经" : roams));
    if (is_unseen && who == jungler) return "对面打野30秒内在任意区域露过头";
    return who == phrase || who == jungler ? std::nullopt : std::optional(fmt::format("{}预计返线不超过5秒", who));
}

struct Opposite {
    std::string_view said, other, how_often;  // what goes on is said every so often
};
constexpr Opposite opposites[] = {
    {"我到", "我等级小于", "每隔120秒"},
    {"我等级小于", "我到", ""},
    {"等级达到", "等级小于", "每隔120秒"},
    {"等级小于", "等级达到", ""},
    {"开局", "对局时间不到", "每隔60秒"},
    {"对局时间不到", "开局", ""},
    {"阵亡", "存活", ""},
    {"存活", "阵亡", ""},
    {"打不过", "能打过", ""},
    {"能打过", "打不过", ""},
    {"对面打野30秒内在任意区域露过头", "对面打野已经60秒没露头", ""},
    {"对面打野30秒内在上半区露过头", "对面打野30秒内在下半区露过头", ""},
    {"对面打野30秒内在下半区露过头", "对面打野30秒内在上半区露过头", ""},
};

}

bool turn_round(Json& phrases, std::size_t first) {
    std::vector<std::string> told, turned;
    for (const Json& phrase : std::as_const(phrases).items())
        if (turned.size() < first || !text_of(phrase).starts_with(often))
            (turned.size() < first ? turned : told).emplace_back(text_of(phrase));
    // Not everybody is dead where one of them lives.
    if (told.size() != 1 || told.front().contains("任意英雄")) return false;
    if (auto seen = seen_again(told.front())) {
        turned.push_back(*std::move(seen));
    } else {
        const auto found =
            std::ranges::find_if(opposites, [&](const Opposite& each) { return told.front().contains(each.said); });
        if (found == std::end(opposites)) return false;
        turned.push_back(replace_all(std::move(told.front()), found->said, found->other));
        if (!found->how_often.empty()) turned.emplace_back(found->how_often);
    }
    phrases = Json::array();
    for (const std::string& phrase : turned) phrases.push(phrase);
    return true;
}

}
