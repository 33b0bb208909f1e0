/*
 * Drives the store of seen tips the way a page does: JSON text is parsed into a request, the
 * request is run against an SQLite file, and the resulting state or error comes back as text. A
 * state carries a generation, which a reset raises, and the keys marked since. A mark names the
 * generation it was made for, so one that was under way during a reset can be told apart. The
 * tests also cover limits, simultaneous writers and files that can't be read.
 */
#include "services/settings/onboarding_tips_store.hpp"
#include <gmock/gmock.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

class OnboardingTips : public testing::Test {
protected:
    test::TemporaryFolder folder;
    // The folder "new" doesn't exist at first, so the store has to create it, and its absence
    // shows that nothing was opened.
    const std::filesystem::path database = folder.path() / "new" / "seen.sqlite3";

    // The answer as pages get it, or the error.
    std::string ask(std::string_view payload) const {
        // A request that fails here never reaches the database.
        const auto request = parse_onboarding_request(parse_json(payload).value());
        if (!request) return request.error().text();
        const auto state = onboarding_store_request(database, *request);
        if (!state) return state.error().text();
        JsonWriter writer;
        state->write(writer);
        return writer.text();
    }
    // The keys are passed as finished JSON array text and must be in the order the store returns,
    // which is sorted.
    static std::string state(int generation, const char* keys) {
        return R"({"schemaVersion":"client_onboarding_local_v1","generation":)" + std::to_string(generation) +
               R"(,"keys":)" + keys + "}";
    }
};

TEST_F(OnboardingTips, AResetForgetsAndOutdatesWhatWasOnItsWay) {
    // Each step works on what the previous ones left. The first legacy read takes over ba.v1 and
    // bb.v1 and skips the two malformed keys. A mark for generation 1 is ignored while the store
    // is at 0, and one for 0 after the reset to 1. Legacy keys aren't taken over again after a
    // reset either, or old tips would come back as seen.
    const std::pair<const char*, std::string> steps[] = {
        {R"({"op": "read"})", state(0, "[]")},
        {R"({"op": "read", "legacyKeys": ["ba.v1", "b.v1", "bb.v1", "Bad.v1"]})", state(0, R"(["ba.v1","bb.v1"])")},
        {R"({"op": "mark", "key": "aa.v1", "generation": 0})", state(0, R"(["aa.v1","ba.v1","bb.v1"])")},
        {R"({"op": "mark", "key": "aa.v1", "generation": 0})", state(0, R"(["aa.v1","ba.v1","bb.v1"])")},
        {R"({"op": "mark", "key": "cc.v1", "generation": 1})", state(0, R"(["aa.v1","ba.v1","bb.v1"])")},
        {R"({"op": "reset"})", state(1, "[]")},
        {R"({"op": "mark", "key": "cc.v1", "generation": 0})", state(1, "[]")},
        {R"({"op": "read", "legacyKeys": ["ba.v1"]})", state(1, "[]")},
        {R"({"op": "mark", "key": "cc.v1", "generation": 1})", state(1, R"(["cc.v1"])")},
        {R"({"op": "reset"})", state(2, "[]")},
    };
    for (const auto& [request, expected] : steps) EXPECT_EQ(ask(request), expected) << request;
}

