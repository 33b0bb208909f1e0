/*
 * Holds the built-in pack catalogues to check_pack_document and pins down which packs, revisions
 * and rule counts the current one has. Each pack has one document per locale, and its Chinese and
 * English documents may differ only in wording. A second catalogue keeps first revisions, which
 * are compared with the current ones. The last test covers the finished lines that a jungler-watch
 * rule can say.
 */
#include "coach/reminders/packs/official_packs.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/pack_engines.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

// Everything that must be the same in both languages
Json structure_of(const Json& pack) {
    // The texts are erased in place, so this works on a copy and leaves the shared catalogue as it
    // is. Of a capsule only the label is wording; the rest must match.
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
    for (const Json* catalogue : {&official_reminder_packs(), &first_official_reminder_packs()})
        for (const Json& pack : (*catalogue)["packs"].items()) {
            const std::string id(pack["id"].as_text().value());
            for (const auto& [locale, document] : pack["locales"].members()) {
                const auto checked = check_pack_document(document);
                EXPECT_TRUE(checked) << id << " " << (checked ? "" : checked.error().text());
                // The engine in the document must be exactly the lowest one that its rules need,
                // so a rule that starts to use something newer needs a new number here too.
                EXPECT_EQ(minimal_pack_engine(document["rules"]), document["engine"].as_u64()) << id;
                // The locale is held twice, as the key and inside the document, and the two must
                // agree.
                EXPECT_EQ(document["locale"], locale);
            }
            EXPECT_EQ(structure_of(pack["locales"]["zh-CN"]), structure_of(pack["locales"]["en-US"])) << id;
        }
}

TEST(OfficialPacks, AreTheOnesThatPlayersKnow) {
    std::string packs;
    // Each line gives id, revision and number of English rules in catalogue order, so adding,
    // removing or reordering packs, raising a revision or changing a rule count means changing the
    // expected text as well.
    for (const Json& pack : official_reminder_packs()["packs"].items())
        packs += fmt::format("{}@{} {}\n", *pack["id"].as_text(), *pack["revision"].as_u64(),
                             pack["locales"]["en-US"]["rules"].size());
    EXPECT_EQ(packs, R"(jungle-recommended@2 12
enemy-jungler-watch@2 5
objective-prep@2 4
enemy-key-items@1 5
anti-throw@1 1
official-top-general@1 10
official-jungle-general@1 12
official-mid-general@1 10
official-adc-general@1 9
official-support-general@1 9
)");
    const Json& support = official_pack(official_reminder_packs(), "official-support-general")["locales"]["en-US"];
    EXPECT_EQ(support["name"], "Support Core");
    EXPECT_EQ(support["scope"]["positions"], parsed(R"(["SUPPORT"])"));
    // The id is anti-throw, so the lookup minds upper and lower case, and a miss gives null
    // instead of failing.
    EXPECT_TRUE(official_pack(official_reminder_packs(), "Anti-throw").is_null());
}

TEST(OfficialPacks, HaveFirstRevisionsThatDiffer) {
    // Without the explicit return type the lambda would return a copy of the Json.
    const auto rule = [](const Json& catalogue, std::size_t index) -> const Json& {
        return official_pack(catalogue, "enemy-jungler-watch")["locales"]["en-US"]["rules"][index];
    };
    const Json &first = first_official_reminder_packs(), &current = official_reminder_packs();
    EXPECT_EQ(first["packs"].size(), 3u);
    EXPECT_EQ(official_pack(first, "enemy-jungler-watch")["revision"], 1);
    EXPECT_EQ(rule(first, 3)["cooldownSec"], 120);
    EXPECT_EQ(rule(first, 3)["maxPerGame"], 3);
    EXPECT_EQ(rule(current, 3)["cooldownSec"], 30);
    EXPECT_FALSE(rule(current, 3).contains("maxPerGame"));
    // The catalogues differ in single rules such as the one at index 3; the one at index 0 is the
    // same in both.
    EXPECT_EQ(rule(first, 0), rule(current, 0));
}

TEST(OfficialPacks, KnowWhatTheJunglersWatchCanSay) {
    const auto texts = [](const char* changes) {
        // The origin names revision 1 although the current pack is at revision 2, and the rule
        // still counts.
        const Json rule = parsed(R"({"enabled":true,"origin":"official:enemy-jungler-watch@1",
                                     "text":"The enemy jungler was spotted near {place}."})");
        return jungler_watch_places(Json::array({changed(rule, changes)}), "en-US");
    };
    // One rule gives a finished line for each place that can fill {place}, 32 in all.
    const auto all = texts("{}");
    EXPECT_EQ(all.size(), 32u);
    EXPECT_NE(std::ranges::find(all, "The enemy jungler was spotted near the top river."), all.end());
    // Each change alone leaves no lines: another wording, a muted or disabled rule, or an origin
    // outside the official pack.
    for (const char* other : {R"({"text":"Jungler near {place}!"})", R"({"speak":false})", R"({"enabled":false})",
                              R"({"origin":"plaza:a@1"})"})
        EXPECT_TRUE(texts(other).empty()) << other;
}

}
