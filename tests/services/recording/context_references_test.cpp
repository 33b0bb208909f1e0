/*
 * Checks that repeated parts of a sample's replay context are stored as references to earlier
 * lines and come back whole. A sample goes through dedupe_replay_context, which takes out what the
 * state already knows, then into the line file, and the state learns of the new line last. On
 * reading, a reference names a line by byte offset and SHA-256, and the field is filled in from
 * there. The fixture's file and state belong together, since the committed offsets hold for that
 * file alone.
 */
#include "services/recording/replay/context_references.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

struct ContextReferences : testing::Test {
    static Json sample(const char* context) {
        return Json::object({{"gameId", 7}, {"sessionId", "s"}, {"replayContext", parsed(context)}});
    }
    // As a recording writes it; its line as it is then
    Json write(Json sample) {
        // Changes the sample in place but leaves the state as it was; the changes returned here
        // take effect at the commit below.
        auto changes = dedupe_replay_context(state, sample).value();
        const std::string line = store_recording_sample(sample, false).value().to_text();
        LineFile lines = LineFile::open(file).value();
        // Taken before the append, because the size of the file at this moment is the offset at
        // which the new line starts.
        const std::uint64_t offset = lines.size();
        lines.append(line).value();
        commit_replay_context_dedup(state, std::move(changes), offset, line + "\n");
        return sample;
    }
    std::vector<Json> read() const { return read_recorded_samples(file, 1000, RecordContent::whole); }

    // Must stay declared before file, whose initializer calls folder.path(); members are
    // initialised in order of declaration.
    test::TemporaryFolder folder;
    const fs::path file = folder.path() / "samples.jsonl";
    ReplayContextDedupState state;
};

TEST_F(ContextReferences, WriteOnlyWhatHasChangedAndGiveAllOfItBack) {
    const std::vector<Json> samples = {
        sample(R"({"a": 1, "b": {"x": 1, "y": 2}, "references": {"plan": [1], "skills": null}, "odd name": 1})"),
        sample(R"({"a": 1, "b": {"y": 2, "x": 1}, "references": {"plan": [1], "skills": null}, "odd name": 1})"),
        sample(R"({"a": 2, "b": {"x": 1, "y": 2}, "references": {"plan": [2], "skills": null}, "odd name": 1})"),
        sample(R"({"a": 1, "b": {"x": 1, "y": 2}, "references": {"plan": [2], "skills": null}, "odd name": 1})"),
        sample(R"({"a": 1, "b": 1.0, "references": 3})"),
    };
    std::vector<std::string> inline_parts;
    for (const Json& each : samples) inline_parts.push_back(write(each)["replayContext"].to_text());
    // The second sample differs from the first in key order alone, so a and b drop out. A name
    // with a blank in it is written again each time, and a references object stays even when
    // emptied. The fourth sample writes a = 1 anew, because it is compared with the latest value,
    // 2, and not with older lines. A references value that is no object is written as it is.
    EXPECT_THAT(inline_parts, ElementsAre(samples[0]["replayContext"].to_text(), R"({"odd name":1,"references":{}})",
                                          R"({"a":2,"odd name":1,"references":{"plan":[2]}})",
                                          R"({"a":1,"odd name":1,"references":{}})", R"({"b":1.0,"references":3})"));
    EXPECT_EQ(read(), samples);
}

TEST_F(ContextReferences, NeverNameALineThatWasNotWritten) {
    write(sample(R"({"a": 1})"));
    Json lost = sample(R"({"a": 2})");
    // Without a commit the state still holds a = 1, so the next sample sees a = 2 as changed and
    // carries it inline.
    ASSERT_TRUE(dedupe_replay_context(state, lost));  // and then the disk was full
    const Json next = sample(R"({"a": 2})");
    EXPECT_EQ(write(next), next) << "what the lost line held is written anew";
    EXPECT_THAT(read(), SizeIs(2));
}

