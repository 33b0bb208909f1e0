/*
 * Checks the local record of augment offers, from a look at the screen to the conclusion about
 * what the player took. see() passes a panel through the recorder, which groups looks into
 * episodes and writes them to an SQLite file in background tasks. taken() then reconciles that
 * file with the augments of the finished match, and rows() reads the outcome with plain SQL. Some
 * tests damage, block or alter the file between looks to see that recording goes on.
 */
#include "services/mayhem/ledger/choice_ledger.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/store/sqlite.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/mayhem/session_generation.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

using testing::ElementsAre;
using Cards = std::vector<std::optional<std::int64_t>>;

struct MayhemLedger : testing::Test {
    // The account, the token and a running match must be in place before the first look. The
    // recorder is already built by then, since members come before this body, so it has to read
    // them when it is used.
    MayhemLedger() {
        settings::set_current_user_scope("person");
        settings::set_current_account_puuid("me");
        around.settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        bridge::set_gameflow_phase(around.bridge, "InProgress", "ws");
        bridge::set_gameflow_session(around.bridge,
                                     parsed(R"({"gameData":{"gameId":7001,"queue":{"id":2400},"gameMode":"KIWI"}})"));
    }
    ~MayhemLedger() override {
        // Tasks may still be writing under this account, so they are stopped before the scope is
        // cleared. The scope is global and would otherwise leak into the next test.
        around.tasks.stop_all();
        settings::set_current_user_scope("");
        settings::set_current_account_puuid("");
    }

    // A look at the screen, all that it leads to included
    void see(const Cards& ids, bool with_advice = false) {
        Json cards = Json::array(), entries = Json::array();
        for (const auto& id : ids) {
            // Read before the push, the size is the index of the card about to be added.
            const std::size_t place = cards.size();
            // A card without an id was seen but not recognised: it keeps its slot, with matchedId
            // null, and gets no advice.
            if (id) entries.push(Json::object({{"id", *id}, {"grade", "A"}}));
            cards.push(Json::object({{"slotIndex", place}, {"text", "card"}, {"matchedId", id}}));
        }
        // No cards at all means a hidden panel, which is how the tests end an offer.
        const Json panel = Json::object({{"panelStatus", ids.empty() ? "hidden" : "visible"}, {"slots", cards}});
        set_mayhem_ocr_panel(around.bridge, panel);
        const auto observation = recorder.observe_offer(!ids.empty(), 3, recognised_offer_slots(panel));
        recorder.record_sighting(observation);
        // Advice uses the same observation as the bare look, so both land in the same episode.
        if (with_advice) recorder.record_choice(observation, Json::object({{"recommendations", entries}}), entries);
        // Writing happens in tasks; without this wait a query could run before the rows are there.
        around.wait_until([&] { return around.tasks.running().empty(); });
    }

    std::vector<std::string> rows(std::string_view query) const {
        // A connection of its own shows just what has really been committed to the file.
        auto database = Database::open(file, {.read_only = true}).value();
        std::vector<std::string> found;
        database
            .each(query, {},
                  [&](const SqlRow& row) {
                      found.push_back(row.text(0).value_or("null"));
                      return true;
                  })
            .value();
        return found;
    }
    // What the match says the player took, and how sure that is
    std::vector<std::string> taken(std::vector<std::int64_t> augments) const {
        // The hash has to be built from the same user and account as during the looks, or the rows
        // of this match would not be found.
        const std::string scope =
            settings::account_scope_hash(settings::current_user_scope_key(), settings::current_account_key());
        ChoiceLedger(file).reconcile_choices({scope, 7001, augments, settings::account_binding_generation()}).value();
        return rows(R"(SELECT COALESCE(json_extract(payload,'$.selected_augment_id'),'-') || ' ' ||
            json_extract(payload,'$.selection_status') || ' ' || json_extract(payload,'$.match_record_status')
            FROM choices ORDER BY episode)");
    }

    // The order matters: the context points into the scripted surroundings, and the recorder works
    // with the context.
    lcu::ScriptedLink around;
    const bridge::ServiceContext context = around.context();
    MayhemChoiceRecorder recorder{context};
    const std::filesystem::path file =
        around.folder.path() / "roaming" / "com.tarnivel.desktop.beta" / "mayhem_choice_history_v1.sqlite3";
};

TEST_F(MayhemLedger, WritesEachLookAtAnOfferOnce) {
    // The second look is the same and adds no row. Reading 13 in the open slot adds a revision to
    // episode 1, the same cards after a hidden panel begin episode 2, and 14 in place of 13 begins
    // episode 3.
    see({11, 12, {}});
    see({11, 12, {}});
    see({11, 12, 13});
    see({});
    see({11, 12, 13});
    see({11, 12, 14});
    EXPECT_THAT(rows("SELECT episode || ':' || COALESCE(slot2,'-') FROM sightings ORDER BY revision"),
                ElementsAre("1:-", "1:13", "2:13", "3:14"));
    // Appending an empty string turns the number into text, which is what rows() collects.
    EXPECT_THAT(rows("SELECT recognized_complete || '' FROM choices ORDER BY episode"), ElementsAre("1", "1", "1"));
}

