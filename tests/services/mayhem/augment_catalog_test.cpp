/*
 * Checks how the augment catalogue is fetched, validated and kept on disk. offer() scripts what
 * the server says, ask() runs one refresh, and the store's snapshot shows whether the answer was
 * taken. An accepted catalogue is also written to the folder, where another store finds it when it
 * is built. The last tests write such files themselves, to see which a store reads and which it
 * refuses.
 */
#include "services/mayhem/catalogue/augment_catalog.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "services/mayhem/catalogue/catalog_refresh.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::mayhem {
namespace {

struct AugmentCatalog : testing::Test {
    // Ids run from 1 to count, with keys such as Key1 and names such as "augment 1". Ten entries
    // are accepted and nine are too few, so tests pass 10 for a good catalogue.
    static Json items(int count, const char* name = "augment") {
        Json list = Json::array();
        for (int id = 1; id <= count; ++id)
            list.push(Json::object(
                {{"id", id}, {"key", fmt::format("Key{}", id)}, {"name", fmt::format("{} {}", name, id)}}));
        return list;
    }
    // The version given here is the one the manifest announces; the catalogue carries its own, so
    // the two can be made to differ. The type applies to the catalogue's answer alone.
    void offer(const char* version, const Json& catalogue, const char* type = "application/json") {
        http.answer(manifest, {.status = 200,
                               .headers = {{"Content-Type", "application/json"}},
                               .body = fmt::format(R"({{"version_key":"{}"}})", version)});
        http.answer(list, {.status = 200, .headers = {{"Content-Type", type}}, .body = catalogue.to_text()});
    }
    // The first augment's name after a question
    std::string ask() {
        // The store starts out empty, so an empty name means that no answer has been taken so far.
        refresh.run(scope, store);
        const auto entries = store.current_catalog_snapshot();
        return entries->empty() ? "" : entries->front().name;
    }

    // Members are built in this order: the service needs http and settings, both addresses and the
    // refresh need the service, and the store needs the folder.
    test::TemporaryFolder folder;
    test::ScriptedHttp http;
    settings::Settings settings{"", settings::SettingsDocument(Json::object())};
    backend::Service service{http, settings};
    const std::string manifest = "GET " + service.first_address() + "/api/aram/cache/manifest",
                      list = "GET " + service.first_address() + "/api/aram/augments/catalog";
    Scope scope;
    AugmentCatalogStore store{true, folder.path() / "none.json", folder.path()};
    CatalogRefresh refresh{service};
};

TEST_F(AugmentCatalog, TakesWholeAnswersAlone) {
    // Each offer up to the fourth has a single flaw: nine entries, a version other than the
    // announced one, or the wrong content type. The fourth has none and is taken.
    offer("16.1", Json::object({{"version_key", "16.1"}, {"items", items(9)}}));
    EXPECT_EQ(ask(), "") << "too few";
    offer("16.1", Json::object({{"version_key", "16.0"}, {"items", items(10)}}));
    EXPECT_EQ(ask(), "") << "another version than announced";
    offer("16.1", Json::object({{"version_key", "16.1"}, {"items", items(10)}}), "text/plain");
    EXPECT_EQ(ask(), "");
    offer("16.1", Json::object({{"version_key", "16.1"}, {"items", items(10)}}));
    EXPECT_EQ(ask(), "augment 1");
    // The manifest still announces 16.1, so the second question must not fetch the list again.
    const int asked = http.times_seen(list);
    EXPECT_EQ(ask(), "augment 1");
    EXPECT_EQ(http.times_seen(list), asked) << "nothing new";
    EXPECT_FALSE(refresh.is_due(scope.clock().now() + 14min));

    // This store never refreshes, so its entries and version can only come from the file that the
    // first one left in the folder.
    const AugmentCatalogStore next(true, folder.path() / "none.json", folder.path());
    EXPECT_EQ(*next.current_catalog_snapshot(), *store.current_catalog_snapshot());
    EXPECT_EQ(next.version(), "16.1");
}

TEST_F(AugmentCatalog, AsksAgainSoonWhenNobodyAnswers) {
    // No answer is scripted, so the run fails. The next try falls due between 28 and 30 seconds
    // later, far sooner than the 14 minutes that pass quietly after a success.
    refresh.run(scope, store);
    const TimePoint now = scope.clock().now();
    EXPECT_FALSE(refresh.is_due(now + 28s));
    EXPECT_TRUE(refresh.is_due(now + 30s));
}

TEST_F(AugmentCatalog, KnowsFaultyEntries) {
    // An id of 1 clashes with the first entry, and so does "KEY 1" with "Key1", because keys are
    // compared without case or blanks. The empty change at the end shows that the list is valid
    // otherwise.
    const std::pair<const char*, const char*> cases[] = {{R"({"id":null})", "missing_id"},
                                                         {R"({"id":0})", "non_positive_id"},
                                                         {R"({"key":" "})", "blank_key"},
                                                         {R"({"name":""})", "blank_name"},
                                                         {R"({"id":1})", "duplicate_id"},
                                                         {R"({"key":"KEY 1"})", "duplicate_key"},
                                                         {"{}", ""}};
    for (const auto& [changes, fault] : cases) {
        Json entries = items(10);
        // Index 5 is the entry with id 6, so a duplicate arises only where the change makes one.
        entries.item(5) = changed(entries.item(5), changes);
        const auto checked = validate_catalog_entries(parse_augment_entries(std::as_const(entries).items()));
        EXPECT_EQ(checked ? "" : checked.error().text(), fault) << changes;
    }
}

TEST_F(AugmentCatalog, ReadsTheFileOfEarlierReleases) {
    const Json old = Json::object({{"schemaVersion", 2}, {"versionKey", "15.9"}, {"items", items(10, "old")}});
    replace_json(folder.path() / "augment-catalog.json", old).value();
    // The flag decides which file is read: with false it is augment-catalog.json, while the store
    // built with true ignores that file and stays without a version.
    const AugmentCatalogStore tencent(false, folder.path() / "none.json", folder.path());
    const AugmentCatalogStore riot(true, folder.path() / "none.json", folder.path());
    EXPECT_EQ(tencent.version(), "15.9");
    EXPECT_EQ(riot.version(), "");
}

TEST_F(AugmentCatalog, DoesWithoutAFileWithTooFewEntries) {
    const Json broken = Json::object(
        {{"schemaVersion", 2}, {"versionKey", "a version whose name is long"}, {"items", items(9, "broken")}});
    replace_json(folder.path() / "augment-catalog-riot.json", broken).value();
    const AugmentCatalogStore riot(true, folder.path() / "none.json", folder.path());
    // The version is dropped along with the nine entries, so a refused file leaves nothing half
    // adopted.
    EXPECT_EQ(riot.version(), "");
    EXPECT_TRUE(riot.current_catalog_snapshot()->empty());
}

}
}
