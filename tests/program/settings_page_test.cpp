/*
 * Goes through the settings in the real page: scripts fill fields and click buttons in the main
 * window, then the tests look at the page, at settings.json and at the folders. The page answers
 * in its own time, so each step waits for a sign of the one before. Where the program asks for
 * consent, the disk is checked both before and after it.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/program/started_program.hpp"
#include "support/settled_clock.hpp"

// The settings as a player goes through them.
namespace tarnivel::test {
namespace {

TEST(SettingsPage, FindsASettingByItsNameInTheOtherLanguage) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    // The comma and the true at the end give the script a plain value, so that it returns without
    // waiting for the command. The line below waits for its effect.
    program.evaluate("main",
                     "tarnivel.invoke('settings_set_client_locale', { locale: 'en-US' }), "
                     "location.hash = '/settings', true");
    program.wait_until("main",
                       "document.documentElement.lang === 'en-US' && document.querySelector('[type=search]') !== null");
    // Setting a value by script fires no event, so the page learns of it only from the one
    // dispatched here. The word searched for is Chinese, while the page is in English.
    program.evaluate("main", R"((() => {
        const field = document.querySelector("[type=search]");
        field.value = "音量";
        field.dispatchEvent(new Event("input", { bubbles: true }));
    })(), true)");
    // The rows of all groups come one after the other, and the others must not show what they have.
    program.wait_until("main", "document.querySelector('.row') !== null && !document.querySelector('.loading')");
    // Takes the headings and labels of only those groups that have a row. One group with one row
    // gives exactly two texts.
    const Json shown = program.evaluate("main",
                                        "[...document.querySelectorAll('.settings-group:has(.row) :is(h2, .row > "
                                        "span)')].map((each) => each.innerText)");
    EXPECT_EQ(shown, Json::array({"Coach", "Volume"})) << shown.to_text();

    program.evaluate("main", R"((() => {
        const slider = document.querySelector(".row .slider");
        slider.value = 80;
        slider.dispatchEvent(new Event("change", { bubbles: true }));
    })(), true)");
    // The command answers later than the expression is evaluated. Each try stores its answer in
    // the window and compares what an earlier one has left there, until 80 has arrived.
    program.wait_until("main",
                       "tarnivel.invoke('settings_get_visuals').then((v) => window.seen = v.volume), "
                       "window.seen === 80");
    // Read from the file, since the page could show a value that was never stored.
    const Json stored = read_json(profile.data_folder() / "settings.json").value();
    EXPECT_EQ(stored["activeVisualConfig"]["volume"], Json(80));
}

TEST(SettingsPage, MakesRoomOnceThePlayerHasAgreed) {
    Profile profile;
    const fs::path recording = profile.data_folder() / "data/raw/game_7_razu_razerudu";
    const fs::path video = recording / "scenes/full_match_playback.mp4";
    fs::create_directories(video.parent_path());
    create_file(recording / "manifest.json", R"({"lifecycleStatus":"finished"})").value();
    create_file(recording / "scene_index.json", R"({"scenes":[]})").value();
    create_file(video, "").value();
    // Gives the file its length without writing that much. 3,000,000,000 bytes are the "3.0 GB"
    // that the page shows, in units of a thousand.
    fs::resize_file(video, 3'000'000'000);
    const auto long_ago = fs::file_time_type::clock::now() - std::chrono::days(40);
    // Only now that everything is created, as each new file would renew the time of its folder.
    // The iterator leaves out the folder it starts from, which therefore gets its time separately.
    for (const auto& entry : fs::recursive_directory_iterator(recording)) fs::last_write_time(entry.path(), long_ago);
    fs::last_write_time(recording, long_ago);
    settle_clock_in(profile.data_folder());

    Display display;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/settings/recording', true");
    program.wait_until("main", "document.querySelector('.settings-rows output')?.innerText.includes('3.0 GB')");
    // Only opens the dialog, which has to name the same size before anything is deleted.
    program.evaluate("main", "document.querySelector('.settings-rows .row:last-child button').click(), true");
    program.wait_until("main", "document.querySelector('dialog[open]')?.innerText.includes('3.0 GB')");
    EXPECT_TRUE(fs::exists(video)) << "he hasn't agreed yet";
    // The last button of the dialog is the one that agrees.
    program.evaluate("main", "[...document.querySelectorAll('dialog button')].at(-1).click(), true");
    program.wait_until("main", "!document.querySelector('.settings-rows output').innerText.includes('3.0 GB')");
    EXPECT_FALSE(fs::exists(video));
    // Only the video makes room; the recording itself stays.
    EXPECT_TRUE(fs::exists(recording / "manifest.json"));
}

TEST(SettingsPage, VideosGoWhereThePlayerLetsThem) {
    const TemporaryFolder desktop;
    // The page's text is searched for this path, so it must be spelled as the program resolves it,
    // even if the temporary folder lies behind a link.
    const fs::path videos = fs::canonical(desktop.path()) / "Films";
    // The file in which a Linux desktop names the player's folders. "Films" shows that the name
    // comes from there and isn't assumed.
    desktop.write("user-dirs.dirs", fmt::format("XDG_VIDEOS_DIR=\"{}\"\n", videos.string()));
    Profile profile;
    Display display;
    StartedProgram program(profile, display, {.environment = {{"XDG_CONFIG_HOME", desktop.path().string()}}});
    program.wait_for("main_ready");
    const std::string folder = (videos / "Tarnivel").string();
    program.evaluate("main", "location.hash = '/settings/recording', true");
    program.wait_until("main",
                       fmt::format("document.querySelector('.settings-rows')?.innerText.includes('{}')", folder));
    // The folder has only been proposed, and not even its parent may be created for that.
    EXPECT_FALSE(fs::exists(videos)) << "he hasn't agreed yet";

    program.evaluate("main", "document.querySelector('.settings-rows .row button').click(), true");
    // As the command answers later, its result is kept in the window for the next try to look at.
    program.wait_until("main",
                       "tarnivel.invoke('recording_get_setup').then((s) => window.setup = s.settings), "
                       "window.setup?.completed");
    // The marker shows that the folder was really set up, and not just written into the settings.
    EXPECT_TRUE(fs::exists(videos / "Tarnivel/.tarnivel-recordings-v1"));
    const Json stored = read_json(profile.data_folder() / "settings.json").value();
    EXPECT_EQ(stored["recordingPreferences"]["directory"], Json(folder));
}

}
}
