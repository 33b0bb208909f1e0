/*
 * Joins the words of a sentence that together name a person or a building, such as a side and a
 * role, and adds the Chinese names by which rules can refer to them. Three passes first settle
 * words whose meaning depends on their neighbours: short words for lanes, letters for roles, and
 * ordinals before towers. Then one walk from left to right builds a new list, in which a word can
 * take its side from those already joined. The joined text is a view from the first word to the
 * last, so the words must be views into one sentence, in its order.
 */
#include "service/reader/language/people.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view my = "我方", enemy = "敌方", either = "哪方";

std::string_view role_in_chinese(std::string_view role) {
    if (role == "TOP") return "上单";
    if (role == "JUNGLE") return "打野";
    if (role == "MID") return "中单";
    return role == "ADC" ? "AD" : "辅助";
}

// Who he is on his side; empty for what names nobody
std::string name_of(const Word& word) {
    if (const Meaning* champion = word.as("champion")) {
        const Json names = champion_names(champion->value);
        return fmt::format("「{}」", text_of(names["zh-CN"]));
    }
    if (word.as("companion")) return "「队友」";  // which role he plays, the player is asked
    if (const Meaning* role = word.as("role")) return std::string(role_in_chinese(role->value));
    if (const Meaning* lane = word.as("lane"); lane && lane->value != "self")
        return lane->value == "bot" ? "下路" : lane->value == "top" ? "上单" : "中单";
    return word.as("anyone") ? "任意英雄" : "";
}

void add(Word& word, std::string_view group, std::string value) {
    word.meanings.push_back({std::string(group), std::move(value)});
}

// Adds one name for each group that the person fits. The enemy 打野 becomes person and foe "敌方打野",
// rival "对面打野" and jungler "enemy". The player's own AD becomes person and friend "我方AD", but mate
// and laner "我方射手".
void add_person(Word& word, std::string_view side, const std::string& name) {
    add(word, "person", fmt::format("{}{}", side, name));
    if (side == my) add(word, "friend", fmt::format("{}{}", my, name));
    if (side == my && !word.as("champion") && word.as("role")) {
        const std::string mate = fmt::format("{}{}", my, name == "AD" ? "射手" : name);
        add(word, "mate", mate);
        if (word.as("role")->value != "JUNGLE") add(word, "laner", mate);
    }
    // A person of unknown side goes on from here, so he can be a foe too: 打野 is person "哪方打野" and
    // foe "敌方打野".
    if (side == my) return;
    add(word, "foe", fmt::format("{}{}", enemy, name));
    if (word.as("champion") || word.as("role")) add(word, "rival", fmt::format("对面{}", name == "AD" ? "射手" : name));
    // Whoever is missing is an enemy, but "打野在上路" may be about either.
    if (!word.as("champion") && word.as("role") && word.as("role")->value == "JUNGLE")
        add(word, "jungler", side == enemy ? "enemy" : "either");
}

// The player himself and his opponent come first, and for them the side doesn't matter. A side
// that is given wins over the one that a companion implies. A role without a side also gets the
// names "ally" and "unsided", so that it can be read either way. A side that stands alone means
// anyone on it, as in "敌方任意英雄".
void name_person(Word& word, std::string_view side) {
    const std::string name = name_of(word);
    if (word.as("self")) {
        add(word, "person", "我");
    } else if (word.as("opponent") || word.as("him")) {
        add(word, "person", "对位");
        add(word, "foe", "对位");
        add(word, "rival", "对位");
    } else if (!name.empty()) {
        add_person(word, !side.empty() ? side : word.as("companion") ? my : either, name);
        if (side.empty() && word.as("role")) {
            add(word, "ally", fmt::format("{}{}", my, name));
            add(word, "unsided", fmt::format("{}{}", either, name == "AD" ? "射手" : name));
        }
    } else if (const Meaning* team = word.as("side")) {
        add_person(word, team->value == "my" ? my : enemy, "任意英雄");
    }
}

