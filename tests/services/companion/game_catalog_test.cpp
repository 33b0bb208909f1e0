#include <gmock/gmock.h>
#include "services/companion/game_catalog_input.hpp"

namespace tarnivel::companion {
namespace {

Json rule(std::string name, std::string role, int priority) {
    return Json::object({{"processName", name}, {"role", role}, {"selectionPriority", priority}});
}

// Two games as a page would send them
Json catalog_input() {
    const auto profile = [](std::string key, std::string name, Json rules) {
        return Json::object({{"schemaVersion", "tarnivel_companion_game_profile_v1"},
                             {"gameKey", key},
                             {"displayName", name},
                             {"family", "moba"},
                             {"sessionAliases", Json::array({key, key + "_2"})},
                             {"visualProfileId", key + "_visual"},
                             {"processRules", std::move(rules)}});
    };
    return Json::object(
        {{"schemaVersion", " tarnivel_companion_game_catalog_v1 "},
         {"source", " page "},
         {"revision", "r1"},
         {"processNames", Json::array({"b.exe", "z.exe", " A.EXE ", "Other.exe", "a.exe"})},
         {"gameClientProcessNames", Json::array({"Z.exe", "other.exe"})},
         {"profiles", Json::array({profile("League", "The League",
                                           Json::array({rule("b.exe", "client", 200), rule("z.exe", " Gameplay", 0),
                                                        rule("A.exe", "client", 200)})),
                                   profile("other", "Other", Json::array({rule("Other.exe", "gameplay", 10000)}))})}});
}

TEST(GameCatalog, KnowsAGameByItsProcesses) {
    const SharedGameCatalog catalog = default_game_catalog(5);
    const auto match = catalog->find(" league of legends.EXE ");
    ASSERT_TRUE(match);
    EXPECT_EQ(match->game.game_key, "league_of_legends");
    EXPECT_EQ(match->rule.role, "gameplay");
    EXPECT_EQ(catalog->find("LeagueClientUx.exe")->rule.selection_priority, 100);
    for (const char* name : {"", "  ", "League of Legends.ex", "LeagueClientUx.exe2"})
        EXPECT_FALSE(catalog->find(name)) << name;
    EXPECT_EQ(catalog->to_json()["processNames"].size(), 5u);
}

TEST(GameCatalog, IsBuiltFromWhatAPageSends) {
    const auto catalog = build_game_catalog(catalog_input(), 7);
    ASSERT_TRUE(catalog) << catalog.error().text();
    EXPECT_THAT((*catalog)->process_names, testing::ElementsAre("A.EXE", "b.exe", "Other.exe", "z.exe"));
    EXPECT_THAT((*catalog)->watched_names(), testing::ElementsAre("z.exe", "A.exe", "b.exe", "Other.exe"));
    EXPECT_EQ((*catalog)->profiles[0].game_key, "league");
    EXPECT_EQ((*catalog)->source, "page");
    EXPECT_EQ((*catalog)->updated_at_ms, 7u);
    EXPECT_TRUE((*catalog)->find("OTHER.exe")->game.visual_supported);

    Json names_alone = catalog_input();
    names_alone.erase("profiles");
    const auto legacy = build_game_catalog(names_alone, 7);
    ASSERT_TRUE(legacy) << legacy.error().text();
    EXPECT_EQ((*legacy)->find("Z.exe")->rule, (CompanionGameProcessRule{"z.exe", "gameplay", 0}));
    EXPECT_EQ((*legacy)->find("b.exe")->rule, (CompanionGameProcessRule{"b.exe", "support", 100}));
    EXPECT_EQ((*legacy)->find("b.exe")->game.game_key, "legacy_catalog");
}

TEST(GameCatalog, TellsWhatIsWrongWithIt) {
    const auto many = [](int count) {
        Json names = Json::array();
        for (int i = 0; i < count; ++i) names.push(fmt::format("{}.exe", i));
        return names;
    };
    const auto owner = [](std::string key, std::string name, bool visual, Json rules) {
        return Json::object({{"schemaVersion", "tarnivel_companion_game_presence_profile_v1"},
                             {"gameKey", key},
                             {"displayName", name},
                             {"visualSupported", visual},
                             {"processRules", std::move(rules)}});
    };
    const Json league_rules =
        Json::array({rule("z.exe", "gameplay", 0), rule("a.exe", "client", 200), rule("b.exe", "client", 200)});
    const Json other = owner("other", "Other", true, Json::array({rule("other.exe", "gameplay", 10000)}));

    struct Case {
        const char* at;  // a member, or one of the first profile
        Json value;
        const char* error;
    };
    const Case cases[] = {
        {"schemaVersion", "v2", "companion_game_catalog_schema_invalid"},
        {"source", std::string(22 * 3, 'x'), "companion_game_catalog_source_missing"},
        {"source", "a\nb", "companion_game_catalog_source_missing"},
        {"revision", nullptr, "companion_game_catalog_revision_missing"},
        {"processNames", many(33), "companion_game_catalog_process_limit_exceeded"},
        {"processNames", Json::array({"C:\\games\\a.exe"}), "companion_game_catalog_process_name_invalid"},
        {"processNames", Json::array(), "companion_game_catalog_process_names_missing"},
        {"gameClientProcessNames", Json::array(), "companion_game_catalog_game_client_missing"},
        {"gameClientProcessNames", Json::array({"c.exe"}), "companion_game_catalog_game_client_not_tracked"},
        {"gameClientProcessNames", Json::array({"z.exe"}), "companion_game_catalog_profile_game_client_mismatch"},
        {"processNames", Json::array({"z.exe", "other.exe"}), "companion_game_catalog_profile_process_mismatch"},
        {"profiles/schemaVersion", "", "companion_game_profile_schema_invalid"},
        {"profiles/gameKey", "-league", "companion_game_profile_game_key_invalid"},
        {"profiles/gameKey", "the league", "companion_game_profile_game_key_invalid"},
        {"profiles/sessionAliases", Json::array({"lol"}), "companion_game_profile_game_key_alias_missing"},
        {"profiles/sessionAliases", Json::array({"league", "League"}), "companion_game_profile_alias_duplicate"},
        {"profiles/sessionAliases", many(17), "companion_game_profile_alias_limit_invalid"},
        {"profiles/processRules", Json::array(), "companion_game_profile_process_rules_missing"},
        {"profiles/processRules", Json::array({rule("z.exe", "gameplay", 10001)}),
         "companion_game_profile_selection_priority_invalid"},
        {"profiles/processRules", Json::array({rule("z.exe", "player", 1)}),
         "companion_game_profile_process_role_invalid"},
        {"profiles/processRules", Json::array({rule("other.exe", "gameplay", 1)}),
         "companion_game_profile_process_duplicate"},
        {"presenceProfiles", Json::array({other}), "companion_game_presence_visual_owner_missing"},
        {"presenceProfiles", Json::array({other, owner("league", "The League", false, league_rules)}),
         "companion_game_presence_visual_owner_mismatch"},
        {"presenceProfiles",
         Json::array({other, owner("league", "The League", true, Json::array({rule("z.exe", "gameplay", 0)}))}),
         "companion_game_presence_visual_process_mismatch"},
        {"presenceProfiles", Json::array({other, other}), "companion_game_presence_game_key_duplicate"},
        {"presenceProfiles", Json::array({other, owner("league", "The League", true, league_rules)}), nullptr},
    };
    for (const auto& [at, value, error] : cases) {
        Json input = catalog_input();
        const std::string_view key = at;
        if (key.starts_with("profiles/"))
            input.member("profiles").item(0).set(key.substr(9), value);
        else
            input.set(key, value);
        const auto catalog = build_game_catalog(input, 7);
        EXPECT_EQ(catalog ? "" : catalog.error().text(), error ? error : "") << at << value.to_text();
    }
}

}
}
