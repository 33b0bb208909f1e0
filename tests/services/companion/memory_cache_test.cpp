#include "services/companion/memory_cache.hpp"
#include <gmock/gmock.h>
#include <random>
#include "services/companion/memory_snapshot.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::companion {
namespace {

const std::string lena(64, 'a'), another(64, 'b');

Json snapshot(std::uint64_t revision, std::string_view changes = "{}") {
    Json whole = parsed(R"({"schemaVersion": "tarnivel_companion_memory_cache_snapshot_v1", "personaSlot": "viviro",
        "savedAtMs": 1766570000000, "memories": [
            {"memoryId": "m-1", "scopeKind": "game_preference", "text": "Likes the jungle", "pinned": true,
             "updatedAtMs": 1766560000000, "gameNamespace": "league_of_legends"},
            {"memoryId": "m-2", "scopeKind": "persona_relationship", "text": "Calls her Vivi", "pinned": false,
             "updatedAtMs": 1766560000001}]})");
    whole.set("accountFingerprint", lena);
    whole.set("revision", revision);
    return changed(std::move(whole), changes);
}

class CompanionMemories : public testing::Test {
protected:
    static std::string told(const Result<Json>& answer) {
        return answer ? answer->to_text() : answer.error().message();
    }
    Json read(std::uint64_t revision, std::string_view persona = "viviro") const {
        return read_memories(folder, {lena, persona, revision}).value();
    }
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const auto& file : fs::directory_iterator(folder)) names.push_back(file.path().filename().string());
        std::ranges::sort(names);
        return names;
    }

    test::TemporaryFolder temporary;
    const fs::path folder = temporary.path() / "memories";
};

TEST_F(CompanionMemories, ComeBackAsTheyWereKeptAndAreSealed) {
    const Json written = write_memories(folder, snapshot(7, R"({"personaSlot": " Viviro "})")).value();
    EXPECT_EQ(written, parsed(R"({"schemaVersion": "tarnivel_companion_memory_cache_snapshot_v1", "written": true,
        "revision": 7, "itemCount": 2, "stalePruned": true, "displayOnly": true, "providerInputAllowed": false})"));
    const Json found = read_memories(folder, {" " + ascii_upper(lena), "VIVIRO ", 7}).value();
    EXPECT_EQ(found["snapshot"], changed_at(snapshot(7), "/memories/1/gameNamespace", ""));
    EXPECT_EQ(found["providerInputAllowed"], Json(false));
    EXPECT_EQ(files(), std::vector{lena + "-viviro-r7.dpapi"});
    EXPECT_THAT(read_file(folder / files()[0]).value(), testing::Not(testing::HasSubstr("jungle")));
}

TEST_F(CompanionMemories, OnlyTheNewestRevisionOfEachPersonaStays) {
    ASSERT_TRUE(write_memories(folder, snapshot(7, R"({"personaSlot": "didi"})")));
    ASSERT_TRUE(write_memories(folder, snapshot(7)));
    ASSERT_TRUE(replace_file(folder / (lena + "-viviro.dpapi"), "of an earlier release"));
    EXPECT_EQ(write_memories(folder, snapshot(5)).value()["reason"], Json("stale_revision"));
    EXPECT_EQ(read(7)["available"], Json(true));
    ASSERT_TRUE(write_memories(folder, snapshot(8)));
    EXPECT_EQ(files(), (std::vector{lena + "-didi-r7.dpapi", lena + "-viviro-r8.dpapi"}));
    EXPECT_EQ(read(7), parsed(R"({"available": false, "reason": "cache_missing"})"));

    const auto clear = [&] { return clear_memories(folder, {lena, "viviro", 8}).value()["removed"]; };
    EXPECT_EQ(clear(), Json(true));
    EXPECT_EQ(clear(), Json(false));
    EXPECT_EQ(read(7, "didi")["available"], Json(true));
}

