#include "coach/reminders/packs/official_packs.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/pack_engines.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

// Everything that must be the same in both languages
Json structure_of(const Json& pack) {
    Json rest = pack;
    for (const char* text : {"name", "description", "locale"}) rest.erase(text);
    for (Json& rule : rest.member("rules").items()) {
        rule.erase("name");
        rule.erase("text");
        if (rule.contains("capsule")) rule.member("capsule").erase("label");
    }
    return rest;
}

}

TEST(OfficialPacks, PassTheCheckOfPacksInBothLanguages) {
    for (const Json* catalogue : {&official_reminder_packs(), &earlier_official_reminder_packs()})
        for (const Json& pack : (*catalogue)["packs"].items()) {
            const std::string id(pack["id"].as_text().value());
            for (const auto& [locale, document] : pack["locales"].members()) {
                const auto checked = check_pack_document(document);
                EXPECT_TRUE(checked) << id << " " << (checked ? "" : checked.error().text());
                EXPECT_EQ(minimal_pack_engine(document["rules"]), document["engine"].as_u64()) << id;
                EXPECT_EQ(document["locale"], locale);
            }
            EXPECT_EQ(structure_of(pack["locales"]["zh-CN"]), structure_of(pack["locales"]["en-US"])) << id;
        }
}

TEST(OfficialPacks, AreTheOnesThatPlayersKnow) {
    std::string packs;
    for (const Json& pack : official_reminder_packs()["packs"].items())
        packs += fmt::format("{}@{} {}\n", *pack["id"].as_text(), *pack["revision"].as_u64(),
                             pack["locales"]["en-US"]["rules"].size());
    EXPECT_EQ(packs, R"(jungle-recommended@3 12
enemy-jungler-watch@3 5
objective-prep@4 4
enemy-key-items@2 5
anti-throw@1 1
official-top-general@4 25
official-jungle-general@4 29
official-mid-general@4 26
official-adc-general@4 26
official-support-general@4 24
)");
    const Json& support = official_pack(official_reminder_packs(), "official-support-general")["locales"]["en-US"];
    EXPECT_EQ(support["name"], "Support Core");
    EXPECT_EQ(support["scope"]["positions"], parsed(R"(["SUPPORT"])"));
    EXPECT_TRUE(official_pack(official_reminder_packs(), "Anti-throw").is_null());
}

TEST(OfficialPacks, KnowWhatPlayersHaveInstalledBefore) {
    std::string packs;
    for (const Json& pack : earlier_official_reminder_packs()["packs"].items()) {
        const Json& current = official_pack(official_reminder_packs(), text_of(pack["id"]));
        packs += fmt::format("{}@{} ", text_of(pack["id"]), *pack["revision"].as_u64());
        EXPECT_LT(pack["revision"].as_u64(), current["revision"].as_u64()) << packs;
        EXPECT_NE(pack["locales"], current["locales"]) << packs;
    }
    EXPECT_EQ(packs,
              "jungle-recommended@1 jungle-recommended@2 enemy-jungler-watch@1 enemy-jungler-watch@2 objective-prep@1 "
              "objective-prep@2 objective-prep@3 enemy-key-items@1 official-top-general@1 official-top-general@2 "
              "official-top-general@3 official-jungle-general@1 official-jungle-general@2 official-jungle-general@3 "
              "official-mid-general@1 official-mid-general@2 official-mid-general@3 official-adc-general@1 "
              "official-adc-general@2 official-adc-general@3 official-support-general@1 official-support-general@2 "
              "official-support-general@3 ");
}

TEST(OfficialPacks, KnowWhereTheirRulesSendThePlayer) {
    const Json& pack = official_pack(official_reminder_packs(), "official-mid-general")["locales"]["zh-CN"];
    const Json checked = check_pack_document(pack).value();
    const Json& rules = checked["rules"];
    const auto found =
        std::ranges::find_if(rules.items(), [](const Json& rule) { return rule["name"] == Json("小龙前先花钱"); });
    ASSERT_NE(found, rules.items().end());
    Json rule = *found;
    EXPECT_FALSE(std::as_const(rule).contains("sends")) << "other programs don't know it";
    EXPECT_EQ(errand_of_official_rule(rule), Errand::none) << "a player's own";
    rule.set("origin", "official:official-mid-general@1");
    rule.set("text", "去买东西！");
    EXPECT_EQ(errand_of_official_rule(rule), Errand::home) << "reworded";
    rule.set("name", "买");
    EXPECT_EQ(errand_of_official_rule(rule), Errand::home) << "and renamed";
    rule.set("conditions", Json::array());
    EXPECT_EQ(errand_of_official_rule(rule), Errand::none) << "nothing is left of it";
}

TEST(OfficialPacks, KnowWhatTheJunglersWatchCanSay) {
    const auto texts = [](const char* changes) {
        const Json rule = parsed(R"({"enabled":true,"origin":"official:enemy-jungler-watch@1",
                                     "text":"The enemy jungler was spotted near {place}."})");
        return jungler_watch_places(Json::array({changed(rule, changes)}), "en-US");
    };
    const auto all = texts("{}");
    EXPECT_EQ(all.size(), 32u);
    EXPECT_NE(std::ranges::find(all, "The enemy jungler was spotted near the top river."), all.end());
    for (const char* other : {R"({"text":"Jungler near {place}!"})", R"({"speak":false})", R"({"enabled":false})",
                              R"({"origin":"plaza:a@1"})"})
        EXPECT_TRUE(texts(other).empty()) << other;
}

}