// "中塔" and "去上了" leave out the word for the lane.
void complete_lanes(std::vector<Word>& words) {
    for (std::size_t at = 0; at < words.size(); ++at) {
        const Meaning* lane = words[at].as("short_lane");
        if (!lane) continue;
        const Word* next = at + 1 < words.size() ? &words[at + 1] : nullptr;
        const bool has_building = next && (next->as("structure") || next->as("tier"));
        // "去上了", "往下走"
        const bool is_way = at > 0 && one_of(words[at - 1].text, {"去", "来", "在", "到", "往"}) &&
                            (!next || means_any(*next, {"particle", "then", "ask", "stop", "self"}) ||
                             one_of(next->text, {"走", "走了", "跑", "跑了", "去", "去了", "靠", "溜", "绕"}));
        if (has_building || is_way) words[at].meanings = {{"lane", lane->value}};
        // The word after the lane only completes the way there, so it no longer counts as roaming.
        if (is_way && next && next->as("roam")) words[at + 1].meanings = {{"fill", ""}};
    }
}

// "对面ap肥了", "对面c死了": who plays in the middle mostly is a mage, and who shoots a carry.
void name_mages(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at)
        if (ascii_equal(words[at].text, "c") && words[at - 1].as("side") && !is_ascii(words[at - 1].text))
            words[at].meanings = {{"role", "ADC"}};
    for (std::size_t at = 1; at < words.size(); ++at)
        if ((words[at].as("mage") || ascii_equal(words[at].text, "ap")) && words[at - 1].as("side") &&
            !is_ascii(words[at - 1].text))
            words[at].meanings = {{"role", "MID"}};
}

// "My first" recall is none.
bool is_building(const Word& word) {
    return word.as("structure") || (word.as("tier") && !ascii_equal(word.text, "first"));
}

// "Our third tower" is the third that falls, and "top's third tower" the one at the inhibitor.
std::string_view ordinal(const Word& word) {
    if (const Meaning* counted = word.as("nth")) return counted->value;
    return ascii_equal(word.text, "first") ? "1" : "";
}

// "My third" death or item is no tower.
void tell_towers_from_counts(std::vector<Word>& words) {
    const bool names_lane = std::ranges::any_of(words, [](const Word& word) { return word.as("lane"); });
    for (std::size_t at = 0; at < words.size(); ++at) {
        const bool has_building = at + 1 < words.size() && words[at + 1].as("structure");
        // "They take the second dragon" and "when the second dragon spawns", but "group the second dragon spawns"
        const bool is_counted = at > 0 && words[at].text == "the second" &&
                                means_any(words[at - 1], {"take", "kill_verb", "lose", "when", "before", "after"});
        // "The second tower mid" is the inner one.
        const bool is_tier = has_building && names_lane;
        // "Take the second tower" gets nth "2" here and is joined to towers "2" below; "take the
        // second tower mid" gets the tier 二塔 instead.
        if (is_counted) words[at].meanings = {{is_tier ? "tier" : "nth", is_tier ? "二塔" : "2"}};
        const std::string count(ordinal(words[at]));
        if (has_building && !names_lane && !count.empty() && words[at + 1].as("structure")->value == "turret") {
            join_words(words, at, at + 1, {{"towers", count}});
            continue;
        }
        if (words[at].as("nth") && !has_building)
            std::erase_if(words[at].meanings, [](const Meaning& meaning) { return meaning.group == "tier"; });
    }
}

bool means_own_lane(const Word& word) { return word.as("lane") && word.as("lane")->value == "self"; }

bool is_glue(const Word& word) { return one_of(word.text, {"的", "那个", "这个", "the", "s"}); }

std::string_view from_to(const Word& first, const Word& last) { return {first.text.data(), last.text.end()}; }

// What has no side counts as the player's, which join_people needs for his own lane: a tower there
// is his.
std::string_view side_of(const Word& word) { return word.as("side") && word.as("side")->value != "my" ? enemy : my; }

