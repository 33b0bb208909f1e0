/*
 * Checks how champions are recognised from names, aliases, localization keys, whole records and
 * abilities, and how they are named again in one language. Lookups compare normalized text, so
 * spelling, case and spacing may vary. Names and abilities lead to ids through indexes in which an
 * entry without an id stands for something that several champions share. The last two tests go
 * through the shipped tables as a whole, so an edit to the data can fail them as well as an edit
 * to the code.
 */
#include "base/game/champion_identity.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/text.hpp"
#include "base/game/champion_aliases.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using testing::IsEmpty;

TEST(ChampionIdentity, FindsAChampionByAnyName) {
    struct Case {
        const char* name;
        std::optional<std::int64_t> expected;
    };
    // Case, runs of spaces and curly apostrophes make no difference, and a nickname or another
    // form of a champion leads to the same id. Blank and unknown names give no id.
    const Case cases[] = {
        {"Wukong", 62},         {"MonkeyKing", 62}, {"monkey  king", 62}, {"猴子", 62},
        {"诺克", 122},          {"blind monk", 64}, {"ウーコン", 62},     {"オレリオン・ソル", 136},
        {"Nunu & Willump", 20}, {"メガナー", 150},  {"剑魔", 266},        {"暗裔剑魔", 266},
        {"Kai’Sa", 145},        {"신 짜오", 5},     {"  ", {}},           {"nobody", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(champion_id_by_name(c.name), c.expected) << c.name;
}

TEST(ChampionIdentity, KnowsWhatPlayersCallAChampion) {
    EXPECT_THAT(champion_aliases("gnar"), testing::IsSupersetOf({"Gnar", "Mega Gnar", "나르", "纳尔"}));
    EXPECT_TRUE(std::ranges::is_sorted(champion_aliases("Ahri")));
    EXPECT_THAT(champion_aliases("nobody"), IsEmpty());
}

TEST(ChampionIdentity, NormalizesNames) {
    struct Case {
        const char *name, *expected;
    };
    // Normalizing drops spaces of several kinds, full stops and the middle dot, but keeps the
    // exclamation mark and accents. Both widths of the ampersand become "and". Full-width letters
    // are lowered but stay full-width, so "Ｎ" turns into "ｎ" and does not equal a plain "n".
    const Case cases[] = {
        {"Nunu & Willump", "nunuandwillump"},    {"Ｎunu＆Willump", "ｎunuandwillump"}, {" Dr. Mundo\t", "drmundo"},
        {"烈娜塔 · 戈拉斯克", "烈娜塔戈拉斯克"}, {"ÉCLAIR\u00A0!", "éclair!"},          {"\u3000", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(normalize_champion_name_key(c.name), c.expected) << c.name;
}

TEST(ChampionIdentity, UnwrapsTheGamesLocalizationKeys) {
    struct Case {
        const char *text, *expected;
    };
    // The short prefix "character_" is taken off only together with the ending "_name" and with
    // something between them. Otherwise the text comes back as it was.
    const Case cases[] = {
        {" game_character_displayname_Ahri ", "Ahri"},
        {"GAME_CHARACTER_Ahri", "Ahri"},
        {"character_Ahri_name", "Ahri"},
        {"character_Ahri", "character_Ahri"},
        {"character_name", "character_name"},
    };
    for (const Case& c : cases) EXPECT_EQ(champion_key_from_localization_key(c.text), c.expected) << c.text;
    EXPECT_EQ(champion_key_candidate("game_character_displayname_Kai'Sa"), "kaisa");
    // Digits alone are an id and not a key, which lets records with an id in a text field be
    // searched without a false match.
    EXPECT_EQ(champion_key_candidate("42"), std::nullopt);
    // The canonical key keeps the capitals of the table, unlike the lowered key candidate above.
    EXPECT_EQ(canonical_champion_key("game_character_displayname_monkeyking"), "MonkeyKing");
}

TEST(ChampionIdentity, NamesChampionsInOneLanguageOnly) {
    EXPECT_EQ(champion_localized_name(62, "en-US"), "Wukong");
    EXPECT_EQ(champion_localized_name(62, "zh-CN"), "猴子");
    // A language without a name gives nothing; there is no falling back to English.
    EXPECT_EQ(champion_localized_name(62, "ja-JP"), std::nullopt);
    EXPECT_EQ(champion_localized_name(-1, "en-US"), std::nullopt);
    EXPECT_EQ(champion_key_by_id(0), std::nullopt);

    // A title or a name in another language becomes the short name that players use in the given
    // language. A name that is not known comes back unchanged.
    const char* everyday[][3] = {{"戏命师", "zh-CN", "烬"},
                                 {"不灭狂雷", "zh-CN", "狗熊"},
                                 {"Volibear", "zh-CN", "狗熊"},
                                 {"戏命师", "en-US", "Jhin"},
                                 {"游侠新人", "zh-CN", "游侠新人"}};
    for (const auto& [name, locale, expected] : everyday) EXPECT_EQ(everyday_champion_name(name, locale), expected);
}

TEST(ChampionIdentity, ARecordThatNamesTwoChampionsConflicts) {
    struct Case {
        const char* record;
        std::optional<std::string> first;
        bool conflict;
    };
    // "42" is passed over as a number, and Kai'Sa and kaisa normalize to the same key, so the
    // first record has no conflict. Ahri and Akali differ, and the first field in the given order
    // wins. A record may also be a bare text.
    const Case cases[] = {
        {R"({"id":"42","name":"Kai'Sa","key":"kaisa"})", "kaisa", false},
        {R"({"name":"Ahri","key":"Akali"})", "ahri", true},
        {R"({"name":7,"id":"7"})", {}, false},
        {R"("Ahri")", "ahri", false},
    };
    for (const Case& c : cases) {
        const Json record = parse_json(c.record).value();
        const auto first = first_champion_key_candidate(record, {"id", "name", "key"});
        EXPECT_EQ(first, c.first) << c.record;
        // The conflict is asked for only when a first key exists, since an empty optional must not
        // be dereferenced. A record without any key therefore counts as free of conflict.
        EXPECT_EQ(first && has_conflicting_champion_key(record, {"id", "name", "key"}, *first), c.conflict) << c.record;
    }
}

TEST(ChampionIdentity, FindsAChampionByItsAbilities) {
    const ChampionIndex& index = champion_ability_index();
    // Ids and names of abilities share one index, kept apart by their prefixes.
    EXPECT_EQ(index.at("id:aatroxq"), 266);
    EXPECT_EQ(index.at("name:spellshield"), 15);
    EXPECT_EQ(index.at("name:狂野生长"), std::nullopt);  // two champions have one of that name
}

// Two champions under one name could both not be found by it.
TEST(ChampionIdentity, NoNameBelongsToTwoChampions) {
    std::vector<std::string> shared;
    // An empty id marks a name claimed more than once. Collecting those names lets a failure list
    // them all.
    for (const auto& [name, id] : champion_name_index())
        if (!id) shared.push_back(name);
    EXPECT_THAT(shared, IsEmpty());
}

TEST(ChampionIdentity, AgreesWithThePublicFacts) {
    std::ifstream file(test::source_folder() / "resources/sources/champions.json");
    // The empty braces are the end-of-stream iterator, so the whole file is read, white space
    // included.
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const Json facts = parse_json(text).value()["champions"];
    // The loop below walks the facts only, so a champion that the table has in excess would show
    // in this count alone.
    EXPECT_EQ(champion_id_table().size(), facts.size());
    for (const auto& [id, champion] : facts.members()) {
        const Json& entry = champion_localization_catalog()["champions"][id];
        // The id is a number inside the entry but text as the member's name, so the text is parsed
        // before they are compared.
        EXPECT_EQ(entry["id"].as_i64(), parse_i64(id)) << id;
        EXPECT_EQ(entry["key"], champion["key"]) << id;
        for (const Json& spell : champion["spells"].items()) {
            // Abilities are stored under their slot, so the order of the spells in the source does
            // not matter.
            const Json& ability = entry["abilities"][*spell["slot"].as_text()];
            EXPECT_EQ(ability["id"], spell["id"]) << id;
            for (const char* locale : {"zh-CN", "en-US"}) EXPECT_TRUE(json_is_present(ability["names"][locale])) << id;
        }
        for (const char* locale : {"zh-CN", "en-US"})
            for (const char* kind : {"names", "titles", "commonNames"})
                EXPECT_TRUE(json_is_present(entry[kind][locale])) << id << kind;
        for (const Json& document : champion_alias_documents()) EXPECT_EQ(document["champions"][id].size(), 2) << id;
    }
}

}
}
