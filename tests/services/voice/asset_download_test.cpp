/*
 * Runs download_asr_asset against a scripted HTTP server and a temporary folder, with a published
 * file of 1,000 known bytes. Tests put bytes at the target first or script the server's answer,
 * then judge by the returned text, the last Range header and what is left on disk. The retry test
 * also runs the download in a task, so that a manual clock can decide when its pauses end.
 */
#include "services/voice/asset_download.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::voice {
namespace {

const std::string url = "https://models/file", request = "GET " + url;

class AssetDownloadTest : public testing::Test {
protected:
    std::string download(const Scope& scope = Scope()) {
        const auto done = download_asr_asset(
            scope, http,
            {.file = file, .url = url, .target = target, .report = [this](std::uint64_t bytes) { reported = bytes; }});
        return done ? "done" : done.error().text();
    }
    // Looks at the latest request only, and reads "whole" where that had no Range header.
    std::string range_asked() const {
        return std::string(find_header(http.seen().back().headers, "Range").value_or("whole"));
    }

    const std::string content = std::string(600, 'a') + std::string(400, 'b');
    const PublishedFile file{Json::object({{"bytes", content.size()}, {"sha256", sha256_hex(content)}})};
    test::TemporaryFolder folder;
    const fs::path target = folder.path() / "file";
    test::ScriptedHttp http;
    std::uint64_t reported = 0;
};

TEST_F(AssetDownloadTest, GoesOnFromWhatIsThere) {
    folder.write("file", content.substr(0, 600));
    http.answer(request, {.status = 206, .body = content.substr(600)});
    EXPECT_EQ(download(), "done");
    EXPECT_EQ(range_asked(), "bytes=600-");
    EXPECT_EQ(reported, 1000u);
    // The target now has all 1,000 bytes, so a second call succeeds without a request.
    EXPECT_EQ(download(), "done");
    EXPECT_EQ(http.seen().size(), 1u);
}

TEST_F(AssetDownloadTest, BeginsAnewWhereItCantGoOn) {
    http.answer(request, {.status = 200, .body = content});
    folder.write("file", "another 600 bytes");
    EXPECT_EQ(download(), "done") << "the server gives only the whole";
    // With 1,004 bytes there is nothing left to ask for, so the download starts over without a
    // Range.
    folder.write("file", content + "more");
    EXPECT_EQ(download(), "done");
    EXPECT_EQ(range_asked(), "whole");
}

TEST_F(AssetDownloadTest, KeepsNothingElse) {
    // The body is one byte long, so the refusal can come only from the announced 1,001 bytes.
    http.answer(request, {.status = 200, .headers = {{"Content-Length", "1001"}}, .body = "a"});
    EXPECT_EQ(download(), "本地语音组件大小异常，已停止下载");
    http.answer(request, {.status = 200, .body = content + "more"});
    EXPECT_EQ(download(), "本地语音组件大小异常，已停止下载");
    EXPECT_EQ(http.seen().size(), 2u);
    // The size is right here, which leaves the hash to tell the difference.
    http.answer(request, {.status = 200, .body = std::string(1000, 'x')});
    EXPECT_EQ(download(), "本地语音组件校验失败，请重新下载");
    EXPECT_FALSE(fs::exists(target));
}

TEST_F(AssetDownloadTest, TriesEightTimesWithLongerPauses) {
    ManualClock clock;
    std::string outcome;
    folder.write("file", content.substr(0, 600));
    http.fail(request, http_failure::broken);
    TaskPool tasks(clock);
    const Task task = tasks.start("download", [&](const Scope& scope) { outcome = download(scope); });
    // Eight attempts have seven pauses between them, of 400 ms, 800 ms and so on up to 2,800 ms.
    // Waiting for the sleeper first matters: time moved before the pause begins wouldn't count
    // towards it.
    for (int pause = 1; pause < 8; ++pause) {
        ASSERT_TRUE(http.wait_for(request, pause));
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(pause * 400ms - 1ms);
        EXPECT_EQ(http.times_seen(request), pause);
        clock.advance(1ms);
    }
    task.join();
    EXPECT_EQ(http.times_seen(request), 8);
    EXPECT_EQ(outcome, "本地语音组件下载中断，请检查网络后重试");
    EXPECT_EQ(fs::file_size(target), 600u);
}

}
}
