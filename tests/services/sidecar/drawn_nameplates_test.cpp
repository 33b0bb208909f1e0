/*
 * Draws the nameplates of two enemies, has the real text recognizer read them and checks which
 * champion each enemy is taken for. A reading runs as a task, its result is entered into the
 * frame, and the champions are then asked from that frame.
 */
#include <gmock/gmock.h>
#include "platform/ocr/text_reader.hpp"
#include "services/sidecar/hero_frames.hpp"
#include "services/sidecar/nameplate_reading.hpp"
#include "support/drawn_text/drawn_text.hpp"

namespace tarnivel::sidecar {
namespace {

using test::drawn_nameplate;

// Two enemies of one level, by the names that the game draws above them
TEST(DrawnNameplates, TellWhoTwoEnemiesAre) {
    NameplateLevelRoster roster{"c", "7001", {{"hide on bush", {"darius"}}, {"ruler king", {"leesin"}}}};
    // Both enemies are shown at level 6, so the level can't tell them apart and the names have to.
    const Json match = changed_at(match_seen_at(999'500), "/levelRoster/5/level", 6);
    int frames = 0;
    NameplateReader reader{open_text_recognizer};
    const auto champions = [&] {
        // A new id for each call keeps a reading of the earlier frame from being taken for this
        // one's.
        Json frame = changed_at(frame_with({enemy_at_level("h1", 6), enemy_at_level("h2", 6)}), "/frame_id", ++frames);
        TaskPool tasks;
        reader.start(
            tasks, {nameplate_frame_key(frame),
                    Json::array({drawn_nameplate("h1", "Hide on bush"), drawn_nameplate("h2", "Ruler King")}), roster});
        while (!tasks.running().empty()) std::this_thread::yield();
        // The loop before this waits until no task is running, so the latest reading is the one
        // just started.
        if (const auto read = reader.latest()) enemy_nameplate_states(frame, match, *read, heroes_seen_ms);
        std::vector<std::string> found;
        for (const Json& hero : frame["heroes"].items())
            found.emplace_back(bound_nameplate_identity_champion(frame, hero, heroes_seen_ms));
        return found;
    };
    EXPECT_THAT(champions(), testing::ElementsAre("darius", "leesin"));
    // The lambda holds the roster by reference, so its next call sees the added name. "hide on
    // bush" is now also the beginning of a longer name and gives no champion, while the other
    // enemy is still known.
    roster.names["hide on bush 2"] = {"syndra"};
    EXPECT_THAT(champions(), testing::ElementsAre("", "leesin")) << "it could be the longer name, cut off";
}

}
}
