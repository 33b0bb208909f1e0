#include "app/asset_table.hpp"
#include "app/front_end_pages.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::test {
namespace {

class MainPage : public PageTest {
protected:
    MainPage() { other_pages = app::serve_front_end(app::front_end()); }
};

TEST_F(MainPage, ReportsReady) {
    commands["runtime_get_app_version"] = [](Invocation invocation) { invocation.resolve("1.2.3"); };
    commands["runtime_mark_main_ready"] = [this](Invocation invocation) {
        invocation.resolve({});
        EXPECT_TRUE(application->emit("tarn:lcu-diagnostic", Json::array()));
        invocation.window().evaluate("document.body.textContent + document.querySelector('script').nonce",
                                     [this](Result<Json> text) { finish(text.value()); });
    };
    EXPECT_EQ(run([this] { open({.label = "main"}); }), Json("1.2.3 heard"));
}

}
}
