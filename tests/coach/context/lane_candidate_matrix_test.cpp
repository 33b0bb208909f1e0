/*
 * Checks that a lane candidate matrix is recognized by its schema version wherever it lies in a
 * document, and that the search stays quick in deep ones.
 */
#include "coach/context/lane_candidate_matrix.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LaneCandidateMatrix, IsFoundAtAnyDepth) {
    struct Case {
        const char *name, *document;
        int found;  // the matrix's number, 0 for none
    };
    // Keys are searched in sorted order, so "a" comes before "b" though it is written later. If
    // schema_version is present, schemaVersion isn't tried.
    const Case cases[] = {
        {"at the top", R"({"schema_version": "M", "n": 1, "lane_candidate_matrix": {"schema_version": "M", "n": 2}})",
         1},
        {"the usual places in their order",
         R"({"coachPlanPackage": {"schemaVersion": "M", "n": 1}, "laneCandidateMatrix": {"schemaVersion": "M", "n": 2}})",
         2},
        {"the first spelling decides", R"({"schema_version": "x", "schemaVersion": "M", "n": 1, "a": []})", 0},
        {"elsewhere by the order of keys",
         R"({"b": {"schemaVersion": "M", "n": 1}, "a": [{"deep": {"schemaVersion": "M", "n": 2}}]})", 2},
        {"nothing", R"({"laneCandidateMatrix": "M"})", 0},
        {"a text", R"("M")", 0},
    };
    for (const Case& c : cases) {
        const Json document = parsed(replace_all(c.document, R"("M")", R"("jungle_lane_candidate_matrix_v1")"));
        // The result points into the document, which has to stay alive while it is read.
        const Json* found = lane_candidate_matrix(document);
        EXPECT_EQ(found ? (*found)["n"] : Json(0), Json(c.found)) << c.name;
    }
}

// Each level that is searched twice doubles the work.
TEST(LaneCandidateMatrix, IsSoughtOnceInEachSection) {
    Json document = Json::object();
    // Searching each of the 60 levels twice would take about 2^60 steps, so the test would hang
    // rather than fail.
    for (int depth = 0; depth < 60; ++depth) document = Json::object({{"runtimeContextPack", document}});
    EXPECT_EQ(lane_candidate_matrix(document), nullptr);
}

}
}
