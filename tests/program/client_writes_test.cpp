/*
 * Runs the program against a scripted League client and checks every write that reaches it, along
 * with the answer the page gets. A test first sets what the client holds, then applies runes or
 * items by command or by a click, and compares the writes recorded since the last look. The
 * fixture goes on only when the program reports the client as ready, because commands before that
 * would have nobody to write to. The last test holds back an answer from the client while the
 * account changes.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

// A page has runes and items written into the League client, or asks it for ranks, and what the client gets and keeps.
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

constexpr std::string_view pages = "/lol-perks/v1/pages", inventory = "/lol-perks/v1/inventory",
                           item_sets = "/lol-item-sets/v1/item-sets/31/sets";

struct WritingIntoTheClient : testing::Test {
    // The members have already started the program when this body runs, so the lockfile appears
    // while the program is running. The diagnostic is asked again at each poll, and its answer is
    // read from window.seen once it has come.
    WritingIntoTheClient() {
        client.write_lockfile();
        program.wait_for("main_ready");
        program.wait_until("main",
                           "tarnivel.invoke('runtime_get_lcu_diagnostic').then((v) => window.seen = v), "
                           "window.seen?.status === 'ready'");
    }

    Json apply(std::string_view command, const Json& payload) {
        return program.invoke("main", command, Json::object({{"payload", payload}}));
    }
    // "PUT /path" of what was written since the last call; the last one's content stays in `written`.
    std::vector<std::string> take_writes() {
        // Every call goes on where the last one stopped, so a test sees only what its latest step
        // wrote. Reads are passed over but still counted as seen.
        std::vector<std::string> writes;
        const auto seen = client.seen();
        for (; seen_ < seen.size(); ++seen_) {
            const auto parts = split(seen[seen_], ' ');
            if (parts.size() < 2 || !one_of(parts[0], {"PUT", "POST", "PATCH", "DELETE"})) continue;
            writes.push_back(fmt::format("{} {}", parts[0], parts[1]));
            // The content is what follows the method, the path and one space: for "PUT /a {}" it
            // starts at 7. Without content the text "PUT /a" is 6 long, and the smaller of 7 and 6
            // keeps substr within it.
            written = parsed(seen[seen_].substr(std::min(writes.back().size() + 1, seen[seen_].size())));
        }
        return writes;
    }

    Profile profile;
    Display display;
    ScriptedLeagueClient client{{.name = "LeagueClient.exe"}};  // its folder is where its lockfile lies
    ScriptedBackend backend;
    // Must stay below the profile and the display, which start() uses, since members are built in
    // the order they are declared. Client and backend stand above it too, so they are there before
    // the program starts and outlive it.
    StartedProgram program = start();
    Json written;

private:
    StartedProgram start() {
        profile.store_settings(parsed(R"({"authSession":{"token":"t"},"clientLocale":"en-US"})"));
        return {profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}}};
    }

    std::size_t seen_ = 0;
};

TEST_F(WritingIntoTheClient, RunesReplaceNoPageButTheProgramsOwn) {
    const Json players = parsed(R"({"id":5,"name":"Mine","isEditable":true,"primaryStyleId":8000,"subStyleId":8400,
                                    "selectedPerkIds":[8005]})");
    // The perks come as a mix of text, zero and number. "8005" has to be written as a number and
    // the 0 left out, which gives [8005,9111].
    const Json runes = parsed(R"({"recommendedSetup":{"runes":{"import_client_data":{
        "selectedPerkIds":["8005",0,9111],"primaryStyleId":8000,"subStyleId":8400}}}})");
    client.answer(inventory, parsed(R"({"canAddCustomPage":true})"));
    client.keep(pages, Json::array({players}));
    Json result = apply("lcu_apply_perk_page", runes);
    EXPECT_EQ(result["success"], true) << result.to_text();
    EXPECT_EQ(result["pageId"], 77);
    EXPECT_THAT(take_writes(), ElementsAre("POST /lol-perks/v1/pages"));
    EXPECT_EQ(written["selectedPerkIds"], parsed("[8005,9111]"));

    // The same runes again must go into page 77, which the program made a moment ago, and not into
    // a second new page.
    result = apply("lcu_apply_perk_page", runes);
    EXPECT_EQ(result["pageId"], 77) << result.to_text();
    EXPECT_THAT(take_writes(), ElementsAre("PUT /lol-perks/v1/pages/77"));

    // Takes what the program wrote last and gives it another name, as if the player had made the
    // page his own. Neither page is then the program's and no further one may be added, so the
    // only right outcome is an error without a write.
    written.set("name", "My own now");
    client.keep(pages, Json::array({players, written}));
    client.answer(inventory, parsed(R"({"canAddCustomPage":false})"));
    EXPECT_EQ(apply("lcu_apply_perk_page", runes)["error"], "rune_page_limit_reached");
    EXPECT_THAT(take_writes(), IsEmpty());
}

TEST_F(WritingIntoTheClient, ItemsStandBesideThePlayersOwnSets) {
    // One set has no blocks and one has no uid. All three must come back exactly as they were, so
    // the program can't drop or fill in fields that it doesn't know.
    const Json players = parsed(R"([{"uid":"a","title":"A"},{"uid":"b","title":"B","blocks":[]},{"title":"C"}])");
    const Json items =
        parsed(R"({"championId":103,"championKey":"Ahri","recommendedBuild":{"core_build":{"ids":[3020]}}})");
    // An older set of the program's own stands fourth. There must again be four sets afterwards,
    // so it is replaced and not joined by a fifth.
    Json before = players;
    before.push(parsed(R"({"uid":"tarnivel-current-build-v1","title":"Tarnivel"})"));
    client.keep(item_sets, Json::object({{"itemSets", before}}));
    Json result = apply("lcu_apply_item_set", items);
    EXPECT_EQ(result["status"], "verified") << result.to_text();
    EXPECT_THAT(take_writes(), ElementsAre(fmt::format("PUT {}", item_sets)));
    const Json sets = written["itemSets"];
    ASSERT_EQ(sets.size(), 4u);
    for (int n = 0; n < 3; ++n) EXPECT_EQ(sets[n], players[n]);
    EXPECT_EQ(sets[3]["uid"], "tarnivel-current-build-v1");
    // The build gives the item as the number 3020, but the set must hold it as text.
    EXPECT_EQ(sets[3]["blocks"][0]["items"][0]["id"], "3020");
    // The same blocks must also lie in a file in the client's folder.
    const auto file = read_json(client.folder() / "Config/Global/Recommended/!tarnivel-0.json");
    ASSERT_TRUE(file);
    EXPECT_EQ((*file)["blocks"], sets[3]["blocks"]);

    // Now the client answers without any list. A write carries the whole list, so writing without
    // knowing the player's sets would lose them; the command has to fail and leave the client
    // alone.
    client.answer(item_sets, Json::object());
    result = apply("lcu_apply_item_set", items);
    EXPECT_EQ(result["success"], false) << result.to_text();
    EXPECT_THAT(take_writes(), IsEmpty());
}

TEST_F(WritingIntoTheClient, OneClickInChampionSelectSetsAllThatTheBackendRecommends) {
    backend.answer("GET /api/champions/ranked/by-hero/Ahri", parsed(R"({"entry":{"builds":[{
        "recommended_setup":{"runes":{"import_client_data":{"selectedPerkIds":[8112],"primaryStyleId":8100,
                                                            "subStyleId":8200}},
                             "summoner_spells":{"ids":[4,14]}},
        "recommended_build":{"core_build":{"ids":[3020]}}}]}})"));
    client.answer(inventory, parsed(R"({"canAddCustomPage":true})"));
    client.keep(pages, Json::array());
    client.keep(item_sets, parsed(R"({"itemSets":[]})"));
    // The current spells are 4 and 7 and the recommended ones 4 and 14, so there is a change to
    // send.
    client.keep("/lol-champ-select/v1/session/my-selection", parsed(R"({"spell1Id":4,"spell2Id":7})"));
    client.update(resource::gameflow_phase, "ChampSelect");
    client.update(resource::champ_select_session, story_draft());

    program.wait_until("main", "document.querySelector('.build .button') !== null");
    program.evaluate("main", "document.querySelector('.build .button').click(), true");
    // Joins the outcome of each step into one line. With no steps yet it is an empty string, which
    // counts as false, so the wait goes on.
    const Json results = program.wait_until("main",
                                            "[...document.querySelectorAll('.build [role=status] > *')].map((step) => "
                                            "step.lastChild.textContent).join(' ')");
    EXPECT_EQ(results, "Runes: Done. Items: Done. Summoner spells: Done.");
    // One click gives exactly these three writes, in this order: runes, items, spells.
    EXPECT_THAT(take_writes(), ElementsAre("POST /lol-perks/v1/pages", fmt::format("PUT {}", item_sets),
                                           "PATCH /lol-champ-select/v1/session/my-selection"));
}

TEST_F(WritingIntoTheClient, ARankThatComesTooLateIsNobodys) {
    // Set in the test's own process, so that the database opened at the end is the one in the
    // program's data folder.
    const Variable appdata("APPDATA", profile.data_folder().parent_path().string());
    const std::string ranked = resource::ranked_stats_of("p-1");
    // The client keeps this request waiting until the answer is given further down, which leaves
    // time to change the account in between.
    client.hold(ranked);
    // Counted before asking, as the program may have requested these ranks already on its own.
    const auto asked = client.times_seen("GET " + ranked);
    program.evaluate("main",
                     "tarnivel.invoke('player_profile_get_ranked_stats', {expectedPuuid: 'p-1'}).then("
                     "(value) => (window.rank = value), (error) => (window.rank = String(error))), true");
    // The request must have reached the client before the account changes; otherwise the program
    // could refuse without ever asking, and no late answer would be tested.
    ASSERT_TRUE(client.wait_for("GET " + ranked, asked + 1));
    client.update(resource::current_summoner, parsed(R"({"puuid":"p-2","gameName":"Other","tagLine":"EUW"})"));
    // Asks until the program itself says that the account has changed. Only then is the old answer
    // let go, so it surely comes too late.
    program.wait_until("main",
                       "tarnivel.invoke('player_profile_get_ranked_stats', {expectedPuuid: 'p-1'}).catch("
                       "(error) => (window.now = String(error))), window.now?.includes('changed')");
    client.answer(ranked, parsed(R"({"queues":[{"queueType":"RANKED_SOLO_5x5","tier":"GOLD"}]})"));
    EXPECT_EQ(program.wait_until("main", "window.rank"), "ranked_account_changed");
    // The late ranks may not be stored either, under whichever account.
    const auto rows = match_store::open_match_data_hub_read_only()->value(
        "SELECT count(*) FROM last_connected_accounts WHERE ranked_json IS NOT NULL");
    EXPECT_EQ(rows.value(), SqlValue(std::int64_t{0}));
}

}
}
