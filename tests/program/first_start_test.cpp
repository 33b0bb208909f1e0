/*
 * Starts the program on a fresh profile and judges it by what can be seen from outside: its files
 * and their permissions, its log, its exit code and the answers that its pages get. Some tests
 * prepare the data folder or the environment before the start, since that is when the program
 * reads them. wait_for stops at a named stage of the start, and the files are looked at after
 * that.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <csignal>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/windows.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// What a player, or somebody who looks for a fault, sees from outside when the program starts.
namespace tarnivel::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Each test gets a profile of its own, so the program finds no data there but what the test has
// put in. A log that is missing reads as empty, while settings must be there and be valid JSON.
struct Start : testing::Test {
    Profile profile;
    Display display;

    std::string log() const { return read_file(profile.data_folder() / "logs" / "tarnivel.log").value_or(""); }
    Json settings() const { return read_json(profile.data_folder() / "settings.json").value(); }

    // The outcome of a command that the main page invokes: its JSON value, or the text that it was rejected with.
    static Json invoked(StartedProgram& program, std::string_view command) {
        // The outcome is cleared first, or that of an earlier command could be taken for this one.
        // The script ends in true so as not to hand back the promise, and wait_until then looks
        // for the outcome. Values are wrapped in an object because a bare null or false would look
        // as if nothing had come yet.
        program.evaluate("main",
                         fmt::format("window.outcome = null; tarnivel.invoke('{}').then("
                                     "value => (window.outcome = {{value}}),"
                                     "error => (window.outcome = {{refused: String(error?.message ?? error)}})); true",
                                     command));
        return program.wait_until("main", "window.outcome");
    }
};

TEST_F(Start, AFirstStartWritesItsSettings) {
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    const Json written = settings();
    EXPECT_EQ(written["activeVisualConfig"],
              parse_json(R"({"coachVoiceEnabled":true,"liveQuestionAnswersEnabled":true,"volume":50})").value());
    EXPECT_EQ(written["autoTriggerConfig"]["recordingEnabled"].as_bool(), true);
    for (const char* role : {"TOP", "MID", "ADC", "SUPPORT"})
        EXPECT_EQ(written["betaCoachFeatures"][role]["statusLights"].as_bool(), false) << role;
    // Of the five roles the jungle alone starts with status lights on.
    EXPECT_EQ(written["betaCoachFeatures"]["JUNGLE"]["statusLights"].as_bool(), true);
    EXPECT_EQ(written["betaCoachFeaturesMigrations"], Json::array({"lane_status_lights_default_off_2026_10"}));
    EXPECT_EQ(written["activeShortcutsMigrations"], Json::array({"left_hand_defaults_2026_11"}));
    // The list of migrations already names the change to the shortcuts, but no shortcuts are
    // written as long as the player has chosen none.
    EXPECT_FALSE(written.contains("activeShortcuts"));
    EXPECT_EQ(written["recordingDefaultOn"]["upgradePending"].as_bool(), false);
    const std::string text = read_file(profile.data_folder() / "settings.json").value();
    EXPECT_EQ(text, written.to_pretty_text()) << "sorted keys, two spaces, no final line break";
}

TEST_F(Start, SpeaksTheSystemsLanguageUntilThePlayerChoosesAnother) {
    StartedProgram program(profile, display, {.environment = {{"LC_ALL", "en_GB.UTF-8"}}});
    program.wait_for_main_window();
    // A system set to British English gets en-US, the locale that the program has for English.
    EXPECT_EQ(settings()["clientLocale"], Json("en-US"));
    const Json library = parse_json(R"({"payload": {"op": "reminder_library", "action": "snapshot"}})").value();
    const auto name = [&] {
        const Json snapshot = program.invoke("main", "coach_voice_control", library);
        return std::string(snapshot["library"]["decks"][1]["name"].as_text().value_or(""));
    };
    EXPECT_EQ(name(), "Top Lane Core");
    program.invoke("main", "settings_set_client_locale", Json::object({{"locale", "zh-CN"}}));
    // The names may follow the new language a little after the command has returned, so they are
    // asked for until they do.
    EXPECT_TRUE(eventually([&] { return name() == "上路通用"; })) << name();
}

TEST_F(Start, ClosesItsDataToOthersAndRemovesWhatKilledRunsLeft) {
    // Both files are there before the start. The log must be kept but closed to others, while the
    // temporary file beside the settings, as a killed run would leave it, must go.
    const auto data = profile.data_folder(), logs = data / "logs", left = data / "settings.json.99-1.tmp";
    fs::create_directories(logs);
    for (const auto& file : {logs / "tarnivel.log", left}) ASSERT_TRUE(replace_file(file, "old\n"));
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    EXPECT_FALSE(fs::exists(left));
    const auto mode = [](const fs::path& path) { return fs::status(path).permissions(); };
    EXPECT_EQ(mode(data), fs::perms(0700));
    EXPECT_EQ(mode(logs), fs::perms(0700));
    // Folders need the right to enter them and get 0700, files get 0600. This takes in the log
    // that was there before as well as what the program has added.
    for (const auto& file : fs::directory_iterator(logs))
        EXPECT_EQ(mode(file), fs::perms(file.is_directory() ? 0700 : 0600)) << file;
}

TEST_F(Start, APageMayDoOnlyWhatItsWindowIsGranted) {
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    // A command that doesn't exist is refused in the same words as one that isn't granted to this
    // window.
    for (const char* command : {"companion_voice_activity_start", "match_data_storage_status", "quest_debug_emit_event",
                                "launcher_retry", "no_such_command"})
        EXPECT_EQ(invoked(program, command)["refused"].as_text(),
                  fmt::format("Command {} not allowed by ACL", command));
    // A granted command for comparison: nothing has been chosen here, so the answer gives a locale
    // together with configured as false.
    EXPECT_EQ(invoked(program, "settings_get_client_locale")["value"],
              Json::object({{"configured", false}, {"locale", "zh-CN"}}));

    const Json runtime = program.evaluate("main", "window.__TARN_APP_BOOTSTRAP__.runtime");
    EXPECT_EQ(runtime["buildChannel"].as_text(), "beta");
    EXPECT_EQ(runtime["appDirName"].as_text(), "com.tarnivel.desktop.beta");
    EXPECT_EQ(runtime["apiBaseOverride"].as_text(), "");
}

TEST_F(Start, ClosingTheWindowAsksFirst) {
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    // A page that is still drawing its first picture may be too slow to ask.
    program.wait_until("main",
                       "requestAnimationFrame(() => requestAnimationFrame(() => (window.drawn = true))), window.drawn");
    program.evaluate("main", "tarnivel.window.close(); true");
    // The request must come while the window can still be seen, as the question is drawn in it.
    // The program has to go on running until there is an answer.
    EXPECT_EQ(program.wait_for("close_requested")["windowVisible"], Json(true));
    program.wait_until("main", "document.querySelector('dialog[open], [role=dialog]') !== null");
    EXPECT_TRUE(program.process().running());
}

TEST_F(Start, ASecondCopyGivesWay) {
    StartedProgram first(profile, display);
    first.wait_for("main_ready");
    // The second copy gets the same profile and is sent no signal: it must end by itself, and with
    // 0, as giving way is no failure.
    EXPECT_EQ(StartedProgram(profile, display).wait_for_end(), 0);
    const std::string all = log();
    // Searching from the front and from the back finds the same place when the words occur once,
    // and two places as soon as a second copy has written them too.
    EXPECT_EQ(all.find("Tarnivel starting"), all.rfind("Tarnivel starting")) << "the second one writes no log";
    EXPECT_TRUE(first.process().running());
}

TEST_F(Start, TheProgramLeavesInGoodOrderWhenTheSessionEnds) {
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    // Without a handler SIGTERM would end the process by the signal, so an exit code of 0 shows
    // that the program has shut itself down.
    ASSERT_EQ(kill(static_cast<pid_t>(program.process().pid()), SIGTERM), 0);
    EXPECT_EQ(program.wait_for_end(), 0);
}

struct Restart : Start {
    // The new copy is nobody's child, and must leave its ports to the next test.
    ~Restart() override {
        // The number of the new process isn't known here, so it is looked for by the file name of
        // the executable. This destructor runs before that of Start, so the profile still exists
        // when the copy is ended. A process that has gone in the meantime can't be opened and is
        // passed over.
        const auto is_ours = [](std::string_view name) {
            return name == StartedProgram::executable_for_tests().filename().native();
        };
        for (const ProcessEntry& left : find_processes(is_ours))
            if (const auto process = ProcessHandle::open(left.pid)) static_cast<void>(process->end());
    }

    void expect_program_comes_back() {
        StartedProgram program(profile, display);
        program.wait_for_main_window();
        program.evaluate("main", "tarnivel.invoke('runtime_restart_app'); true");
        EXPECT_EQ(program.wait_for_end(), 0);
        constexpr std::string_view ready = R"("stage":"main_ready")";
        // Both copies write to the same log, so the new one is up when main_ready is found at two
        // places in it. The old one has ended by then, with 0.
        EXPECT_TRUE(eventually([&] {
            const std::string all = log();
            return all.find(ready) != all.rfind(ready);
        })) << log();
    }
};

TEST_F(Restart, BringsTheProgramBack) { expect_program_comes_back(); }

TEST_F(Restart, DoesSoWhileATaskHangs) {
    // A file that can be opened but never read to its end, as on a network folder that has gone.
    const fs::path old_matches = profile.data_folder().parent_path() / "Tarnivel" / "match_history.json";
    fs::create_directories(old_matches.parent_path());
    // The pipe has no writer, so a read from it waits without end. It has to be there before the
    // start, for the task to be hanging when the restart is asked for.
    ASSERT_EQ(::mkfifo(old_matches.c_str(), 0600), 0);
    expect_program_comes_back();
    EXPECT_THAT(log(), HasSubstr("tasks did not end; leaving without them"));
}

TEST_F(Start, ASafeModeSwitchesEveryComponentOff) {
    // Blanks and capitals around "on" must not matter. The input hook is switched off by a
    // variable of its own as well, yet the log has to name the safe mode as the source for it too.
    StartedProgram program(
        profile, display, {.environment = {{"TARNIVEL_GAME_SAFE_MODE", " On "}, {"TARNIVEL_DISABLE_INPUT_HOOK", "1"}}});
    program.wait_for("first_focus");
    std::vector<std::string> off;
    const std::string lines = log();
    for (std::string_view line : split(lines, '\n')) {
        if (line.find("runtime component disabled by environment") == line.npos) continue;
        EXPECT_THAT(std::string(line), HasSubstr("disable_source=TARNIVEL_GAME_SAFE_MODE"));
        // The name starts after the 10 characters of "component=" and ends at the next space:
        // "component=input_hook " gives input_hook. The search begins at the message's word
        // "environment", past the earlier word "component". If no space follows, the rest of the
        // line is taken.
        const std::size_t at = line.find("component=", line.find("environment")) + 10;
        off.emplace_back(line.substr(at, line.find(' ', at) - at));
    }
    EXPECT_THAT(off, ElementsAre("overlay_tracker", "input_hook", "bp_algo", "realtime_coach", "mayhem_runtime",
                                 "mayhem_ocr", "overlay_windows"));
    EXPECT_EQ(SocketListener().next("STATUS").to_text().contains("waiting"), true) << "local clients are still served";
}

TEST_F(Start, BrokenSettingsAreKeptAndTheProgramRuns) {
    ASSERT_TRUE(replace_file(profile.data_folder() / "settings.json", "{bad"));
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    EXPECT_THAT(log(), HasSubstr("settings.json was unreadable, starting empty"));
    // Unreadable settings aren't treated as a first start: there upgradePending is false and
    // activeVisualConfig is written, here it is true and the defaults are left out.
    EXPECT_EQ(settings()["recordingDefaultOn"]["upgradePending"].as_bool(), true);
    EXPECT_FALSE(settings().contains("activeVisualConfig"));
    // The copy is looked for by its content, so its name doesn't matter. settings.json has been
    // written anew by now, which leaves one file with the old text.
    std::vector<std::string> kept;
    for (const auto& entry : fs::directory_iterator(profile.data_folder()))
        if (entry.is_regular_file() && read_file(entry.path()).value_or("") == "{bad")
            kept.push_back(entry.path().filename());
    EXPECT_EQ(kept.size(), 1u);
}

TEST_F(Start, SettingsThatCannotBeReadAreLeftAlone) {
    // A folder in the place of the file makes the reading itself fail, unlike broken text, which
    // can be read and set aside. Nothing may then be written over it, so it must still be a folder
    // afterwards.
    fs::create_directories(profile.data_folder() / "settings.json");
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    EXPECT_THAT(log(), HasSubstr("settings load failed; continuing with what stands in for them"));
    EXPECT_TRUE(fs::is_directory(profile.data_folder() / "settings.json"));
}

}
}
