#include "services/overlays/assets/asset_protocol.hpp"
#include "support/pages/page_test.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

using AssetPages = test::PageTest;

TEST_F(AssetPages, ReadRecordingsAndSpokenLines) {
    const test::TemporaryFolder folder;
    folder.write("data/raw/x.mp4", "0123456789");
    TaskPool tasks;
    application->serve_scheme(
        "tarn-overlay",
        serve_overlay_assets({.tasks = tasks,
                              .built_in = [](std::string_view) { return SchemeResponse::text(404, "not found"); },
                              .data_folder = [&]() -> Result<std::filesystem::path> { return folder.path(); },
                              .data_folders = [] { return std::vector<std::filesystem::path>(); },
                              .client = [] { return std::optional<bridge::LcuConnection>(); },
                              .http = []() -> HttpClient* { return nullptr; }}));
    const Json found = run(R"(
        const ask = (path, options) => fetch("tarn-overlay://localhost/" + path, options);
        const recording = "recording/data/raw/x.mp4";
        const part = await ask(recording, { headers: { Range: "bytes=-3" } });
        const head = await ask(recording, { method: "HEAD" });
        const line = await ask("speech/en-US?text=Ward%20river");
        finish([part.status, await part.text(), part.headers.get("Content-Range"), head.status,
                head.headers.get("Content-Length"), (await line.text()).slice(0, 4)]);
    )");
    EXPECT_EQ(found.to_text(), R"([206,"789","bytes 7-9/10",200,"10","RIFF"])");
}

}
}