TEST_F(MayhemLedger, AFileThatCannotBeWrittenIsLeftAloneForAWhile) {
    const test::CapturedLog log;
    std::filesystem::create_directories(file);  // a folder is no database
    // The first failure is logged and starts a pause, so the other four looks neither try again
    // nor fill the log.
    for (int i = 0; i < 5; ++i) see({11, 12, 13});
    EXPECT_EQ(log.count("local sighting record unavailable"), 1);
    std::filesystem::remove(file);
    // Five seconds end the pause. The same cards are written now, so a look that failed doesn't
    // count as already recorded.
    around.clock.advance(5s);
    see({11, 12, 13});
    EXPECT_THAT(rows("SELECT slot2 || '' FROM sightings"), ElementsAre("13"));
}

TEST_F(MayhemLedger, GoesOnInANewFileWhenTheOldOneIsDamaged) {
    see({11, 12, 13});
    const std::string damaged(4096, 'x');
    // These bytes are no SQLite file, so the next look has to move them aside and start a new
    // database holding just that look.
    replace_file(file, damaged).value();
    see({11, 12, 14});
    EXPECT_THAT(rows("SELECT slot2 || '' FROM sightings"), ElementsAre("14"));
    const std::filesystem::directory_iterator entries(file.parent_path());
    EXPECT_TRUE(std::any_of(begin(entries), end(entries), [&](const auto& entry) {
        return entry.path().string().starts_with(file.string() + ".damaged-") && read_file(entry.path()) == damaged;
    })) << "somebody may be able to save something of it";
}

TEST_F(MayhemLedger, AdviceReplacesTheBareLook) {
    // The bare look and the advice leave one choice row between them, with three recommendations
    // and grade A on the first card.
    see({11, 12, 13}, true);
    EXPECT_THAT(rows("SELECT json_extract(payload,'$.recommendation_count') || json_extract(payload,"
                     "'$.cards[0].grade') FROM choices"),
                ElementsAre("3A"));
}

TEST_F(MayhemLedger, ConcludesWhatWasTaken) {
    see({1001, 1002, 1003});
    see({});
    see({1004, 1005, 1006});
    // 1002 occurs only in the first offer and 1006 only in the second, so both are sure. 9 was
    // never offered, so offers must be missing and even 1002 is no longer believed. 1001 and 1002
    // come from one offer, which allows a single pick. Each call replaces the conclusions of the
    // one before.
    EXPECT_THAT(taken({1002, 1006}), ElementsAre("1002 confirmed complete", "1006 confirmed complete"));
    EXPECT_THAT(taken({1002, 9}), ElementsAre("- unknown incomplete", "- unknown incomplete"));
    EXPECT_THAT(taken({1001, 1002}), ElementsAre("- unknown unknown", "- unknown unknown"));
}

TEST_F(MayhemLedger, ConcludesNothingThatCouldBeOtherwise) {
    see({1001, 1002, 1003});
    see({});
    see({1001, 1005, 1006});
    // 1001 was in both offers, so it can't be assigned to either. 1002 was only in the first;
    // nothing of the second was taken, which leaves that one complete but unknown.
    EXPECT_THAT(taken({1001}), ElementsAre("- unknown unknown", "- unknown unknown"));
    EXPECT_THAT(taken({1002}), ElementsAre("1002 confirmed complete", "- unknown complete"));
    see({});
    // The unread card could be anything, so the match as a whole is incomplete and the first offer
    // loses its confirmation too.
    see({1007, {}, 1008});
    EXPECT_THAT(taken({1002}), ElementsAre("- unknown incomplete", "- unknown incomplete", "- unknown incomplete"));
}

TEST_F(MayhemLedger, TakesFilesOfEarlierReleases) {
    see({11, 12, 13});
    {
        // The block closes this connection before the ledger uses the file again.
        auto database = Database::open(file).value();
        database.run_script("ALTER TABLE sightings DROP COLUMN slot3").value();
    }
    EXPECT_THAT(taken({12}), ElementsAre("12 confirmed complete"));
    // Reconciling worked without the column, and this write brings it back. Both rows have it
    // empty, the old one and the new one with its three cards.
    see({11, 12, 14});
    EXPECT_THAT(rows("SELECT COALESCE(slot3,'-') FROM sightings"), ElementsAre("-", "-"));
    EXPECT_THAT(rows("SELECT json_extract(payload,'$.selection_status') FROM choices WHERE episode=1"),
                ElementsAre("unconfirmed"))
        << "a new look undoes what was concluded";
}

}
}
