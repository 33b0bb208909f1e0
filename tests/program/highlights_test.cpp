/*
 * Lets a player turn a recorded match into a video and its review into a picture, and checks the
 * files that come out. The fixture points the videos folder into the test's own folder and gives
 * the client the match's records; a recording is written before the program starts. The helpers
 * return script texts, which the tests hand to the program and repeat until they give true.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/png_pictures.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/written_recording.hpp"

// What a player shows others of a match.
namespace tarnivel::test {
namespace {

struct Highlights : CoachedMatch {
    Highlights() {
        // The program is to find its videos folder through this file, which lies where
        // XDG_CONFIG_HOME points. Both members are initialised before this body runs, so the path
        // is known here.
        folder.write("user-dirs.dirs", fmt::format("XDG_VIDEOS_DIR=\"{}\"\n", videos.string()));
        client.answer(lcu::resource::game_detail(7001), client_match(7001));
        client.answer("/lol-match-history/v1/game-timelines/7001", client_timeline(30, {}));
    }
    // The recording carries the keys of the account and user it belongs to. The video file is made
    // first, then the scenes are added, and the recording is finished last.
    void record() const {
        WrittenRecording recorded(
            profile.data_folder() / "data/raw", "game_7001_video", 7001,
            {settings::account_key_for_puuid("p-1"), settings::user_scope_key_for_identity("lena")});
        make_recorded_video(recorded.folder / "scenes" / recording::playback_file_name, 60);
        recorded.add_scene("kill", 75);
        recorded.add_scene("death", 85);
        recorded.add_scene("kill", 95);
        recorded.finish_with_video(60);
    }
    // Changing the address from a script is followed by a popstate event sent by hand. The commas
    // make the whole text one expression that ends in true, so the wait is over once it has run.
    static void open(StartedProgram& program, std::string_view page) {
        program.wait_for("main_ready");
        program.wait_until("main", fmt::format("location.hash = '#/matches/7001/{}', "
                                               "dispatchEvent(new PopStateEvent('popstate')), true",
                                               page));
    }
    // Builds the script and clicks nothing itself. The script gives true only if the element was
    // there and got its click, so waiting for it clicks once, as soon as the element appears.
    static std::string click(std::string_view selector) {
        return fmt::format("(found => found && (found.click(), true))(document.querySelector('{}'))", selector);
    }
    static std::string says(std::string_view text) {
        return fmt::format("document.body.innerText.includes('{}')", text);
    }
    // Errors go into a code instead of an exception: if the folder does not exist yet, the
    // iterator equals the end and the list is empty.
    std::vector<fs::path> made() const {
        std::vector<fs::path> files;
        std::error_code none;
        for (fs::recursive_directory_iterator entry(videos, none), end; entry != end; entry.increment(none))
            if (entry->is_regular_file()) files.push_back(entry->path());
        return files;
    }

    // Declared before the constructor's body needs it and built from the base's folder, which
    // exists by then.
    const fs::path videos = folder.path() / "Films";
    Variable config{"XDG_CONFIG_HOME", folder.path().string()};
};

TEST_F(Highlights, BecomeAVideoOfThePlayers) {
    record();
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    open(program, "scenes");
    // The bar may be gone before a test could read it, so an observer keeps the highest value
    // seen. A bar that is not there counts as 0, and a full one gives the 1 expected below.
    program.evaluate("main", R"(window.progress = 0;
        new MutationObserver(() => (progress = Math.max(progress, document.querySelector('progress')?.value ?? 0)))
            .observe(document.body, { subtree: true, childList: true, attributes: true }))");
    program.wait_until("main", click(".highlights .main"));
    program.wait_until("main", says("in your videos folder"));
    EXPECT_EQ(program.evaluate("main", "progress"), Json(1));
    ASSERT_EQ(made().size(), 1u);
    program.wait_until("main", says(made()[0].filename().string()));
    const auto video = recorder::validate_playback_mp4(made()[0]);
    ASSERT_TRUE(video) << video.error().text();
    EXPECT_NEAR(video->duration_seconds, 9.75, 0.1) << "two kills that fade into each other, and no death";
    // The same button has another task once the video is made: the last entry in the journal must
    // name the folder that holds it.
    program.wait_until("main", click(".highlights .main"));
    EXPECT_TRUE(eventually([&] {
        const auto asked = profile.journal();
        return !asked.empty() && asked.back()["target"] == Json(made()[0].parent_path().string());
    }));
}

TEST_F(Highlights, ACardOfTheMatchIsCopiedAndSaved) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    open(program, "review");
    program.wait_until("main", click(".share-card + .review-buttons .button"));
    program.wait_until("main", says("Paste it where you like"));

    // Kept in the page as a data URL, so both saves below send the same picture.
    program.evaluate("main", "window.card = document.querySelector('.share-card').toDataURL()");
    constexpr unsigned long escape = 0xFF1B, enter = 0xFF0D;
    // The script does not wait for the command, because its answer comes only after the dialog has
    // been closed. The key is pressed again on each round, as the first presses may come before
    // the dialog is open. Setting saved to null first keeps an earlier answer from being taken for
    // the new one.
    const auto save = [&](unsigned long key) {
        program.evaluate("main",
                         R"(window.saved = null, tarnivel.invoke('share_card_save_png', { fileName: ' card.png ',
            pngBase64: card }).then((answer) => (saved = answer)), true)");
        Json answer;
        EXPECT_TRUE(eventually([&] {
            display.press_key(key);
            display.release_key(key);
            answer = program.evaluate("main", "saved");
            return !answer.is_null();
        })) << "the player answers the dialog";
        return answer;
    };
    // First the dialog is cancelled, which must be told as such and not as an error; the same
    // picture can then still be saved.
    EXPECT_EQ(save(escape), parsed(R"({"success": false, "canceled": true})"));
    const Json saved = save(enter);
    const fs::path file = text_of(saved["path"]);
    // The name was sent with a blank on either side and must come back without them.
    EXPECT_EQ(file.filename(), "card.png") << saved.to_text();
    const auto kind = kind_of_png(read_file(file).value());
    ASSERT_TRUE(kind);
    EXPECT_EQ(kind->width, 1200u);
    // The file lies where the dialog put it, so the test takes it away itself.
    fs::remove(file);
}

}
}