TEST_F(OnboardingTips, RefusesWhatIsNoRequest) {
    std::string many;
    // Makes the 65 keys "0" to "64". Their form alone wouldn't refuse the request, since a read
    // skips malformed legacy keys; their number does.
    for (int i = 0; i < 65; ++i) many += (i ? ",\"" : "\"") + std::to_string(i) + "\"";
    const std::string refused[] = {"null",
                                   "{}",
                                   R"({"op": "Read"})",
                                   R"({"op": "read", "legacyKeys": "aa.v1"})",
                                   R"({"op": "read", "legacyKeys": [1]})",
                                   R"({"op": "read", "legacyKeys": [)" + many + "]}",
                                   R"({"op": "mark", "key": "aa.v1"})",
                                   R"({"op": "mark", "key": "aa.v1", "generation": -1})",
                                   R"({"op": "mark", "key": "aa.v1", "generation": 1.0})",
                                   R"({"op": "mark", "key": "aa.v0", "generation": 0})",
                                   R"({"op": "mark", "key": "a.v1", "generation": 0})",
                                   R"({"op": "mark", "key": "Aa.v1", "generation": 0})",
                                   R"({"op": "mark", "key": "aa.v1000", "generation": 0})",
                                   R"({"op": "mark", "key": "aa.v1\n", "generation": 0})",
                                   R"({"op": "mark", "key": "aa.bb.cc.v1", "generation": 0})"};
    for (const std::string& request : refused) EXPECT_EQ(ask(request), "onboarding_invalid_request") << request;
    EXPECT_FALSE(std::filesystem::exists(database.parent_path())) << "nothing was opened";
    // The accepted counterpart to the refusals: a name may have two parts, and the version may go
    // up to three digits.
    EXPECT_EQ(ask(R"({"op": "mark", "key": "draft.panel.v999", "generation": 0})"),
              state(0, R"(["draft.panel.v999"])"));
}

TEST_F(OnboardingTips, KeepsSixtyFourKeysFromWritersAtTheSameTime) {
    {
        // Leaving this block joins the threads, so all marks are done before the keys are counted.
        std::vector<std::jthread> writers;
        for (int writer = 0; writer < 4; ++writer)
            writers.emplace_back([this, writer] {
                for (int tip = 1; tip <= 20; ++tip)
                    ask(R"({"op": "mark", "generation": 0, "key": "tip)" + std::string(1, char('a' + writer)) + ".v" +
                        std::to_string(tip) + "\"}");
            });
    }
    // Four writers with 20 tips each offer 80 different keys, of which 64 may remain. Fewer would
    // mean that one writer had undone another's work.
    EXPECT_EQ(onboarding_store_request(database, ReadTips{}).value().keys.size(), 64u);
}

TEST_F(OnboardingTips, BeginAgainBesideADamagedStore) {
    // SQLite's usual page size. The first page holds the file header and the table definitions, so
    // damage behind it lets the file look like a database until its tables are read.
    constexpr std::size_t page = 4096;
    for (const std::size_t damaged_from : {std::size_t(0), page}) {  // all of it; all behind the tables' names
        ask(R"({"op": "mark", "key": "aa.v1", "generation": 0})");
        std::string content = read_file(database).value();
        // Without a second page the second round would damage nothing.
        ASSERT_GT(content.size(), page);
        std::fill(content.begin() + static_cast<std::ptrdiff_t>(damaged_from), content.end(), 'x');
        ASSERT_TRUE(replace_file(database, content));

        // The answer has bb.v1 without aa.v1: the request that meets the damage is itself carried
        // out, in a new store that starts at generation 0.
        EXPECT_EQ(ask(R"({"op": "mark", "key": "bb.v1", "generation": 0})"), state(0, R"(["bb.v1"])")) << damaged_from;
        EXPECT_EQ(ask(R"({"op": "reset"})"), state(1, "[]")) << damaged_from;
        // Clears away the new store, so the next round starts at generation 0 again. The damaged
        // file set aside stays for the count below.
        fs::remove(database);
    }
    const auto files = fs::directory_iterator(database.parent_path());
    // One file from each round; a leftover journal of SQLite would raise the number.
    EXPECT_EQ(std::distance(begin(files), end(files)), 2) << "the damaged ones, and nothing else";
}

TEST_F(OnboardingTips, SaysWhenItCannotStore) {
    // A folder in the file's place can't be opened as a database.
    std::filesystem::create_directories(database);
    EXPECT_EQ(ask(R"({"op": "read"})"), "onboarding_storage_unavailable");
}

TEST_F(OnboardingTips, AllBuildsShareOneStore) {
    test::Variable appdata("APPDATA", "/roaming");
    EXPECT_EQ(onboarding_store_path().value(), "/roaming/com.tarnivel.desktop/client-onboarding/seen-v1.sqlite3");
}

}
}
