/*
 * Checks how finished matches settle the augment choices that are still open. The first test feeds
 * match details straight to the parser, which returns the player's augments or nothing when any
 * detail is in doubt. The fixture then fills a ledger with one open offer for each of two games,
 * lets the reconciler ask a scripted client about them, and looks at which games stay open. The
 * account that is signed in is global state, and one test changes it midway.
 */
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "services/mayhem/lcu_mayhem_history.hpp"
#include "services/mayhem/lcu_mayhem_reconcile_runtime.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_link/scripted_player.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

using testing::ElementsAre;

// The player's changes are merged into the first participant, p-1, and the others into the match
// itself, so a case lists only what differs from a plain match.
Json mayhem_match(std::string_view player, std::string_view changes = "{}") {
    Json match = parsed(R"({"gameId":7,"queueId":2400,"participants":[{"puuid":"p-1"},{"puuid":"p-2"}]})");
    match.member("participants").item(0) = changed(match["participants"][0], player);
    return changed(std::move(match), changes);
}

TEST(MayhemHistory, BelievesOnlyDetailsThatAreSure) {
    // Ids may be numbers or numeric text, and 0 marks an empty slot, so this gives 101 and 102.
    // The slot form must name all six slots, empty ones included, to count by itself.
    constexpr std::string_view listed = R"({"augmentIds":[101,"102",0]})";
    constexpr std::string_view in_slots = R"({"stats":{"playerAugment1":101,"playerAugment2":102,"playerAugment3":0,
        "playerAugment4":0,"playerAugment5":0,"playerAugment6":0}})";
    struct Case {
        const char* name;
        std::string_view player, match;
        std::vector<std::int64_t> augments;
    };
    // An empty result means that the match is not believed. Two sources must agree, and a
    // repeated, malformed or seventh id spoils the whole list. The queue id outranks the mode,
    // which counts, in any case, only where the queue is null. A gameId given as text is not the
    // number 7.
    const Case cases[] = {
        {"listed", listed, "{}", {101, 102}},
        {"in slots", in_slots, "{}", {101, 102}},
        {"a slot is missing", R"({"playerAugment1":101})", "{}", {}},
        {"both, and equal", R"({"augmentIds":[101],"playerAugment1":101})", "{}", {101}},
        {"both, and different", R"({"augmentIds":[101],"playerAugment1":102})", "{}", {}},
        {"two lists", R"({"augmentIds":[101],"stats":{"augmentIds":[102]}})", "{}", {}},
        {"twice the same", R"({"augmentIds":[101,101]})", "{}", {}},
        {"not an id", R"({"augmentIds":["12a"]})", "{}", {}},
        {"too many", R"({"augmentIds":[1,2,3,4,5,6,7]})", "{}", {}},
        {"another queue", listed, R"({"queueId":450,"gameMode":"KIWI"})", {}},
        {"only the mode", listed, R"({"queueId":null,"gameMode":"kiwi"})", {101, 102}},
        {"another match", listed, R"({"gameId":"7"})", {}},
        {"an identity that names another",
         listed,
         R"({"participantIdentities":[{"participantId":2,"player":{"puuid":"p-1"}}]})",
         {}},
    };
    // The blanks around the player's id are deliberate: they must not keep it from matching.
    for (const Case& c : cases)
        EXPECT_EQ(mayhem_history_augments(mayhem_match(c.player, c.match), 7, " p-1 "), c.augments) << c.name;
}

struct MayhemChoices : testing::Test {
    MayhemChoices() {
        // The account comes first, because the offers stored below take their identity from it.
        settings::set_current_user_scope("person");
        settings::set_current_account_puuid("p-1");
        // Only game 7 gets an answer; the client knows nothing of game 6.
        player.http.answer(player.address(lcu::resource::game_detail(7)), mayhem_match(R"({"augmentIds":[101]})"));
        for (const std::int64_t game : {6, 7}) {
            const MayhemOfferObservation offer{
                .slots = {101, 102, 103},
                .identity = {.match = {settings::current_user_scope_key(), settings::current_account_key()},
                             .game_id = game},
                .session = "s",
                .episode = 1,
                .revision = 1};
            ledger
                .store(ChoiceLedger::Kind::choice, offer, parsed(R"({"completeness":"complete","cards":[
                {"slot":0,"augment_id":101},{"slot":1,"augment_id":102},{"slot":2,"augment_id":103}]})"))
                .value();
        }
    }
    ~MayhemChoices() override {
        settings::set_current_user_scope("");
        settings::set_current_account_puuid("");
    }
    std::vector<std::int64_t> open_matches() const {
        // The scope is worked out from the fixed names and not from whoever is signed in, so the
        // rows of p-1 are still found after p-2 has taken over.
        const std::int64_t games[] = {6, 7};
        return ledger
            .list_games_with_pending_choices(
                settings::account_scope_hash(settings::user_scope_key_for_identity("person"),
                                             settings::account_key_for_puuid("p-1")),
                games)
            .value();
    }
    void reconcile() { schedule_mayhem_reconcile(player.link, {{"p-1", player.connection}, {6, 7}}, ledger); }

    test::ScriptedPlayer player;
    // Declared after the player, whose folder holds the file.
    const ChoiceLedger ledger{player.folder.path() / "choices.sqlite3"};
};

TEST_F(MayhemChoices, AreConfirmedByTheFinishedMatch) {
    reconcile();
    // The match reports 101, which is one of the three cards stored for game 7, so that choice is
    // settled.
    player.news();
    EXPECT_THAT(open_matches(), ElementsAre(6)) << "the client doesn't know the other";
}

TEST_F(MayhemChoices, StayOpenWhenSomebodyElseSignsIn) {
    const std::string detail = player.address(lcu::resource::game_detail(7));
    // Holding the answer keeps the question under way while the account changes. Waiting for it
    // first makes sure that it was really asked for p-1.
    player.http.hold(detail);
    reconcile();
    ASSERT_TRUE(player.http.wait_for(detail));
    settings::set_current_account_puuid("p-2");
    // This answer would have confirmed game 7. It arrives after p-2 signed in, so it must be
    // dropped and both games stay open.
    player.http.answer(detail, mayhem_match(R"({"augmentIds":[101]})"));
    player.news();
    EXPECT_THAT(open_matches(), ElementsAre(6, 7));
}

}
}
