/*
 * Starts the program through its launch script, signs a player in by pressing the page's own
 * buttons and follows him to a reminder, once from a played match and once from a typed sentence.
 * The steps are scripts run inside the page: one waits for a condition, the next acts on it, so
 * their order matters and no pauses are needed. Results are read from the page, from the log file
 * and, for the account, from the service itself over HTTP.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "platform/net/http.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// A new player on a fresh machine, with the program as ./run starts it.
namespace tarnivel::test {
namespace {

struct FromNothing : CoachedMatch {
    // The script is what gets executed and the program is its first argument. The certificate is
    // written to a file before that, because the environment variable carries a path and not the
    // certificate's text.
    StartedProgram start_as_a_player_does() {
        const fs::path authority = folder.write("authority.pem", local_certificate().certificate);
        return {profile,
                display,
                {.arguments = {StartedProgram::executable_for_tests()},
                 .environment = {{"TARNIVEL_LIVE_CLIENT_CA", authority}},
                 .executable = source_folder() / "scripts" / "with-service"}};
    }
    // A click on a disabled button has no effect, so this waits until the element exists and is
    // enabled. The selector is put between single quotes and must not contain one itself.
    static void click(StartedProgram& program, std::string_view element) {
        const std::string found = fmt::format("document.querySelector('{}')", element);
        program.wait_until("main", fmt::format("!!{0} && !{0}.disabled", found));
        program.evaluate("main", found + ".click()");
    }
    static void sign_in(StartedProgram& program) {
        program.wait_for_main_window();
        click(program, ".connection .button");
        // The next script writes into whatever has the focus, so the field must have it first.
        program.wait_until("main", "document.activeElement.matches('.sign-in .field')");
        // Setting a value from a script raises no input event, so one is sent by hand. It bubbles
        // so that listeners further up the page hear it too.
        program.evaluate("main", R"(const field = document.activeElement; field.value = 'Lena';
                                    field.dispatchEvent(new Event('input', {bubbles: true})))");
        click(program, ".sign-in .button");
        program.wait_until("main", "!document.querySelector('.sign-in') && location.hash !== '#/settings/account'");
    }
    // Reads the file anew on each call, so it can be polled. A log that cannot be read yet counts
    // as empty. The lines are copied because the views point into the local text.
    std::vector<std::string> logged(std::string_view part) const {
        std::vector<std::string> lines;
        const std::string log = read_file(profile.data_folder() / "logs" / "tarnivel.log").value_or("");
        for (std::string_view line : split(log, '\n'))
            if (line.contains(part)) lines.emplace_back(line);
        return lines;
    }
    // As the service says to whoever has this session
    static std::string user_of(const Json& session) {
        // When the request fails, the cause is returned in place of a name. That lets a test
        // compare with "connect" to see that nobody answers at that address.
        const auto answer = make_http_client()->get_json(
            Scope(), {.url = fmt::format("{}/api/users/me", text_of(session["apiBase"])),
                      .headers = {{"Authorization", fmt::format("Bearer {}", text_of(session["token"]))}}});
        return answer ? std::string(text_of((*answer)["username"])) : answer.error().cause();
    }
};

TEST_F(FromNothing, TwoClicksAndANameLeadToTheFirstReminder) {
    // Outlives the block below, as it is used again after the first program has gone.
    Json session;
    {
        StartedProgram program = start_as_a_player_does();
        sign_in(program);

        begin_match();
        const ScriptedGameWindow window(Bounds{0, 0, 1280, 720}, display.name());
        play_on(135);  // the first one comes after two minutes and a half
        const Json read = program.wait_until("overlay-main", "document.querySelector('.guidance')?.innerText");
        // The words may show before the log has their line, so this polls. It must hold before
        // front() is called on the result.
        ASSERT_TRUE(eventually([&] { return !logged(R"("phase":"started")").empty(); }));
        // The log may go to support, so it tells which line was spoken, not its words.
        EXPECT_THAT(logged(R"("phase":"started")").front(),
                    testing::AllOf(testing::HasSubstr("notice:"), testing::Not(testing::HasSubstr(text_of(read)))));
        EXPECT_THAT(logged(" WARN "), testing::SizeIs(testing::Le(20)));
        session = program.invoke("main", "auth_read_session");
        EXPECT_EQ(user_of(session), "Lena");
    }
    EXPECT_TRUE(eventually([&] { return user_of(session) == "connect"; })) << "the service ends with the program";

    // Nobody signs in this time: the name on the page has to come from what the first run left in
    // the profile.
    StartedProgram program = start_as_a_player_does();
    program.wait_for_main_window();
    program.evaluate("main", "location.hash = '/settings/account'");
    program.wait_until("main", "document.querySelector('.page').innerText.includes('Lena')");
    // The session of the first run is still accepted by the service that came up with the second.
    EXPECT_EQ(user_of(session), "Lena");
}

TEST_F(FromNothing, OneSentenceIsEnoughForAReminder) {
    profile.store_settings(parsed(R"({"clientLocale": "en-US"})"));
    StartedProgram program = start_as_a_player_does();
    sign_in(program);
    program.evaluate("main", "location.hash = '/reminders'; true");
    program.wait_until("main", "!!document.querySelector('.say-reminder textarea')");
    program.evaluate("main", R"(const sentence = document.querySelector('.say-reminder textarea');
        sentence.value = "remind me to ward when their jungler hasn't shown for a while";
        sentence.dispatchEvent(new Event('input', {bubbles: true})))");
    click(program, ".say-reminder > menu .button");
    // The capital letter matters: the typed sentence has "ward" in small letters, so an echo of it
    // would not satisfy this case-sensitive search.
    program.wait_until("main", "document.querySelector('.understood')?.innerText.includes('Ward')");
    click(program, ".reminder-talk .button.main");
    program.wait_until("main",
                       "[...document.querySelectorAll('.reminder')].some((each) => each.innerText.includes('Ward'))");
}

}
}