TEST_F(ContextReferences, AreAtMostSoManyAsReadersTake) {
    Json large = sample("{}");
    for (int i = 0; i < 300; ++i) large.member("replayContext").set(fmt::format("field{}", i), i);
    write(large);
    const Json second = write(large);
    // Of 300 repeated fields 256 become references and the other 44 stay inline; a row with 257
    // references is refused on reading.
    EXPECT_THAT(second["replayContextRef"], SizeIs(256));
    EXPECT_THAT(second["replayContext"], SizeIs(44));
    EXPECT_EQ(read(), std::vector({large, large}));
}

TEST_F(ContextReferences, AreFollowedOnlyToWhatTheyWereMadeFor) {
    write(sample(R"({"a": 1, "references": {"plan": 2}})"));
    const std::string first = read_file(file).value();
    // These become rows[1] to rows[3]: another session, the same session without a context, and
    // text that is no JSON. References to them carry the right offset and digest, so what fails is
    // the content of the row.
    std::ofstream(file, std::ios::app) << R"({"gameId": 7, "sessionId": "other", "replayContext": {"a": 1}})"
                                       << "\n"
                                       << R"({"gameId": 7, "sessionId": "s"})"
                                       << "\n"
                                       << "half a line";
    const std::string content = read_file(file).value();
    const auto rows = stored_rows(content);
    const auto reference = [&](const StoredRow& row) {
        return Json::object({{"offset", row.offset}, {"sha256", sha256_hex(row.text)}});
    };
    const Json good = reference(rows[0]);
    const auto with = [&](const char* key, Json value) {
        Json changed = good;
        changed.set(key, std::move(value));
        return changed;
    };
    Json many = Json::object();
    for (int i = 0; i < 257; ++i) many.set(fmt::format("a{}", i), good);

    struct Case {
        Json references;
        const char* failure;
        const char* context = "{\"references\": {}}";
    };
    // An offset must lie below the size passed in, so content.size() itself is already invalid.
    // Offset 1 is reported as no row boundary although its digest is that of a real row. Digests
    // count in lower case only, and an inline field conflicts with a reference even when both hold
    // 1.
    const Case cases[] = {
        {Json::object({{"a", good}, {"references.plan", good}}), ""},
        {Json(1), "invalid context references"},
        {many, "too many context references"},
        {Json::object({{"references", good}}), "invalid context reference field"},
        {Json::object({{"a.b", good}}), "invalid context reference field"},
        {Json::object({{"a", with("offset", content.size())}}), "invalid context anchor"},
        {Json::object({{"a", with("offset", -1)}}), "invalid context anchor"},
        {Json::object({{"a", with("more", 1)}}), "invalid context anchor"},
        {Json::object({{"a", with("sha256", ascii_upper(good["sha256"].as_text().value()))}}),
         "invalid context digest"},
        {Json::object({{"a", with("sha256", std::string(64, 'a'))}}), "context anchor digest mismatch"},
        {Json::object({{"a", with("offset", 1)}}), "context anchor is not a row boundary"},
        {Json::object({{"a", reference(rows[1])}}), "context anchor identity mismatch"},
        {Json::object({{"a", reference(rows[2])}}), "missing anchor context"},
        {Json::object({{"a", reference(rows[3])}}), "invalid context anchor row"},
        {Json::object({{"c", good}}), "missing anchor field"},
        {Json::object({{"references.c", good}}), "missing anchor field"},
        {Json::object({{"a", good}}), "missing context", "null"},
        {Json::object({{"references.plan", good}}), "missing references", "{}"},
        {Json::object({{"a", good}}), "context anchor conflicts with inline field", R"({"a": 1})"},
    };
    for (const Case& c : cases) {
        Json referring = sample(c.context);
        referring.set("replayContextRef", c.references);
        EXPECT_FALSE(dedupe_replay_context(state, referring)) << "it would lose what it refers to";
        ContextAnchorSource source(file);
        const auto expanded = source.expand_replay_context_ref(referring, content.size(), decode_stored_sample_row);
        EXPECT_EQ(expanded ? "" : expanded.error().text(), c.failure) << c.references.to_text();
        // On success replayContextRef must be gone as well, or the sample would not equal the full
        // one.
        EXPECT_EQ(referring == sample(R"({"a": 1, "references": {"plan": 2}})"), expanded.has_value());
    }
}

}
}
