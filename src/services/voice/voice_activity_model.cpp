#include "services/voice/voice_activity_model.hpp"
#include <fstream>
#include "base/core/hashing.hpp"

namespace tarnivel::voice {

VoiceActivityModel::VoiceActivityModel(const std::filesystem::path& data_folder, PublishedFile file)
    : path_(data_folder / "companion" / "vad" / "silero_vad.onnx"), file_(std::move(file)) {}

Result<> VoiceActivityModel::verify() const { return verify(path_); }

Result<> VoiceActivityModel::verify(const std::filesystem::path& path) const {
    std::error_code error;
    if (std::filesystem::file_size(path, error) != file_.bytes || error) return fail("自动听组件尚未安装");
    const auto digest = file_sha256_hex(path);
    if (!digest) return fail("无法读取自动听组件");
    if (*digest != file_.sha256) return fail("自动听组件校验失败");
    return {};
}

Result<> VoiceActivityModel::install(const Scope& scope, HttpClient& http) {
    const auto permit = TRY(one_install_.acquire(scope));
    if (verify()) return {};
    std::error_code error;
    std::filesystem::create_directories(path_.parent_path(), error);
    if (error) return fail("无法创建自动听组件目录");
    std::filesystem::path part = path_;
    part += ".part";
    const AtExit clean_up([&] {
        std::error_code ignored;
        std::filesystem::remove(part, ignored);
    });
    TRY(download(scope, http, part));
    if (!verify(part)) return fail("自动听组件校验失败");
    std::filesystem::rename(part, path_, error);
    if (error) return fail("自动听组件安装失败");
    return {};
}

Result<> VoiceActivityModel::download(const Scope& scope, HttpClient& http, const std::filesystem::path& to) const {
    constexpr std::size_t largest = 1 << 20;
    std::ofstream file(to, std::ios::binary | std::ios::trunc);
    if (!file) return fail("无法保存自动听组件");
    bool has_begun = false;
    HttpRequest request{.url = file_.url,
                        .headers = {{"User-Agent", "Tarnivel-Desktop/2 voice-activity-model-installer"}},
                        .limits = {.connect = 15s, .total = 120s, .body = largest},
                        .decoded = false,
                        .redirects = 5};
    // What these two refuse with is the answer for the user; all other errors are the network's.
    std::string refusal;
    const auto refuse = [&](const char* why) {
        refusal = why;
        return fail(why);
    };
    request.answered = [&](const HttpResponse& head) -> Result<> {
        const auto size = head.header("content-length");
        if (head.ok() && size && *size != std::to_string(file_.bytes)) return refuse("自动听组件大小校验失败");
        return {};
    };
    request.receive = [&](std::string_view piece) -> Result<> {
        has_begun = true;
        if (!file.write(piece.data(), static_cast<std::streamsize>(piece.size()))) return refuse("无法保存自动听组件");
        return {};
    };
    const auto response = http.send(scope, std::move(request));
    if (!refusal.empty()) return fail(refusal);
    if (!response)
        return fail(response.error().cause() == http_failure::too_large ? "自动听组件大小异常"
                    : has_begun                                         ? "自动听组件下载中断"
                                                                        : "自动听组件下载失败");
    if (!response->ok()) return fail("自动听组件下载失败");
    if (!file.flush()) return fail("无法保存自动听组件");
    return {};
}

}