TEST_F(CompanionMemories, AFileInAnothersPlaceIsntRead) {
    ASSERT_TRUE(write_memories(folder, snapshot(7)));
    const fs::path file = folder / (lena + "-viviro-r7.dpapi");
    fs::copy(file, folder / (another + "-viviro-r7.dpapi"));
    fs::copy(file, folder / (lena + "-didi-r7.dpapi"));
    fs::copy(file, folder / (lena + "-viviro-r9.dpapi"));
    EXPECT_EQ(told(read_memories(folder, {another, "viviro", 7})), "companion_memory_cache_account_mismatch");
    EXPECT_EQ(told(read_memories(folder, {lena, "didi", 7})), "companion_memory_cache_persona_mismatch");
    EXPECT_EQ(read(9)["reason"], Json("revision_mismatch"));
    ASSERT_TRUE(replace_file(file, read_file(file).value().substr(0, 100)));
    EXPECT_EQ(told(read_memories(folder, {lena, "viviro", 7})), "companion_memory_cache_decrypt_failed");
}

TEST_F(CompanionMemories, SayWhatIsWrongWithThem) {
    const auto item = [](std::string_view pointer, Json value) {
        return changed_at(snapshot(1), fmt::format("/memories/0/{}", pointer), std::move(value));
    };
    const std::pair<Json, const char*> cases[] = {
        {snapshot(1, R"({"note": 1})"), "snapshot_invalid"},
        {snapshot(1, R"({"revision": 3.0})"), "snapshot_invalid"},
        {snapshot(1, R"({"revision": "3"})"), "snapshot_invalid"},
        {snapshot(1, R"({"savedAtMs": null})"), "snapshot_invalid"},
        {changed_at(snapshot(1), "/memories", 1), "snapshot_invalid"},
        {item("pinned", {}), "snapshot_invalid"},
        {item("MemoryId", "m"), "snapshot_invalid"},
        {item("gameNamespace", 1), "snapshot_invalid"},
        {snapshot(1, R"({"schemaVersion": "v2"})"), "schema_invalid"},
        {snapshot(1, R"({"accountFingerprint": "abc"})"), "account_fingerprint_invalid"},
        {snapshot(1, R"({"personaSlot": "../didi"})"), "persona_invalid"},
        {item("text", " \n "), "item_invalid"},
        {item("memoryId", " "), "item_invalid"},
        {item("scopeKind", "diary"), "item_invalid"},
    };
    for (const auto& [given, code] : cases)
        EXPECT_EQ(told(write_memories(folder, given)), fmt::format("companion_memory_cache_{}", code))
            << given.to_text();
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_EQ(told(read_memories(folder, {"../" + lena, "viviro", 1})),
              "companion_memory_cache_account_fingerprint_invalid");

    Json full = snapshot(1);
    Json& memories = full.member("memories");
    while (std::as_const(memories).size() < 200) memories.push(std::as_const(memories)[0]);
    EXPECT_EQ(write_memories(folder, full).value()["itemCount"], Json(200));
    memories.push(std::as_const(memories)[0]);
    EXPECT_EQ(told(write_memories(folder, full)), "companion_memory_cache_too_many_items");
}

TEST_F(CompanionMemories, AreShortenedAndKeepTheirOrder) {
    const Json listed =
        check_memory_snapshot(
            Json::array(
                {memory_snapshot_schema, lena, "didi", UINT64_MAX, 0,
                 Json::array({Json::array({std::string(300, 'x'), "account_profile", "two\r\n\t words", false, 1})})}))
            .value();
    EXPECT_EQ(
        memory_snapshot_text(listed),
        fmt::format(R"({{"schemaVersion":"tarnivel_companion_memory_cache_snapshot_v1","accountFingerprint":"{}",)"
                    R"("personaSlot":"didi","revision":18446744073709551615,"savedAtMs":0,"memories":[)"
                    R"({{"memoryId":"{}","scopeKind":"account_profile","text":"two words","pinned":false,)"
                    R"("updatedAtMs":1,"gameNamespace":""}}]}})",
                    lena, std::string(120, 'x')));
    EXPECT_EQ(check_memory_snapshot(parsed(memory_snapshot_text(listed))).value(), listed);
}

TEST_F(CompanionMemories, StandWhateverAPageSends) {
    std::minstd_rand chance(54);
    for (int i = 0; i < 3000; ++i) {
        Json strange = snapshot(1);
        for (auto changes = 1 + chance() % 3; changes > 0; --changes) disturb(strange, chance);
        const auto checked = check_memory_snapshot(strange);
        EXPECT_TRUE(!checked || check_memory_snapshot(*checked) == checked) << strange.to_text();
    }
}

}
}
