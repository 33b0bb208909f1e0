#include "services/match_store/canonical_matches.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

constexpr const char* account = "riot:p-1";

Json match_of(int participants, int identities, std::string_view note) {
    Json document = Json::object({{"note", note}});
    for (int i = 0; i < participants; ++i) document.member("participants").push(i);
    for (int i = 0; i < identities; ++i) document.member("participantIdentities").push(i);
    return document;
}

Json timeline_of(int frames, std::string_view note) {
    Json document = Json::object({{"note", note}, {"frames", Json::array()}});
    for (int i = 0; i < frames; ++i) document.member("frames").push(i);
    return document;
}

struct Delivery {
    const char* source;
    Json document;
};

// What the database holds of a match after these have arrived in this order: the chosen note, its source, all sources
// and the conflicts as "left>right".
std::string stored(CanonicalKind kind, const std::vector<Delivery>& deliveries) {
    const test::MatchDataFolder data;
    const bool is_match = kind == CanonicalKind::match;
    for (const auto& [source, document] : deliveries)
        EXPECT_TRUE((is_match ? store_canonical_match : store_canonical_timeline)(account, 7, source, document));
    Database database = open_match_data_hub().value();
    std::string text;
    const auto describe = [&](const SqlRow& row) {
        const Json document = decode_blob(*row.blob(0)).value();
        const Json sources = parsed(*row.text(2)), conflicts = parsed(*row.text(3));
        text = fmt::format("{} {}:", text_of(document["note"]), *row.text(1));
        for (const Json& source : sources.items()) text += fmt::format(" {}", text_of(source["source"]));
        for (const Json& conflict : conflicts.items())
            text += fmt::format(" {}>{}", text_of(conflict["leftSource"]), text_of(conflict["rightSource"]));
        return true;
    };
    const std::string table = is_match ? "canonical_matches" : "canonical_timelines";
    EXPECT_TRUE(
        database.each("SELECT data_blob, primary_source, sources_json, conflicts_json FROM " + table, {}, describe));
    return text;
}

TEST(CanonicalMatches, TheMostTrustedAndThenTheMostCompleteDocumentIsChosen) {
    const Json whole = match_of(10, 10, "whole"), good = match_of(10, 9, "good"), poor = match_of(9, 10, "poor");
    const Json long_timeline = timeline_of(2, "long"), short_timeline = timeline_of(1, "short");
    const Json empty = timeline_of(0, "empty");
    struct Case {
        const char* name;
        CanonicalKind kind;
        std::vector<Delivery> deliveries;
        const char* expected;
    };
    using enum CanonicalKind;
    const Case cases[] = {
        {"a better source",
         match,
         {{"legacy-cache", whole}, {"SGP-x", poor}},
         "poor SGP-x: legacy-cache SGP-x legacy-cache>SGP-x"},
        {"a worse source", match, {{"sgp", poor}, {"lcu", whole}}, "poor sgp: sgp lcu sgp>lcu"},
        {"as good a source, more complete",
         match,
         {{"lcu", poor}, {"Official", good}},
         "good Official: lcu Official lcu>Official"},
        {"as good a source, less complete", match, {{"lcu", good}, {"lcu", poor}}, "good lcu: lcu lcu"},
        {"a tie goes to the newcomer", match, {{"lcu", match_of(10, 10, "old")}, {"lcu", whole}}, "whole lcu: lcu lcu"},
        {"the same again", match, {{"lcu", whole}, {"lcu", whole}}, "whole lcu: lcu"},
        {"the same from another", match, {{"lcu", whole}, {"lcu2", whole}}, "whole lcu2: lcu lcu2"},
        {"a conflict is told once",
         match,
         {{"sgp", whole}, {"lcu", good}, {"lcu", good}},
         "whole sgp: sgp lcu sgp>lcu"},
        {"what only ends like a trusted source",
         match,
         {{"recording", poor}, {"my-sgp", whole}},
         "poor recording: recording my-sgp recording>my-sgp"},
        {"one frame", timeline, {{"sgp", long_timeline}, {"sgp", short_timeline}}, "long sgp: sgp sgp"},
        {"no frames, though from a better source",
         timeline,
         {{"lcu", short_timeline}, {"sgp", empty}},
         "short lcu: lcu sgp lcu>sgp"},
        {"frames after none, though from a worse source",
         timeline,
         {{"sgp", empty}, {"other", short_timeline}},
         "short other: sgp other sgp>other"},
    };
    for (const Case& c : cases) EXPECT_EQ(stored(c.kind, c.deliveries), c.expected) << c.name;
}

TEST(CanonicalMatches, EveryDifferentDocumentOfASourceIsKept) {
    const test::MatchDataFolder data;
    const Json document = match_of(10, 10, "a");
    for (const Json& delivered : {document, match_of(10, 10, "b"), document})
        ASSERT_TRUE(store_canonical_match(account, 7, "lcu", delivered));
    Database database = open_match_data_hub().value();
    EXPECT_EQ(database.value("SELECT count(*) FROM source_snapshots WHERE payload_bytes = length(payload_blob)"),
              SqlValue(2));
    EXPECT_EQ(database.value("SELECT count(*) FROM accounts WHERE puuid = 'p-1'"), SqlValue(1));
}

TEST(CanonicalMatches, ReadsWhatWasStored) {
    const test::MatchDataFolder data;
    const Json match = match_of(10, 10, "a"), timeline = timeline_of(2, "b");
    ASSERT_TRUE(store_canonical_match(account, 7, "lcu", match));
    ASSERT_TRUE(store_canonical_timeline(account, 7, "sgp", timeline));
    ASSERT_TRUE(store_canonical_timeline(account, 8, "sgp", timeline_of(0, "")));
    EXPECT_FALSE(read_canonical_match(account, 8).value());
    EXPECT_FALSE(read_canonical_match("riot:p-2", 7).value());
    EXPECT_FALSE(read_canonical_timeline(account, 8).value());

    Database database = open_match_data_hub().value();
    ASSERT_TRUE(database.run("UPDATE canonical_matches SET last_accessed_at = 1"));
    const auto read = read_canonical_match(account, 7).value();
    EXPECT_EQ(read->document, match);
    EXPECT_EQ(read->source, "lcu");
    EXPECT_EQ(read_canonical_timeline(account, 7).value()->document, timeline);
    EXPECT_EQ(database.value("SELECT count(*) FROM canonical_matches WHERE last_accessed_at > 1"), SqlValue(1));

    // Another writer is no reason not to read.
    ASSERT_TRUE(database.transaction([&]() -> Result<> {
        EXPECT_TRUE(read_canonical_match(account, 7).value());
        return {};
    }));
    ASSERT_TRUE(database.run("UPDATE canonical_matches SET data_blob = x'00'"));
    EXPECT_FALSE(read_canonical_match(account, 7));
}

}
}
