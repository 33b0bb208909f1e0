/*
 * Opens the launcher page in a real window and checks its texts, its buttons and its way back to
 * the program. The states are rendered by calling the page's own function from a script, and the
 * results come back through finish. The last test watches the window's events instead, because
 * closing is asked of the window and not sent as a command.
 */
#include "front_end_page.hpp"

namespace tarnivel::test {
namespace {

class LauncherPage : public FrontEndPage {
protected:
    // Hides the base class's look and fixes the launcher's window. The identity goes in as a
    // window script, separate from the test script that runs once loading has finished.
    Json look(const std::string& identity, const std::string& script) {
        return FrontEndPage::look({.label = "launcher",
                                   .page = "launcher.html",
                                   .size = {392, 424},
                                   .transparent = true,
                                   .scripts = {identity}},
                                  script);
    }
};

TEST_F(LauncherPage, ShowsWhatTheProgramTellsIt) {
    const Json found =
        look(R"(window.tarnivelLauncherIdentity = {"locale": "en-US", "version": "2.4.7-beta.1", "beta": true};)", R"(
        const seen = [text("#version"), text("#status"), shown("#retry"), shown("#close")];
        tarnivelLauncherRender({ state: "installing", version: "2.4.8" });
        seen.push(text("#status"), text("#note"), shown("#close"));
        tarnivelLauncherRender({ state: "failed", reason: "network", seconds: 9 });
        seen.push(text("#status"), shown("#track"), shown("#retry"), shown("#close"));
        finish(seen);)");
    // The values stand in the order they were pushed: four at the start, three while installing,
    // four after the failure. The version 2.4.7-beta.1 is shown as "BETA 2.4.7", and the close
    // button is hidden only during the installation.
    EXPECT_EQ(found, Json::array({"BETA 2.4.7", "Checking for updates", false, true, "Installing 2.4.8",
                                  "Tarnivel reopens when it's done", false, "Update didn't finish", false, true, true}))
        << found.to_text();
}

TEST_F(LauncherPage, SpeaksChineseWithoutAnIdentityAndRetriesWhenAsked) {
    bool asked = false;
    commands["launcher_retry"] = [&](Invocation invocation) {
        asked = true;
        invocation.resolve({});
    };
    // The click comes before finish, which ends the run, so the retry command has its chance to
    // set asked first.
    const Json found = look("", R"(
        tarnivelLauncherRender({ state: "mainTimedOut" });
        find("#retry").click();
        finish([document.documentElement.lang, text("#version"), text("#retry")]);)");
    EXPECT_EQ(found, Json::array({"zh-CN", "", "重试"})) << found.to_text();
    EXPECT_TRUE(asked);
}

TEST_F(LauncherPage, ItsCloseButtonAsksTheWindowToClose) {
    const Json found = run([this] {
        open({.label = "launcher",
              .page = "launcher.html",
              .on_event = [this](const WebWindow& window, WindowEvent& event) {
                  // The button can only be clicked once the page has loaded. The run then ends
                  // from the close request itself, so a click that did nothing would never yield
                  // "asked".
                  if (event.kind == WindowEvent::Kind::load_finished)
                      std::ignore = window.evaluate("document.getElementById('close').click()");
                  if (event.kind == WindowEvent::Kind::close_requested) finish("asked");
              }});
    });
    EXPECT_EQ(found, Json("asked"));
}

}
}
