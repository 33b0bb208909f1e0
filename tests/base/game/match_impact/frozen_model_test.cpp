/*
 * Model documents are built as Json, written out as text and read back with read_frozen_model. The
 * default document is accepted; the tests then spoil one place of it to see an error, or set a few
 * coefficients and let score_match_impact rank the sample match with the result. As the other
 * coefficients are zero, a change in the ranks can be traced to the few that were set.
 */
#include "base/game/match_impact/frozen_model.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "base/game/match_impact.hpp"
#include "support/parsed.hpp"
#include "support/scored_match.hpp"

namespace tarnivel::match_impact {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// Plain statistics for the roles: the center is 0 and the scale 10. Zero would not do for the
// scale, as the reader refuses it.
Json statistics(int size) {
    Json roles;
    for (std::string_view role : role_names) {
        Json& record = roles.set(role, Json::object());
        record.set("center", std::vector<int>(static_cast<std::size_t>(size), 0));
        record.set("scale", std::vector<int>(static_cast<std::size_t>(size), 10));
    }
    return roles;
}

// A model that looks at nothing but what is set among its coefficients
Json model_document(std::map<std::size_t, double> coefficients = {}) {
    // Zero to begin with. The places are not checked here, so a key of feature_count or more would
    // write past the end.
    std::vector<double> weights(feature_count);
    for (const auto& [place, weight] : coefficients) weights[place] = weight;
    // The intercept is 1e-13 and not 0, which shows that the reader allows a tiny deviation; 2e-12
    // is refused below.
    return Json::object({
        {"schemaVersion", "match_impact_linear_pairwise_model_v1"},
        {"scoreVersion", score_version},
        {"modelRevision", "test"},
        {"featureSet", "sgp_champion_primary"},
        {"featureCount", 1148},
        {"championVectorSize", 1024},
        {"roles", std::vector<std::string_view>(role_names.begin(), role_names.end())},
        {"roleStandardization", statistics(45)},
        {"primaryRoleStandardization", statistics(11)},
        {"coefficients", weights},
        {"intercept", 1e-13},
        {"ranking", Json::object({{"strategy", "selectiveLowerRerank"}, {"lowerRerankConfidenceThreshold", 0}})},
    });
}

TEST(FrozenModel, IsCheckedBeforeItIsUsed) {
    struct Case {
        const char *pointer, *value;  // what stands there instead; nothing for an empty text
        const char* error;
    };
    const std::string mismatch = "embedded Match Impact model contract mismatch";
    const Case cases[] = {
        {"intercept", "2e-12", mismatch.c_str()},
        {"roles", R"(["TOP","MIDDLE","JUNGLE","BOTTOM","UTILITY"])", mismatch.c_str()},
        {"coefficients", "[1]", mismatch.c_str()},
        {"featureCount", "1147", mismatch.c_str()},
        {"ranking/strategy", R"("other")", mismatch.c_str()},
        {"ranking/lowerRerankConfidenceThreshold", "-0.0001", "embedded Match Impact model contains invalid values"},
        {"roleStandardization/JUNGLE", "", "missing role statistics for JUNGLE"},
        {"primaryRoleStandardization/UTILITY", "", "missing primary statistics for UTILITY"},
        {"primaryRoleStandardization/TOP/scale", "[1,1,1,1,1,0,1,1,1,1,1]", "invalid normalization statistics for TOP"},
        {"intercept", "", "parse embedded Match Impact model: "},
        {"roleStandardization", "7", "parse embedded Match Impact model: "},
        {"coefficients", R"(["1"])", "parse embedded Match Impact model: "},
    };
    // Without this the refusals below would prove little, as the untouched document might be
    // refused too.
    EXPECT_EQ(read_frozen_model(model_document().to_text()).value().revision, "test");
    for (const Case& c : cases) {
        Json document = model_document();
        auto steps = split(c.pointer, '/');
        Json* place = &document;
        // Stops one step short, since set and erase work on the parent: ranking/strategy ends at
        // ranking, while intercept has no step to take and stays at the root.
        for (std::size_t i = 0; i + 1 < steps.size(); ++i) place = &place->member(steps[i]);
        if (*c.value)
            place->set(steps.back(), parsed(c.value));
        else
            place->erase(steps.back());
        const auto model = read_frozen_model(document.to_text());
        ASSERT_FALSE(model) << c.pointer << c.value;
        EXPECT_THAT(model.error().text(), StartsWith(c.error)) << c.pointer << c.value;
    }
}

std::vector<double> column(const Json& scorecard, std::string_view key) {
    std::vector<double> values;
    for (const Json& row : scorecard["participants"].items()) values.push_back(row[key].as_f64().value());
    return values;
}

// The first team by its champions, of the second only the last player.
const std::map<std::size_t, double> by_champion = {
    {champions_at + 1, 5}, {champions_at + 2, 4}, {champions_at + 3, 3}, {champions_at + 4, 2}, {champions_at + 10, 1}};

TEST(FrozenModel, HandsOutATeamsScoresInItsOrder) {
    FrozenModel model = read_frozen_model(model_document(by_champion).to_text()).value();
    // The model moves scores about within a team but makes no new ones. Unaided, players 1 to 5
    // have 35.9, 55.6, 60.8, 50.6 and 38.2; the model wants them in roster order, so player 1 gets
    // the 60.8 and player 5, who has no coefficient, the 35.9.
    const Json scorecard = score_match_impact(scored_match(), nullptr, {.with_audit = true, .model = &model});
    EXPECT_EQ(scorecard["rankingModelApplied"], true);
    EXPECT_EQ(scorecard["modelRevision"], "test");
    EXPECT_THAT(column(scorecard, "teamRank"), ElementsAre(1, 2, 3, 4, 5, 2, 3, 4, 5, 1));
    EXPECT_THAT(column(scorecard, "score"), ElementsAre(60.8, 55.6, 50.6, 38.2, 35.9, 53.6, 52.0, 43.8, 39.4, 57.9));

    const Json& audit = scorecard["participants"][0]["_auditTrace"];
    EXPECT_NEAR(audit["preModelRawScore"].as_f64().value(), 35.9, 0.05);
    EXPECT_NEAR(audit["rawScore"].as_f64().value(), 60.8, 0.05);
    EXPECT_EQ(audit["frozenModelScore"], 1.0);
    EXPECT_EQ(audit["frozenModelTeamRank"], 1);

    // It can't tell 7, 8 and 9 apart, and now it must.
    model.lower_rerank_threshold = 1e-4;
    // Players 8 and 9 have 39.4 and 43.8 by themselves. At a threshold of 0 the tie left them in
    // roster order, ranks 4 and 5; now their own scores decide and they swap.
    EXPECT_THAT(column(score_match_impact(scored_match(), nullptr, {.model = &model}), "teamRank"),
                ElementsAre(1, 2, 3, 4, 5, 2, 3, 5, 4, 1));
}

TEST(FrozenModel, SeesEachKindOfFeature) {
    struct Case {
        const char* name;
        std::size_t coefficient;
        int best_of_first_team;
    };
    const Case cases[] = {
        {"deaths, against the team", 5, 3},
        {"deaths, against the role", standardized_at + 5, 3},
        {"kills, against the match", leaders_at, 3},
        {"most gold of the match", leaders_at + 7, 2},
        {"most gold of the team", leaders_at + 8, 2},
        {"assists", primary_at + 2, 4},
        {"role", roles_at + 3, 4},
    };
    for (const Case& c : cases) {
        const FrozenModel model = read_frozen_model(model_document({{c.coefficient, 1}}).to_text()).value();
        const auto ranks = column(score_match_impact(scored_match(), nullptr, {.model = &model}), "teamRank");
        // The first five rows are the first team, so the first rank of 1 found is its best player:
        // ranks that start with 5, 2, 1 give index 2 and so player 3.
        EXPECT_EQ(std::ranges::find(ranks, 1) - ranks.begin() + 1, c.best_of_first_team) << c.name;
    }
}

TEST(FrozenModel, IsNotAppliedToPlayersThatItCannotTellApart) {
    const FrozenModel model = read_frozen_model(model_document(by_champion).to_text()).value();
    Json match = scored_match();
    // The second player takes the id of the first. The model would have reordered the teams, so
    // equal scores prove that it stayed out.
    match.member("participants").item(1).set("participantId", 1);
    const Json scorecard = score_match_impact(match, nullptr, {.model = &model});
    EXPECT_EQ(scorecard["rankingModelApplied"], false);
    EXPECT_EQ(column(scorecard, "score"), column(score_match_impact(match), "score"));
}

}
}
