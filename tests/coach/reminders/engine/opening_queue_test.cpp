/*
 * Runs the opening queue through several game times and compares what it says and how long each
 * notice lasts. Each case has one state for all its times, so what was said at 30 s isn't repeated
 * at 31 s. The matchup needs a card; the warding reminder comes without one, but not for a
 * jungler.
 */
#include "coach/reminders/engine/opening_queue.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/engine/state.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(OpeningQueue, SaysEachThingOnceAtItsTime) {
    const Json card = parsed(R"({"starter": "Boots", "matchup": "Beware of Zed", "skills": "Q first"})");
    Json taught = card;
    taught.set("matchupInTeachingQueue", true);
    struct Case {
        const char* name;
        // A reference, so the cards must outlive the table of cases.
        const Json& card;
        std::string_view role;
        bool is_dead;
        std::vector<double> times;
        std::vector<std::string> told;
    };
    const Json no_card;
    // A notice lasts until its window closes, however late it is said. The matchup's runs from 30
    // to 45 s, so 44.5 s leaves 500 ms; the warding's runs from 140 to 155 s, so 154 s leaves 1000
    // ms.
    const Case cases[] = {
        {"both", card, "MID", false, {29.9, 30, 31, 140, 141}, {"matchup 15000", "warding 15000"}},
        {"late, but not too late", card, "MID", false, {44.5, 154}, {"matchup 500", "warding 1000"}},
        {"too late", card, "MID", false, {46, 155}, {}},
        {"nobody wards for a jungler", card, "JUNGLE", false, {30, 140}, {"matchup 15000"}},
        {"a dead player has no time", card, "MID", true, {32, 140}, {}},
        {"a lesson says it", taught, "MID", false, {30}, {}},
        {"without a card", no_card, "MID", false, {30, 140}, {"warding 15000"}},
    };
    for (const Case& c : cases) {
        ReminderEngineState state;
        const LiveMatch match;
        const Json none;
        const LivePlayer player{.dead = c.is_dead};
        std::vector<std::string> told;
        for (const double time : c.times) {
            const ReminderPass pass{.match = match,
                                    .evidence = none,
                                    .objective_cycles = none,
                                    .rules = none,
                                    .role = match_role_named(c.role),
                                    .game_id = "1",
                                    .now_ms = 1000,
                                    .is_english = true,
                                    .opening = c.card};
            // Both names have seven letters, so one slice of the event key fits either. Taking off
            // the pass's now_ms of 1000 leaves the remaining life.
            for (const Json& notice : run_opening_queue(state, pass, {player, "ORDER", time}))
                told.push_back(fmt::format("{} {}", notice["eventKey"].as_text().value().substr(7, 7),
                                           notice["expiresAtMs"].as_u64().value() - 1000));
        }
        EXPECT_EQ(told, c.told) << c.name;
    }
}

}
}
