/*
 * Checks how settings decide which coach features are on for a role. Two parts of the document
 * take part, betaCoachFeatures and aiFeaturePolicy, and a feature goes off only on a real boolean
 * false that applies to that role. The tests cover the single question, the full document with its
 * defaults, the policy in its accepted spellings and the locale put into payloads.
 */
#include "coach/context/runtime_features.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

settings::Settings settings_with(std::string_view document) {
    return settings::Settings("unused", settings::SettingsDocument(parsed(document)));
}

TEST(RuntimeFeatures, OnlyASwitchThatSaysSoTurnsAFeatureOff) {
    struct Case {
        const char *settings, *role, *feature;
        bool expected;
    };
    // The string "false" is no boolean and leaves the feature on. Role names match without regard
    // to case or outer spaces. Even a policy that is disabled as a whole has no effect on an empty
    // or unknown role or on a feature it doesn't know.
    const Case cases[] = {
        {"{}", "JUNGLE", "statusLights", true},
        {R"({"betaCoachFeatures": {"TOP": {"liveBubbles": false}}})", " top ", "liveBubbles", false},
        {R"({"betaCoachFeatures": {"TOP": {"liveBubbles": "false"}}})", "TOP", "liveBubbles", true},
        {R"({"aiFeaturePolicy": {"enabled": false}})", "MID", "liveBubbles", false},
        {R"({"aiFeaturePolicy": {"enabled": "false"}})", "MID", "liveBubbles", true},
        {R"({"aiFeaturePolicy": {"roles": {"jungle": {"liveBubbles": false}}}})", "JUNGLE", "liveBubbles", false},
        {R"({"aiFeaturePolicy": {"roles": {"jungle": {"liveBubbles": false}}}})", "MID", "liveBubbles", true},
        {R"({"aiFeaturePolicy": {"enabled": false}})", "", "liveBubbles", true},
        {R"({"aiFeaturePolicy": {"enabled": false}})", "UNKNOWN", "liveBubbles", true},
        {R"({"aiFeaturePolicy": {"enabled": false}})", "MID", "another", true},
    };
    for (const Case& c : cases) {
        const settings::Settings settings = settings_with(c.settings);
        EXPECT_EQ(role_feature_enabled(settings, match_role_named(c.role), c.feature), c.expected)
            << c.settings << c.role;
    }
}

TEST(RuntimeFeatures, TheDocumentHoldsEveryRole) {
    const Json document = load_runtime_features(settings_with(
        R"({"betaCoachFeatures": {"questDifficulty": "hard"}, "aiFeaturePolicy": {"MID": {"openingMainline": false}}})"));
    // The policy here names MID directly, without a "roles" level, and still takes effect.
    // statusLights is false with no setting for it, so defaults differ by role: JUNGLE has it on
    // in the table above.
    EXPECT_EQ(document["MID"].to_text(),
              R"({"liveBubbles":true,"midLateMainline":true,"openingMainline":false,"statusLights":false})");
    EXPECT_EQ(document["SUPPORT"]["openingMainline"], Json(true));
    EXPECT_EQ(document["questDifficulty"], Json("hard"));
    EXPECT_EQ(document["questDisplayMode"], Json("standard"));
}

TEST(RuntimeFeatures, ThePolicyIsReadInBothSpellings) {
    const Json policy = normalize_ai_feature_policy(parsed(
        R"({"updated_at": 5, "updatedBy": "ops", "mayhemCompanionV2": "true", "top": {"statusLights": false}})"));
    EXPECT_EQ(policy["updatedAt"], Json(5));
    EXPECT_EQ(policy["updated_by"], Json("ops"));
    EXPECT_EQ(policy["schema_version"], Json("ai_feature_control_v1"));
    // A switch given as text is not converted; it becomes null, which differs from both on and
    // off.
    EXPECT_TRUE(policy["mayhemCompanionV2"].is_null());
    // A lower-case role at the top level is moved under "roles" with its upper-case name.
    EXPECT_EQ(policy["roles"]["TOP"]["statusLights"], Json(false));
    EXPECT_EQ(normalize_ai_feature_policy({})["enabled"], Json(true));
}

TEST(RuntimeFeatures, APayloadNamesTheUsersLanguage) {
    const settings::Settings settings = settings_with("{}");
    // The payload's own locale is overwritten, not kept. A payload that is no object has no place
    // for the field and comes back unchanged.
    EXPECT_EQ(with_locale_field(settings, parsed(R"({"locale": "xx"})")).to_text(), R"({"locale":"zh-CN"})");
    EXPECT_EQ(with_locale_field(settings, Json::array()), Json::array());
}

}
}
