/*
 * Checks what a build plan writes into the League client: a rune page, an item set and summoner
 * spells. The fixture plays a client in champion select whose answers can be replaced one by one,
 * and take_writes() tells which changes were sent since the last call. What belongs to the player
 * has to survive, so the tests look at what is refused or left unwritten as closely as at what is
 * sent. The builders that turn a plan into a request body are also tested without a client.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/item_set.hpp"
#include "services/lcu/owned_rune_page.hpp"
#include "services/lcu/rune_page.hpp"
#include "services/lcu/summoner_spells.hpp"
#include "support/client_link/running_link.hpp"
#include "support/full_disk.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

constexpr std::string_view pages = "/lol-perks/v1/pages";
constexpr std::string_view inventory = "/lol-perks/v1/inventory";
// The 31 is the summonerId that the fixture's client gives.
constexpr std::string_view item_sets = "/lol-item-sets/v1/item-sets/31/sets";
constexpr std::string_view selection = "/lol-champ-select/v1/session/my-selection";

// A client in champion select, and what is written into it
struct BuildPlanWrites : testing::Test, ScriptedLink {
    // A client where everything is possible: signed in, in champion select and with room for a
    // rune page. A test answers the same path again to change one of these.
    BuildPlanWrites() {
        answer(resource::current_summoner, R"({"puuid":"p-1","summonerId":31,"accountId":41})");
        answer(resource::champ_select_session, "{}");
        answer(selection, R"({"spell1Id":4,"spell2Id":7})");
        answer(inventory, R"({"canAddCustomPage":true})");
        answer(pages, "[" + std::string(players_page) + "]");
    }
    // Answers are kept by method and address, so accepting a PUT leaves the reading of the same
    // path as it was.
    void accept(std::string_view method, std::string_view path, std::string_view body, int status = 200) {
        http.answer(fmt::format("{} {}{}", method, lcu_base_url(connection), path),
                    {.status = status, .body = std::string(body)});
    }
    // "POST /path" of everything but reads, since the last call
    std::vector<std::string> take_writes() {
        // seen_ stays where the last call stopped, so a write is listed once. The body of the
        // latest write is left in written, which keeps its old value if there was none.
        std::vector<std::string> writes;
        const auto seen = http.seen();
        for (; seen_ < seen.size(); ++seen_) {
            const HttpRequest& request = seen[seen_];
            if (request.method == "GET") continue;
            // Cuts off the base address and puts a space before the path, as in "PUT
            // /lol-perks/v1/pages/77".
            writes.push_back(request.method + request.url.substr(lcu_base_url(connection).size()).insert(0, " "));
            written = parsed(request.body);
        }
        return writes;
    }

    static constexpr std::string_view players_page =
        R"({"id":5,"name":"Mine","isEditable":true,"primaryStyleId":8000,"subStyleId":8400,"selectedPerkIds":[8005]})";
    // Mixes a number as text with values that can't be perks. 0, -1 and 8.5 are dropped, which
    // leaves [8005,9111].
    const Json runes = parsed(R"({"recommendedSetup":{"runes":{"import_client_data":
        {"selectedPerkIds":["8005",0,9111,-1,8.5],"primaryStyleId":8000,"subStyleId":8400}}}})");
    // Rows and ids are matched by place, so the quantity "3" belongs to the first id, 3040. 0 and
    // "none" aren't items.
    const Json items = parsed(R"({"championId":103,"championKey":"Ahri","recommendedBuild":{
        "core_build":{"ids":["3040",0,"none",3020],"items":[{"quantity":"3"}]}}})");
    Json written;

private:
    test::MatchDataFolder data_;
    std::size_t seen_ = 0;
};

TEST_F(BuildPlanWrites, RunesReplaceOnlyThePageThatThePlayerLeftAsItWas) {
    // The new id has to be one that the page list didn't have yet.
    accept("POST", pages, R"({"id":77})");
    Json result = apply_rune_page(link, scope, runes);
    EXPECT_EQ(result["success"], true) << result.to_text();
    EXPECT_EQ(result["action"], "create");
    EXPECT_EQ(result["pageId"], 77);
    EXPECT_THAT(take_writes(), testing::ElementsAre("POST /lol-perks/v1/pages"));
    EXPECT_EQ(written["selectedPerkIds"], parsed("[8005,9111]"));
    EXPECT_EQ(written["name"], "Tarnivel 当前符文");

    // The client now lists the page just created. Its id and content match what was remembered, so
    // it may be updated.
    Json ours = written;
    ours.set("id", 77);
    ours.set("tooltip", "kept");
    answer(pages, Json::array({parsed(players_page), ours}).to_text());
    accept("PUT", "/lol-perks/v1/pages/77", "");
    result = apply_rune_page(link, scope, runes);
    EXPECT_EQ(result["action"], "update") << result.to_text();
    EXPECT_EQ(result["pageId"], 77);
    EXPECT_THAT(take_writes(), testing::ElementsAre("PUT /lol-perks/v1/pages/77"));
    // The update starts from the client's own page, so fields the plan knows nothing of are kept.
    EXPECT_EQ(written["tooltip"], "kept");

    // Renamed, the page counts as the player's even though its id is still the remembered one. A
    // new page would be needed, and there is no room for it.
    ours.set("name", "My own now");
    answer(pages, Json::array({parsed(players_page), ours}).to_text());
    answer(inventory, R"({"canAddCustomPage":false})");
    EXPECT_EQ(apply_rune_page(link, scope, runes), parsed(R"({"success":false,"error":"rune_page_limit_reached"})"));
    EXPECT_THAT(take_writes(), testing::IsEmpty());
}

TEST_F(BuildPlanWrites, RunesOfAnUnsureClientAreNotRemembered) {
    // The client said there was room and then refused. Its message is turned into the same error
    // as a full inventory.
    accept("POST", pages, R"({"message":"Max pages reached"})", 400);
    Json result = apply_rune_page(link, scope, runes);
    EXPECT_EQ(result["error"], "rune_page_limit_reached");
    EXPECT_TRUE(result["pageId"].is_null());

    // A page with id 5 was there before, so the answer can't be about a new one. Remembering it
    // would let a later update overwrite the player's page.
    accept("POST", pages, R"({"id":5})");  // the player's own
    EXPECT_EQ(apply_rune_page(link, scope, runes)["error"], "rune_page_ownership_unavailable");
    const fs::path record = owned_rune_page_path(app_data_dir().value(), "p-1");
    EXPECT_TRUE(fs::is_empty(record.parent_path()));

    // Clears the two attempts above, so that the check below sees only what follows.
    take_writes();
    // A folder in place of the file makes reading fail, which is different from a file with bad
    // content.
    fs::create_directory(record);
    EXPECT_EQ(apply_rune_page(link, scope, runes)["error"], "rune_page_ownership_unavailable");
    EXPECT_THAT(take_writes(), testing::IsEmpty()) << "a record that can't be read now may be fine later";
}

TEST_F(BuildPlanWrites, RunesGetANewPageWhereTheirRecordIsDamaged) {
    const fs::path record = owned_rune_page_path(app_data_dir().value(), "p-1");
    // Empty, cut off, with wrong types, without a loadout, and not an object. Each can be read but
    // says nothing of use, so a new page is made and the record is written afresh.
    for (const char* damaged : {"", R"({"id":77,"loa)", R"({"id":"77","loadout":[]})", R"({"id":77})", "[]"}) {
        ASSERT_TRUE(replace_file(record, damaged));
        accept("POST", pages, R"({"id":77})");
        const Json result = apply_rune_page(link, scope, runes);
        EXPECT_EQ(result["success"], true) << damaged << result.to_text();
        EXPECT_EQ(result["action"], "create") << damaged;
        // value() is about reading the file, value_or about whether it held a page; without one
        // the id wouldn't be 77.
        EXPECT_EQ(load_owned_rune_page(record).value().value_or(OwnedPerkPage()).id, 77) << damaged;
    }
}

TEST_F(BuildPlanWrites, RunesOfAFullDiskStayOutOfTheClient) {
    // The client would agree. The error has to come from the disk before anything is sent, or a
    // page would be left that nobody remembers making.
    accept("POST", pages, R"({"id":77})");
    const test::FullDisk disk;
    EXPECT_EQ(apply_rune_page(link, scope, runes)["error"], "rune_page_ownership_unavailable");
    EXPECT_THAT(take_writes(), testing::IsEmpty());
}

TEST_F(BuildPlanWrites, RunesStopWhenAnotherAccountSignsIn) {
    // Stops the work after the account was read and before anything is written.
    http.hold(address(inventory));
    // Another thread is needed because apply_rune_page blocks this one. The account changes first
    // and the held answer is released last; the other way round, the work could finish for the old
    // account.
    std::jthread other([&] {
        EXPECT_TRUE(http.wait_for(address(inventory)));
        answer(resource::current_summoner, R"({"puuid":"p-2"})");
        answer(inventory, R"({"canAddCustomPage":true})");
    });
    EXPECT_EQ(apply_rune_page(link, scope, runes)["error"], "rune_page_account_unavailable");
    EXPECT_THAT(take_writes(), testing::IsEmpty());
}

TEST_F(BuildPlanWrites, ItemsLeaveThePlayersSetsAlone) {
    // The second looks like one of the program's by uid and title but isn't, and the third has no
    // uid. All three must come through unchanged and in order.
    const Json mine = parsed(R"([{"uid":"a","title":"A"},{"uid":"tarnivel-x","title":"Tarnivelish"},{"title":"C"}])");
    Json before = mine;
    // These two are the program's: the current set and one under an older name. Both give way to
    // the new one.
    before.push(parsed(R"({"uid":"tarnivel-current-build-v1"})"));
    before.push(parsed(R"({"uid":"dovrane-old","title":"Dovrane Ahri"})"));
    answer(item_sets, Json::object({{"itemSets", before}}).to_text());
    accept("PUT", item_sets, "");
    const fs::path game = folder.path() / "game";
    // An older item file, to be removed once the new one is written.
    ASSERT_TRUE(replace_file(game / "Config/Global/Recommended/!dovrane-0.json", "{}"));
    // Found by its command line, as usual, a client tells no more than its process.
    fs::copy_file(fs::canonical("/bin/cat"), game / "LeagueClientUx.exe");
    // A copy of cat under the client's name gives a real process, whose program path leads to the
    // game folder.
    const ChildProcess client = ChildProcess::start({.path = game / "LeagueClientUx.exe"}).value();
    // The address stays that of the scripted client; only the pid changes.
    LcuConnection by_process = connection;
    by_process.pid = client.process().pid();
    bridge::set_current_lcu_connection(bridge, by_process);

    // The client says yes and keeps the old ones.
    Json result = apply_item_set(link, scope, items);
    // Partial, because the file was written although the client didn't show the new set when read
    // back.
    EXPECT_EQ(result["status"], "partial");
    EXPECT_EQ(result["error"], "item_set_verification_failed");
    EXPECT_THAT(take_writes(), testing::ElementsAre(fmt::format("PUT {}", item_sets)));
    // The player's three and the new one, from the five that were there.
    ASSERT_EQ(written["itemSets"].size(), 4u);
    for (int n = 0; n < 3; ++n) EXPECT_EQ(written["itemSets"][n], mine[n]);
    EXPECT_EQ(written["accountId"], 41);
    const Json blocks = written["itemSets"][3]["blocks"];
    // 3040 is written as 3003 with the quantity 3 of its row. 3020 has no row of its own and gets
    // 1.
    EXPECT_EQ(blocks[0]["items"], parsed(R"([{"id":"3003","count":3},{"id":"3020","count":1}])"));

    const fs::path file = game / "Config/Global/Recommended/!tarnivel-0.json";
    EXPECT_EQ(result["filePath"], file.string());
    EXPECT_EQ(result["removedLegacyFilePaths"].size(), 1u);
    EXPECT_EQ(read_json(file).value()["blocks"], blocks);
    EXPECT_EQ(read_json(file).value()["championKey"], "Ahri");

    // Now the client shows what was sent, so reading back finds the new set. The one from before
    // is replaced, not counted among those preserved.
    answer(item_sets, written.to_text());
    result = apply_item_set(link, scope, items);
    EXPECT_EQ(result["status"], "verified") << result.to_text();
    EXPECT_EQ(result["preservedItemSetCount"], 3);
}

TEST_F(BuildPlanWrites, ItemsAreNotWrittenOverSetsThatNobodySaw) {
    // 100 sets, none of them the program's, leave no room for another.
    Json full = Json::array();
    for (int n = 0; n < 100; ++n) full.push(Json::object({{"uid", n}}));
    // A PUT replaces the whole list. If the sets are missing or null they are unknown, not empty,
    // and writing would delete them.
    for (const auto& [sets, error] : {std::pair<std::string, const char*>("{}", "item_sets_unavailable"),
                                      {R"({"itemSets":null})", "item_sets_unavailable"},
                                      {Json::object({{"itemSets", full}}).to_text(), "item_set_limit_reached"}}) {
        answer(item_sets, sets);
        const Json result = apply_item_set(link, scope, items);
        EXPECT_EQ(result["success"], false);
        EXPECT_EQ(result["error"], error);
    }
    EXPECT_THAT(take_writes(), testing::IsEmpty());
}

TEST(BuildPlan, NamesItemBlocks) {
    // The first block has no items and is dropped, but it still counts for the number in
    // "Recommended 2". The title gets the prefix, since "Tarnivelish" merely begins like it.
    const Json set = build_current_item_set(parsed(R"({"itemSetTitle":"Tarnivelish","itemSetBlocks":[{},{"ids":[1001]},
                                                        {"label":" Late ","items":[{"item_id":3089}]}]})"),
                                            true)
                         .value();
    EXPECT_EQ(set["title"], "Tarnivel Tarnivelish");
    ASSERT_EQ(set["blocks"].size(), 2u);
    EXPECT_EQ(set["blocks"][0]["type"], "Recommended 2");
    EXPECT_EQ(set["blocks"][1]["type"], "Late");
    // 0 isn't an item, so no row is left and there is nothing to build.
    EXPECT_EQ(build_current_item_set(parsed(R"({"itemSetBlocks":[{"ids":[0]}]})"), true).error().text(),
              "item_build_missing_rows");
}

TEST(BuildPlan, PutsFlashWhereThePlayerHasIt) {
    struct Case {
        const char* spells;
        const char* location;
        const char* current;
        std::pair<int, int> expected;
    };
    // Flash is 4. D is the first spell and F the second, in either case of letter. Without a
    // usable location Flash goes where the player has it now, and if that doesn't tell, the plan's
    // order stays. Of [0,"12",7,4] the first two usable ids count. Names stand in for a missing
    // id, but a list with just one id is refused, not filled up from spells.
    for (const Case& c : {Case{R"({"ids":[4,14]})", R"("D")", "null", {4, 14}},
                          {R"({"ids":[4,14]})", R"("f")", "null", {14, 4}},
                          {R"({"ids":[14,4]})", "null", R"({"spell1Id":4,"spell2Id":7})", {4, 14}},
                          {R"({"ids":[14,4]})", "7", R"({"spell1Id":4,"spell2Id":4})", {14, 4}},
                          {R"({"ids":[4,4]})", "null", "null", {4, 4}},
                          {R"({"ids":[0,"12",7,4]})", R"("d")", "null", {12, 7}},
                          {R"({"spells":[{"id":0,"asset_key":" Summoner_Flash"},{"asset_key":"?","name":"Ignite"}]})",
                           R"("d")",
                           "null",
                           {4, 14}},
                          {R"({"ids":[3],"spells":[{"id":4},{"id":14}]})", R"("d")", "null", {0, 0}}}) {
        const auto body = build_summoner_spell_body(
            parsed(fmt::format(R"({{"summoner_spells":{},"spellLocation":{}}})", c.spells, c.location)),
            parsed(c.current));
        // 0 and 0 stand for a refusal, so that it can be listed like the other results.
        const Json found = body.value_or(Json::object({{"spell1Id", 0}, {"spell2Id", 0}}));
        EXPECT_EQ(found["spell1Id"], c.expected.first) << c.spells << c.location;
        EXPECT_EQ(found["spell2Id"], c.expected.second) << c.spells << c.location;
    }
}

TEST_F(BuildPlanWrites, SpellsNeedAChampionSelect) {
    // The plan has Flash second, but the fixture's player has it first, so 4 and 14 are sent.
    const Json plan = parsed(R"({"summoner_spells":{"ids":[14,4]}})");
    accept("PATCH", selection, "");
    EXPECT_EQ(apply_summoner_spells(link, scope, plan),
              parsed(R"({"success":true,"action":"patch","spell1Id":4,"spell2Id":14,"error":null})"));
    take_writes();
    // Without a session there is nothing to change, and this has to be found out before the PATCH,
    // which the client would still accept here.
    answer(resource::champ_select_session, "{}", 404);
    EXPECT_EQ(apply_summoner_spells(link, scope, plan)["error"], "not_in_champ_select");
    EXPECT_THAT(take_writes(), testing::IsEmpty());
}

}
}
