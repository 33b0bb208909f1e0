/*
 * Asks for stored matches while there is no client to reach. Lists must still come with a usable
 * page and size, and a match that can't be fetched must give an ordinary answer.
 */
#include "commands/matches/local_matches_commands.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/local_matches.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

// Without a League client and without credentials
struct LocalMatchesCommands : test::CommandTest {
    LocalMatchesCommands() {
        application.managed().manage(
            std::make_shared<lcu::ClientLink>(context, std::make_unique<test::ScriptedHttp>()));
        // LocalMatches is built from the managed ClientLink, so the link has to be managed before
        // it.
        application.managed().manage(
            std::make_shared<match_history::LocalMatches>(application.managed().get<lcu::ClientLink>()));
        add_local_matches_commands(registry);
    }
    test::MatchDataFolder data;
};

TEST_F(LocalMatchesCommands, APageIsNeverTooLarge) {
    // A page is at least 1 and a size is kept within 1 to 100, with 1 and 20 where nothing usable
    // is given: 500 becomes 100 and 0 becomes 1. Numbers sent as text are ignored. A pageSize that
    // is present hides page_size even when it is unusable, so "30" beside 30 gives 20.
    for (const auto& [payload, page, size] :
         {std::tuple("{}", 1, 20), std::tuple(R"({"page":0,"pageSize":500})", 1, 100),
          std::tuple(R"({"page":3,"pageSize":0})", 3, 1), std::tuple(R"({"page":-1,"page_size":30})", 1, 30),
          std::tuple(R"({"page":"2","pageSize":"30","page_size":30})", 1, 20), std::tuple("null", 1, 20)}) {
        const Json list =
            parsed(call("player_inspector_get_local_matches", fmt::format(R"({{"payload":{}}})", payload)));
        EXPECT_EQ(list["page"], page) << payload;
        EXPECT_EQ(list["pageSize"], size) << payload;
        EXPECT_EQ(list["syncStatus"], "offline-no-account");
    }
}

TEST_F(LocalMatchesCommands, AMatchThatCannotBeHadIsAnAnswer) {
    for (const char* command : {"player_inspector_load_game", "player_inspector_fetch_match_detail"}) {
        EXPECT_EQ(call(command, R"({"request":{}})"), "player-inspector:load-game: missing gameId");
        // Here the id may be text. Only a missing id is refused; a source that can't be reached is
        // told in the answer.
        EXPECT_EQ(call(command, R"({"request":{"gameId":"7"}})"),
                  R"({"error":"match detail source unavailable","success":false})");
    }
}

}
}
