/*
 * Starts the program on settings that hold a reminder library under an older or a newer key,
 * changes a preference in each of two starts, and reads the file again. A library that can be
 * taken over is written under coachReminderLibraryV3 and counts on from its revision; one that
 * can't is refused with a reason. In both cases the entry it came from stays untouched.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "support/program/started_program.hpp"
#include "support/stored_reminders.hpp"

// What becomes of the reminders that a player has written when he gets another version of the program.
namespace tarnivel::test {
namespace {

// One deck with one rule at revision 4; changes brings the members in which the versions differ.
Json stored_library(std::string_view changes) {
    Json library =
        parsed(R"({"revision": 4, "executionEpoch": 2, "looseRules": [], "decks": [{"id": "A", "name": "A"}]})");
    library.member("decks").item(0).set("rules", Json::array({stored_rule()}));
    return changed(std::move(library), changes);
}

// It counts as a change of the library. Gives "ok", or why it was refused.
std::string choose_density(StartedProgram& program, std::string_view density) {
    // The outcome is cleared first and set by either branch of then, so a refusal arrives as text
    // instead of leaving the wait without an answer.
    program.evaluate("main", fmt::format("window.outcome = null; "
                                         "tarnivel.invoke('settings_update_reminder_preferences', {{payload: "
                                         "{{reminderDensity: '{}'}}}}).then(() => (window.outcome = 'ok'), "
                                         "error => (window.outcome = String(error?.message ?? error))); true",
                                         density));
    return std::string(text_of(program.wait_until("main", "window.outcome")));
}

TEST(ReminderLibrary, IsTakenAlongFromVersionToVersion) {
    struct Case {
        const char *key, *members, *outcome;
        std::uint64_t revision;  // after two starts with a change each; 0: it stays as it is
    };
    // The first ends at revision 6: 4 plus one for each of the two starts. The second is refused,
    // so no new library is written and its missing revision reads as 0.
    const Case cases[] = {
        {"coachReminderLibraryV1", R"({"schemaVersion": "coach_reminder_library_v1", "appliedDeckId": "A"})", "ok", 6},
        {"coachReminderLibraryV4", R"({"schemaVersion": "coach_reminder_library_v5", "appliedDeckIds": ["A"]})",
         "invalid_reminder_library", 0},
    };
    for (const Case& c : cases) {
        Profile profile;
        const Display display;
        const fs::path file = profile.data_folder() / "settings.json";
        const Json library = stored_library(c.members);
        fs::create_directories(profile.data_folder());
        replace_json(file, Json::object({{c.key, library}})).value();
        // Two different values, so the second start changes something too.
        for (const char* density : {"quiet", "detailed"}) {
            StartedProgram program(profile, display);
            program.wait_for("main_ready");
            EXPECT_EQ(choose_density(program, density), c.outcome) << c.key;
        }
        const Json written = read_json(file).value(), &newest = written["coachReminderLibraryV3"];
        EXPECT_EQ(written[c.key], library) << c.key;
        EXPECT_EQ(newest["revision"].as_u64().value_or(0), c.revision) << c.key;
        EXPECT_EQ(newest["decks"], c.revision ? library["decks"] : Json()) << c.key;
    }
}

}
}
