/*
 * Opens an overlay whose page can't be loaded, or whose web process ends, and checks that it gets
 * back to a working page. Both tests count how often something comes round: the failure notice in
 * the first, the start of the page in the second. The second round ends the run, so a window that
 * doesn't recover would never get there.
 */
#include "services/overlays/windows/host_failure.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::overlays {
namespace {

class OverlayPages : public test::PageTest {
protected:
    WebWindow open_overlay() {
        return open({.label = "overlay-lane",
                     .size = {300, 200},
                     .decorated = false,
                     .transparent = true,
                     .overlay = true,
                     .web_process = "overlays",
                     .on_event = navigation_failure_notice()});
    }
};

TEST_F(OverlayPages, TryThemselvesAgainAfterAFailure) {
    int notices = 0;
    run([&] {
        open_overlay().on_event([&](const WebWindow& window, const WindowEvent& event) {
            // The notice is recognised by its about: address; other events and pages are none of
            // this test's business.
            if (event.kind != WindowEvent::Kind::load_finished || !event.url.starts_with("about:")) return;
            // The second time the page is there.
            if (++notices == 2) pages["index.html"] = page("finish(location.pathname);");
            const auto check = [this](const Result<Json>& text) {
                EXPECT_EQ(text->to_text(), R"("悬浮窗暂时无法显示 正在尝试恢复 重试")");
            };
            // Runs of white space become one space, so the layout of the notice doesn't matter.
            const char* read = "document.body.innerText.trim().replace(/\\s+/g, ' ')";
            EXPECT_TRUE(window.evaluate(read, check));
            // Asked for after the text, because the click leaves the notice. The first click finds
            // the page still missing and brings the notice again; the second finds it and
            // finishes.
            EXPECT_TRUE(window.evaluate("document.querySelector('button').click()"));
        });
    });
    EXPECT_EQ(notices, 2);
}

TEST_F(OverlayPages, ComeBackAfterTheirProcessHasEnded) {
    pages["index.html"] = page("invoke('started');");
    int starts = 0;
    commands["started"] = [&](Invocation invocation) {
        invocation.resolve({});
        if (++starts == 2) return finish("done");
        // Ends the process only at the first start. The page that comes back calls "started"
        // again, and that call finishes.
        end_web_processes();
    };
    run([&] { open_overlay(); });
    EXPECT_EQ(starts, 2);
}

}
}
