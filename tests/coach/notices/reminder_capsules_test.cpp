/*
 * Checks a store of timed capsules, which are built out of notices and read back by game and time.
 * ids() strings their one-letter ids together in the order of the document, so one comparison
 * covers both what was kept and how it is sorted.
 */
#include "coach/notices/reminder_capsules.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {
namespace {

Json notice(std::string_view id, std::uint64_t expires_at_ms) {
    return Json::object({{"capsule", Json::object({{"id", id}, {"ruleId", id}, {"expiresAtMs", expires_at_ms}})}});
}

std::string ids(const Json& document) {
    std::string text;
    for (const Json& timer : document["timers"].items()) text += text_of(timer["id"]);
    return text;
}

TEST(ReminderCapsules, TheNextToEndAreKept) {
    ReminderCapsuleStore store;
    // The letter's code is added to the time, so a ends at 1097 and e at 1101. Five fit: z, ending
    // at 9000, is turned away, while 0, ending at 1001, pushes out e.
    for (const char* id : {"e", "d", "c", "b", "a"})
        build_reminder_capsule(store, notice(id, static_cast<std::uint64_t>(1000 + *id)), "7", 1000);
    build_reminder_capsule(store, notice("z", 9000), "7", 1000);
    EXPECT_EQ(ids(reminder_capsule_json(store, "7", 1000)), "abcde");
    build_reminder_capsule(store, notice("0", 1001), "7", 1000);
    EXPECT_EQ(ids(reminder_capsule_json(store, "7", 1000)), "0abcd");
    prune_capsules_to_rules(store, {"a", "d"});
    EXPECT_EQ(ids(reminder_capsule_json(store, "7", 1000)), "ad");
    EXPECT_EQ(ids(reminder_capsule_json(store, "8", 1000)), "");
}

TEST(ReminderCapsules, OneThatRestsOnEvidenceEndsWithItsNotice) {
    ReminderCapsuleStore store;
    build_reminder_capsule(store, notice("a", 5000), "7", 1000);
    Json tied = notice("a", 5000);
    tied.set("resourceEvidence", Json::array());
    // With evidence but no end of its own, the notice gets no capsule, and the one already there
    // under that id goes too. An end at 2000 cuts the capsule's 5000 down to that.
    build_reminder_capsule(store, tied, "7", 1000);
    EXPECT_EQ(ids(reminder_capsule_json(store, "7", 1000)), "");
    tied.set("expiresAtMs", 2000);
    build_reminder_capsule(store, tied, "7", 1000);
    EXPECT_EQ(store.capsules.at(0)["expiresAtMs"], Json(2000));
}

TEST(ReminderCapsules, ThePagesAreToldOnceThatTheLastHasEnded) {
    ReminderCapsuleStore store;
    EXPECT_FALSE(reminder_capsule_timers(store, "7", 1000));
    build_reminder_capsule(store, notice("a", 2000), "7", 1000);
    EXPECT_EQ(ids(reminder_capsule_timers(store, "7", 1000).value()), "a");
    // At 2000 the capsule has just ended and one empty list goes out; a millisecond later there is
    // nothing to tell.
    EXPECT_EQ(ids(reminder_capsule_timers(store, "7", 2000).value()), "");
    EXPECT_FALSE(reminder_capsule_timers(store, "7", 2001));
}

}
}
