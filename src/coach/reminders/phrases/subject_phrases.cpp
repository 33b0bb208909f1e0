#include "coach/reminders/phrases/subject_phrases.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/situation_phrases.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view countable[] = {"级", "刀", "个", "次"};

std::optional<Json> with_event(Json condition, std::string_view action) {
    constexpr PhraseWord deeds[] = {{"击杀英雄", "ChampionKill"},
                                    {"获得击杀", "ChampionKill"},
                                    {"连续击杀", "Multikill"},
                                    {"拿到一血", "FirstBlood"}};
    if (const auto deed = meaning_of(deeds, action)) {
        condition.set("kind", "event");
        condition.set("event", *deed);
        condition.set("actorFilter", true);
        return condition;
    }
    if (one_of(action, {"处于死亡状态", "死亡"})) {
        condition.set("kind", "stat");
        condition.set("metric", "isDead");
        condition.set("value", 1);
        return condition;
    }
    if (!one_of(action, {"阵亡", "复活"})) return {};
    condition.set("kind", action == "阵亡" ? "death" : "respawn");
    return condition;
}

std::optional<Json> with_item(Json condition, std::string_view item) {
    condition.set("kind", "item");
    if (take_start(item, "装备编号")) {
        const auto id = read_count(item);
        if (!id) return {};
        condition.set("itemId", *id);
        return condition;
    }
    item = trim(item);
    const std::string_view said = item;
    if (const auto quoted = unquote(item); quoted && quoted->second == "这类装备") {
        const auto category = item_category_called(quoted->first);
        if (!category) return {};
        condition.set("category", *category);
        return condition;
    }
    if (const auto quoted = unquote(item)) {
        if (!quoted->second.empty()) return {};
        item = quoted->first;
    }
    // Without quotes it may be the rest of any sentence. Words that mean any item name none, either.
    const bool is_quoted = item.data() != said.data();
    if (item.empty() || has_quote(item) || (!is_quoted && !is_in_item_name(item)) ||
        one_of(item, {"成装", "大件", "关键装备", "那个装备", "一件装备"}))
        return {};
    condition.set("nameContains", item);
    return condition;
}

// What only enemies are asked about
std::optional<Json> with_spell(Json condition, std::string_view action) {
    const Json& known = condition;
    if (text_of(known["team"]) != "enemy") return {};
    if (action == "没有闪现") {
        condition.set("kind", "flash_down");
        return condition;
    }
    if (text_of(known["position"]) != "self" || !take_start(action, "带")) return {};
    condition.set("kind", "roster");
    for (const char* spell : {"teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost", "smite"}) {
        if (summoner_spell_label(spell, false) != action) continue;
        condition.set("summoner", spell);
        return condition;
    }
    return {};
}

Json read_number(std::string_view text) {
    if (const auto count = read_count(text)) return *count;
    text = trim(text);
    const bool is_decimal =
        text.contains('.') && std::ranges::all_of(text, [](char c) { return c == '.' || is_ascii_digit(c); });
    return is_decimal ? Json(parse_f64(text)) : Json();
}

std::optional<Json> with_stat(Json condition, std::string_view action) {
    constexpr PhraseWord metrics[] = {{"预计返线", "lane_return"}, {"金币", "gold"},    {"等级", "level"},
                                      {"补刀", "creepScore"},      {"击杀数", "kills"}, {"死亡数", "deaths"},
                                      {"助攻数", "assists"},       {"KDA", "kda"},      {"kda", "kda"},
                                      {"升到", "level"},           {"到", "level"}};
    constexpr PhraseWord comparisons[] = {{"不超过", "lte"}, {"不低于", "gte"}, {"不少于", "gte"}, {"不高于", "lte"},
                                          {"至少", "gte"},   {"至多", "lte"},   {"达到", "gte"},   {"大于", "gt"},
                                          {"超过", "gt"},    {"小于", "lt"},    {"低于", "lt"},    {"等于", "eq"},
                                          {"升到", "gte"},   {"到", "gte"}};
    const auto metric = take_meaning(metrics, action);
    if (!metric) return {};
    const std::string_view team = *std::as_const(condition)["team"].as_text();
    const bool is_self = *std::as_const(condition)["position"].as_text() == "self";
    // What nobody can see of others
    if ((*metric == "gold" && !(team == "my" && is_self)) || (*metric == "level" && team == "enemy")) return {};
    const auto compare = take_meaning(comparisons, action);
    const Json value =
        *metric == "lane_return" ? Json(read_seconds(action)) : read_number(without_trailing(action, countable));
    if (value.is_null()) return {};
    condition.set("kind", "stat");
    condition.set("metric", *metric);
    condition.set("compare", compare.value_or("gte"));
    condition.set("value", value);
    return condition;
}

}

