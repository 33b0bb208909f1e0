#include "commands/program/renderer_reports.hpp"
#include "services/diagnostics/startup.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct RendererReports : test::CommandTest {
    RendererReports() { add_renderer_report_commands(registry); }

    std::string report(std::string_view stage, const char* window = "main") {
        return call("runtime_report_renderer_diagnostic",
                    fmt::format(R"({{"payload":{{"kind":"main_startup","stage":"{}"}}}})", stage), window);
    }
};

TEST_F(RendererReports, TellHowFarTheMainPageHasCome) {
    EXPECT_EQ(report("dom_animation_frame", "overlay-main"), R"({"accepted":false,"success":true})");
    EXPECT_EQ(report("finished"), R"({"accepted":false,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "other");
    EXPECT_EQ(report("dom_content_loaded"), R"({"accepted":true,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "dom_content_loaded");
    EXPECT_EQ(report("dom_animation_frame"), R"({"accepted":true,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "dom_animation_frame");
}

}
}
