#include "service/reader/reminders/players.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view leaves = "游走或消失且可能赶到我附近";
constexpr std::string_view ours = "我方", theirs = "敌方", open_side = "哪方";

std::string_view role_word(std::string_view role) { return text_of(reminder_table()["written"]["role/name"][role]); }

// "敌方「亚索」阵亡" in its parts
struct Subject {
    std::string_view side, name, action;
    std::string champion;  // his key; empty for "上单"
};

std::optional<Subject> subject_of(std::string_view phrase) {
    Subject subject;
    for (const std::string_view side : {ours, theirs, std::string_view("对面"), open_side})
        if (subject.side.empty() && take_start(phrase, side)) subject.side = side;
    if (subject.side.empty()) return {};
    constexpr std::string_view quote = "「", end = "」";
    if (phrase.starts_with(quote)) {
        const std::size_t close = phrase.find(end);
        subject.name = phrase.substr(quote.size(), close - quote.size());
        subject.champion = champion_key_from_alias(subject.name);
        subject.action = phrase.substr(close + end.size());
        return subject;
    }
    for (const std::string_view role : {"上单", "打野", "中单", "射手", "AD", "辅助", "下路"})
        if (subject.name.empty() && take_start(phrase, role)) subject.name = role;
    subject.action = phrase;
    return subject;
}

const Json* player_of(const Json& match, std::string_view champion) {
    const auto players = match["players"].items();
    const auto found = std::ranges::find_if(
        players, [&](const Json& player) { return player_matches_champion_key(player, champion); });
    return champion.empty() || found == players.end() ? nullptr : &*found;
}

// Where a friend has died one takes care, and where an enemy has, one goes in and takes what he left.
bool is_friend(std::string_view action, const Scene& scene) {
    const auto says = [](std::string_view text, std::string_view group) {
        const auto parts = reminder_table()["tone"][group].items();
        return std::ranges::any_of(parts, [&](const Json& part) { return text.contains(text_of(part)); });
    };
    const std::string said = ascii_lower(scene.said);
    return (says(said, "friendly") && !says(said, "hostile")) ||
           (action == "阵亡" && says(ascii_lower(scene.wanted), "careful"));
}

// Empty for who is played in several. Of one who is also played in the jungle, where he is matters most then.
std::string_view usual_role(std::string_view champion, std::string_view action) {
    static const Json champions = json_document("usual_roles.json");
    const auto also = champions["ALSO_JUNGLE"].items();
    const bool is_about_place = action.starts_with("在") || action == leaves || action.contains("没露头");
    if (is_about_place && std::ranges::find(also, Json(champion)) != also.end()) return role_word("JUNGLE");
    for (const char* role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) {
        const auto all = champions[role].items();
        if (std::ranges::find(all, Json(champion)) != all.end()) return role_word(role);
    }
    return {};
}

// Enemies' levels can't be seen, but they come at much the same time in each match.
std::optional<Settled> minute_of_level(std::string_view action) {
    constexpr int seconds[] = {0,   0,   110,  160,  210,  290,  390,  470,  570, 680,
                               790, 900, 1080, 1200, 1320, 1410, 1500, 1640, 1800};
    const bool is_reached = take_start(action, "等级达到") || take_start(action, "到");
    if (!is_reached && !take_start(action, "等级小于")) return {};
    const auto level = parse_u64(action.substr(0, action.find("级")));
    if (!level || *level >= std::size(seconds)) return {};
    return Settled{{fmt::format("{}{}秒", is_reached ? "开局" : "对局时间不到", seconds[*level])}, "enemy_level"};
}

// Where somebody is, or that he leaves his lane, is known of some roles alone, and of each in its own way.
bool needs_role(std::string_view action) {
    return action.starts_with("在") || action == leaves ||
           has_any(action, {"没露头", "血量低于", "蓝量低于", "没有闪现", "回家了", "预计返线"});
}

Settled of_role(bool is_friend, std::string_view role, std::string_view action) {
    const bool is_jungler = role == "打野";
    std::string_view place = action;
    const bool is_place = take_start(place, "在");
    // A teammate has left his lane when he is on the map's other half.
    if (is_friend && action == leaves) return {{fmt::format("我方{}在{}半区", role, role == "上单" ? "下" : "上")}};
    if (is_friend) return {{fmt::format("我方{}{}", role, action)}};
    if (action == "回家了") return {{fmt::format("对面{}已经20秒没露头", role)}, "recall_unseen"};
    if (is_jungler && is_place) return {{fmt::format("对面打野30秒内在{}露过头", place)}};
    if (is_jungler && action == leaves) return {{"对面打野最快14秒能到我（按5秒内的露头算）"}};
    if (is_place && place == "任意区域") return {{fmt::format("敌方{}预计返线不超过5秒", role)}};
    if (role == "射手" && (is_place || action == leaves)) return {{"对面射手已经20秒没露头"}};
    if (is_place) return {{fmt::format("对面{}{}", role, leaves)}, "enemy_place"};
    return {
        {fmt::format("{}{}{}", action.contains("闪现") || action.contains("返线") ? theirs : "对面", role, action)}};
}

}

Settled settle_players(std::string phrase, const Scene& scene) {
    const auto subject = subject_of(phrase);
    if (!subject) return {{std::move(phrase)}};
    const Json* player = player_of(scene.match, subject->champion);
    const bool is_known = subject->side != open_side;
    const bool is_ours = player     ? text_of((*player)["side"]) == "ally"
                         : is_known ? subject->side == ours
                                    : is_friend(subject->action, scene);
    if (!is_ours)
        if (auto minute = minute_of_level(subject->action)) return *std::move(minute);
    if (is_ours && subject->action.contains("闪现")) return {{}, "mates_flash"};
    const std::string_view side = is_ours ? ours : subject->side == open_side || player ? theirs : subject->side;
    // Without his role: "敌方「亚索」阵亡", and of "敌方上单阵亡" that is all there is.
    if (subject->name.empty() || !needs_role(subject->action)) {
        const std::string_view rest(subject->name.empty() ? subject->action
                                                          : std::string_view(phrase).substr(ours.size()));
        return {{fmt::format("{}{}", side, rest)}};
    }
    const bool is_champion = !subject->champion.empty();
    const std::string_view role = player        ? role_word(text_of((*player)["role"]))
                                  : is_champion ? usual_role(subject->champion, subject->action)
                                  : subject->name == "AD" || subject->name == "下路" ? "射手"
                                  : subject->name == "队友"                          ? "辅助"
                                                                                     : subject->name;
    if (role.empty()) return {{}, "which_role"};
    Settled settled = of_role(is_ours, role, subject->action);
    // Whoever plays there next time is somebody else.
    if (is_champion && !player)
        settled.phrases.push_back(fmt::format("{}阵容有{}", is_ours ? ours : theirs, subject->name));
    return settled;
}

bool is_about_absent_champion(std::string_view phrase, const Json& match) {
    constexpr std::size_t all = 10;
    const auto subject = subject_of(phrase);
    return subject && !subject->champion.empty() && match["players"].size() == all &&
           !player_of(match, subject->champion);
}

}
