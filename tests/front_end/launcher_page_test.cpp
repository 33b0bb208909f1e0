#include "app/asset_table.hpp"
#include "app/command_authority.hpp"
#include "app/front_end_pages.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::test {
namespace {

// The page as the program shows it: with the launcher's label, and what that label may do.
class LauncherPage : public PageTest {
protected:
    LauncherPage() {
        other_pages = app::serve_front_end(app::front_end());
        access = [this](std::string_view command, const Caller& caller) {
            return command == "finish" ? Result<>() : authority_.check(command, caller.window, caller.own_page);
        };
    }

    // Runs the script once the page has loaded, with what a test needs to look at it.
    Json look(const std::string& identity, const std::string& script) {
        return run([&] {
            open({.label = "launcher",
                  .page = "launcher.html",
                  .size = {392, 424},
                  .transparent = true,
                  .scripts = {identity},
                  .on_event = [=](const WebWindow& window, WindowEvent& event) {
                      if (event.kind != WindowEvent::Kind::load_finished) return;
                      std::ignore = window.evaluate(
                          "const text = (id) => document.getElementById(id).innerText;"
                          "const shown = (id) => document.getElementById(id).checkVisibility();"
                          "const finish = (value) => tarnivel.invoke('finish', value);" +
                          script);
                  }});
        });
    }

private:
    app::CommandAuthority authority_;
};

TEST_F(LauncherPage, ShowsWhatTheProgramTellsIt) {
    const Json found =
        look(R"(window.tarnivelLauncherIdentity = {"locale": "en-US", "version": "2.4.7-beta.1", "beta": true};)", R"(
        const seen = [text("version"), text("status"), shown("retry"), shown("close")];
        tarnivelLauncherRender({ state: "installing", version: "2.4.8" });
        seen.push(text("status"), text("note"), shown("close"));
        tarnivelLauncherRender({ state: "failed", reason: "network", seconds: 9 });
        seen.push(text("status"), shown("track"), shown("retry"), shown("close"));
        finish(seen);)");
    EXPECT_EQ(found,
              Json::array({"BETA 2.4.7", "Checking for updates", false, true, "Installing 2.4.8",
                           "Tarnivel reopens when it's done", false, "Update didn't finish", false, true, true}));
}

TEST_F(LauncherPage, SpeaksChineseWithoutAnIdentityAndRetriesWhenAsked) {
    commands["launcher_retry"] = [this](Invocation invocation) {
        invocation.resolve({});
        EXPECT_TRUE(
            invocation.window().evaluate("finish([document.documentElement.lang, text('version'), text('retry')])"));
    };
    const Json found =
        look("", "tarnivelLauncherRender({ state: 'mainTimedOut' }); document.getElementById('retry').click();");
    EXPECT_EQ(found, Json::array({"zh-CN", "", "重试"}));
}

TEST_F(LauncherPage, ItsCloseButtonAsksTheWindowToClose) {
    const Json found = run([this] {
        open({.label = "launcher",
              .page = "launcher.html",
              .on_event = [this](const WebWindow& window, WindowEvent& event) {
                  if (event.kind == WindowEvent::Kind::load_finished)
                      std::ignore = window.evaluate("document.getElementById('close').click()");
                  if (event.kind == WindowEvent::Kind::close_requested) finish("asked");
              }});
    });
    EXPECT_EQ(found, Json("asked"));
}

}
}