std::optional<Json> parse_subject_condition_phrase(std::string_view phrase) {
    const auto subject = parse_team_subject_phrase(phrase);
    if (!subject) return {};
    std::string_view action = subject->rest;
    take_start(action, "的");
    const Json condition = Json::object({{"team", subject->team}, {"position", subject->position}, {"compare", "gte"}});
    if (auto event = with_event(condition, action)) return event;
    if (auto spell = with_spell(condition, action)) return spell;
    for (std::string_view bought : {"购买", "买了", "买到"})
        if (take_start(action, bought)) return with_item(condition, action);
    return with_stat(condition, action);
}

std::optional<Json> parse_side_list(std::string_view text, std::string_view team) {
    while (take_end(text, "的")) {
    }
    Json side = Json::array();
    for (bool is_first = true;; is_first = false) {
        const auto parts = split_once(text, "和");
        std::string player(parts ? parts->first : text);
        const bool names_side = player.starts_with("我方") || player.starts_with("敌方") || player.starts_with("对面");
        if (!is_first && !names_side) player.insert(0, team == "my" ? "我方" : "敌方");
        const auto subject = parse_team_subject_phrase(player);
        if (!subject || subject->team != team || !subject->rest.empty() || subject->position == "self") return {};
        side.push(Json::object({{"position", subject->position}, {"weight", 1}}));
        if (!parts) return side;
        text = parts->second;
    }
}

namespace {

// Where somebody is, or that he leaves his lane, is known of some roles alone, and of each in its own way.
std::string usual_moment_of_level(std::string_view phrase);

std::string of_role(std::string_view side, std::string_view role, std::string_view action) {
    if (const std::string usual = usual_moment_of_level(action); side != "我方" && !usual.empty()) return usual;
    constexpr std::string_view leaves = "游走或消失且可能赶到我附近";
    std::string_view place = action;
    const bool is_ours = side == "我方", is_place = take_start(place, "在"), is_jungler = role == "打野";
    // A teammate has left his lane when he is on the map's other half. Who plays between the two can't be told.
    if (is_ours && action == leaves && one_of(role, {"射手", "辅助"})) return fmt::format("我方{}在上半区", role);
    if (is_ours && action == leaves && role == "上单") return "我方上单在下半区";
    if (!is_ours && action == "回家了") return fmt::format("{}对面{}已经20秒没露头", sentences::perhaps, role);
    if (is_ours || (!is_place && action != leaves)) return fmt::format("{}{}{}", side, role, action);
    if (is_jungler)
        return is_place ? fmt::format("对面打野30秒内在{}露过头", place) : "对面打野最快14秒能到我（按5秒内的露头算）";
    if (place == "任意区域") return fmt::format("{}敌方{}预计返线不超过5秒", sentences::perhaps, role);
    if (role == "射手") return fmt::format("{}对面射手已经20秒没露头", sentences::perhaps);
    return fmt::format("{}对面{}{}", is_place ? sentences::perhaps : "", role, leaves);
}

}

std::optional<std::string_view> dragon_type_of_name(std::string_view name) {
    constexpr PhraseWord dragons[] = {{"海克斯龙", "hextech"}, {"远古龙", "elder"}, {"云端龙", "air"},
                                      {"山脉龙", "earth"},     {"炼狱龙", "fire"},  {"海洋龙", "water"},
                                      {"炼金龙", "chemtech"}};
    return meaning_of(dragons, name);
}

std::vector<PlayerPhrase> split_bottom_lane_subject(std::string_view phrase) {
    constexpr PhraseWord sides[] = {{"敌方下路", "敌方"}, {"对面下路", "敌方"}, {"我方下路", "我方"}};
    phrase = condition_phrase_core(phrase);
    const auto side = take_meaning(sides, phrase);
    if (!side) return {};
    std::vector<PlayerPhrase> players;
    for (const char* role : {"AD", "辅助"}) {
        const std::string_view shown = *side == "敌方" ? "对面" : *side;
        players.push_back({fmt::format("{}{}", shown, role), fmt::format("{}{}{}", *side, role, phrase)});
    }
    return players;
}