// "Their ADC and support" are both theirs, and so are "对面中单打野".
std::string_view side_said_before(const std::vector<Word>& words, const Word& word) {
    const bool is_listed = !words.empty() && words.back().as("role") && word.as("role") && !is_ascii(word.text) &&
                           words.back().text.end() == word.text.data();
    const bool is_joined = words.size() > 1 && (words.back().as("and") || words.back().as("or"));
    if (!is_listed && !is_joined) return {};
    const Meaning* person = words[words.size() - (is_listed ? 1 : 2)].as("person");
    for (std::string_view side : {my, enemy})
        if (person && person->value.starts_with(side)) return side;
    return {};
}

// "Their jungler", "中单队友"
Word named(std::string_view side, const Word& who, std::string_view text) {
    Word word{text, who.meanings};
    name_person(word, side);
    if (const Meaning* lane = word.as("lane")) add(word, side == my ? "my_lane" : "enemy_lane", lane->value);
    return word;
}

// "我们推掉对面水晶": whose it is stands before it.
Word owned(Word whose, const Word& building) {
    const Meaning* kind = building.as("tier") ? building.as("tier") : building.as("structure");
    // The side is read from the old meanings before these are replaced. The tier goes first as it
    // says more than the kind of building.
    whose.meanings = {{side_of(whose) == my ? "my_structure" : "enemy_structure", kind->value}};
    whose.text = from_to(whose, building);
    return whose;
}

// "上路对面 | 到六了", but "下路 | 对面打野来了"
bool is_opposite(const std::vector<Word>& words, std::size_t at) {
    const bool is_followed =
        at + 1 < words.size() && words[at + 1].text == "对面" && words[at].text.end() == words[at + 1].text.data();
    return is_followed && words[at].as("role") && (at + 2 == words.size() || name_of(words[at + 2]).empty());
}

Word alone(Word word, const std::vector<Word>& before) {
    if (one_of(word.text, {"my", "My", "我的"})) word.meanings = {{"self", ""}};  // "my gold"
    if (word.text == "对面") add(word, "facing", "");                             // all of them, or who stands opposite
    name_person(word, name_of(word).empty() ? std::string_view() : side_said_before(before, word));
    return word;
}

}

bool is_pronoun(const Word& word) { return word.as("him") && !word.as("opponent"); }

// The groups here must be those that name_person and add_person add, or names from the old side
// would stay beside the new ones. Champion, role and lane are kept, as the new names are made from
// them.
void take_side(Word& player, std::string_view side) {
    std::erase_if(player.meanings, [](const Meaning& each) {
        return one_of(each.group, {"person", "friend", "foe", "rival", "mate", "laner", "ally", "unsided", "jungler"});
    });
    name_person(player, side);
}

std::vector<Word> join_people(std::vector<Word> words) {
    // The lanes must be complete before the towers are told from counts, since that depends on
    // whether the sentence names a lane.
    complete_lanes(words);
    name_mages(words);
    tell_towers_from_counts(words);
    std::vector<Word> joined;
    for (std::size_t at = 0; at < words.size(); ++at) {
        Word& word = words[at];
        std::size_t next = at + 1;
        while (next < words.size() && is_glue(words[next])) ++next;
        const bool has_next = next < words.size();
        // People are tried before buildings, and a side before a teammate. Each join sets the
        // position to the last word it used, so that the loop goes on behind it.
        if (has_next && word.as("side") && !name_of(words[next]).empty()) {
            // "我打野" is the player's jungler, "我" alone himself.
            joined.push_back(named(side_of(word), words[next], from_to(word, words[next])));
            at = next;
        } else if (has_next && (word.as("side") || means_own_lane(word)) && is_building(words[next])) {
            joined.push_back(owned(std::move(word), words[next]));
            at = next;
        } else if (has_next && !name_of(word).empty() && words[next].text == "队友") {
            joined.push_back(named(my, word, from_to(word, words[next])));
            // Here the two words must touch, without glue between them.
            at = next;
        } else if (next == at + 1 && is_opposite(words, at)) {
            joined.push_back(named(enemy, word, from_to(word, words[next])));
            at = next;
        } else {
            // Gets the list without this word, so that the last one in it is the word before.
            joined.push_back(alone(std::move(word), joined));
        }
    }
    return joined;
}

}
