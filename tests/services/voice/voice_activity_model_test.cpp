#include "services/voice/voice_activity_model.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "support/net/scripted_server.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::voice {
namespace {

class VoiceActivityModelTest : public testing::Test {
protected:
    std::string install(HttpResponse answer) {
        server.answer("GET /vad", std::move(answer));
        const auto installed = model.install(Scope(), *http);
        EXPECT_TRUE(!fs::exists(folder.path() / "companion/vad/silero_vad.onnx.part"));
        return installed ? "installed" : installed.error().text();
    }

    const std::string content = std::string(5000, 'm');
    test::TemporaryFolder folder;
    test::ScriptedServer server;
    std::unique_ptr<HttpClient> http = make_http_client();
    VoiceActivityModel model{
        folder.path(), PublishedFile(Json::object(
                           {{"url", server.url("/vad")}, {"bytes", content.size()}, {"sha256", sha256_hex(content)}}))};
};

TEST_F(VoiceActivityModelTest, IsInstalledOnce) {
    EXPECT_EQ(model.verify().error().text(), "自动听组件尚未安装");
    folder.write("companion/vad/silero_vad.onnx.part", "from a crash");
    EXPECT_EQ(install({.status = 200, .body = content}), "installed");
    EXPECT_TRUE(model.verify());
    EXPECT_EQ(install({.status = 404}), "installed") << "and not fetched again";

    replace_file(model.path(), "M" + content.substr(1)).value();
    EXPECT_EQ(model.verify().error().text(), "自动听组件校验失败");
    EXPECT_EQ(install({.status = 200, .body = content}), "installed");
}

TEST_F(VoiceActivityModelTest, TakesNothingElseForTheModel) {
    EXPECT_EQ(install({.status = 404}), "自动听组件下载失败");
    EXPECT_EQ(install({.status = 200, .body = content + "m"}), "自动听组件大小校验失败");
    EXPECT_EQ(install({.status = 200, .body = "M" + content.substr(1)}), "自动听组件校验失败");
    EXPECT_FALSE(fs::exists(model.path()));
}

}
}