namespace {

// Enemies' levels are known too late, but they come at much the same time in each match: "等级达到6" is that minute,
// and "等级小于6" all before it.
std::string usual_moment_of_level(std::string_view phrase) {
    const auto reached = split_once(phrase, "等级达到"), below = split_once(phrase, "等级小于");
    if (!reached && !below) return {};
    const std::string_view level = reached ? reached->second : below->second;
    constexpr PhraseWord seconds[] = {{"2", "110"},   {"3", "160"},   {"4", "210"},   {"5", "290"},   {"6", "390"},
                                      {"7", "470"},   {"8", "570"},   {"9", "680"},   {"10", "790"},  {"11", "900"},
                                      {"12", "1080"}, {"13", "1200"}, {"14", "1320"}, {"15", "1410"}, {"16", "1500"},
                                      {"17", "1640"}, {"18", "1800"}};
    const auto usual = meaning_of(seconds, level);
    return usual ? fmt::format("{}{}{}秒", sentences::perhaps, reached ? "开局" : "对局时间不到", *usual)
                 : fmt::format("{}我{}{}级", sentences::perhaps, reached ? "到" : "等级小于", level);
}

}

std::vector<PlayerPhrase> phrases_of_either_side(std::string_view phrase) {
    constexpr std::string_view open = "哪方";
    if (!phrase.contains(open)) return {};
    // Of teammates only the half of the map is known.
    if (phrase == "哪方辅助游走或消失且可能赶到我附近")
        return {{"对面", replace_all(std::string(phrase), open, "对面")}, {"我方", "我方辅助在上半区"}};
    // Enemies are only known to be where they were seen.
    if (std::string_view place = phrase; take_start(place, "哪方打野在"))
        return {{"对面", fmt::format("对面打野30秒内在{}露过头", place)}, {"我方", fmt::format("我方打野在{}", place)}};
    const bool is_turret = phrase.contains("哪方塔"), is_health = phrase.contains("血量");  // said in other words
    const auto with = [&](std::string_view side) { return replace_all(std::string(phrase), open, side); };
    if (const std::string usual = usual_moment_of_level(phrase); !usual.empty())
        return {{"对面", usual}, {"我方", with("我方")}};
    return {{"对面", with(is_turret || is_health ? "对面" : "敌方")}, {"我方", with(is_turret ? "我们" : "我方")}};
}

std::optional<std::int64_t> time_or_level(std::string_view phrase) {
    const auto parts = split_once(phrase, "分钟或");
    const auto minute = parts ? read_digits(parts->first) : std::nullopt;
    return minute && parts->second == fmt::format("{}级", *minute) ? minute : std::nullopt;
}

std::vector<PlayerPhrase> phrases_of_each_role(std::string_view phrase) {
    std::string_view side = phrase.substr(0, std::string_view("敌方").size()), action = phrase;
    if (take_start(action, "对位")) {
        side = "敌方";
    } else {
        const bool has_side = take_start(action, "敌方") || take_start(action, "对面") || take_start(action, "我方");
        const auto named = has_side ? unquote(action) : std::nullopt;
        // "My duo" plays some role, too.
        if (!named || (named->first != "队友" && champion_key_from_alias(named->first).empty())) return {};
        action = named->second;
    }
    std::vector<PlayerPhrase> roles;
    for (const char* role : {"上单", "打野", "中单", "射手", "辅助"})
        roles.push_back({role, of_role(side, role, action)});
    return roles;
}

std::string phrase_known_of_role(std::string_view phrase) {
    if (!phrase.starts_with("我方") && !phrase.starts_with("哪方"))
        if (std::string usual = usual_moment_of_level(phrase); !usual.empty()) return usual;
    constexpr PhraseWord sides[] = {{"敌方", "对面"}, {"对面", "对面"}, {"我方", "我方"}},
                         names[] = {{"上单", "上单"}, {"打野", "打野"}, {"中单", "中单"},
                                    {"射手", "射手"}, {"AD", "射手"},   {"辅助", "辅助"}};
    const auto side = take_meaning(sides, phrase), role = side ? take_meaning(names, phrase) : std::nullopt;
    return role ? of_role(*side, *role, phrase) : "";
}

}
