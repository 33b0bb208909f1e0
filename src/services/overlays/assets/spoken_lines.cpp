#include "services/overlays/assets/spoken_lines.hpp"
#include "base/core/urls.hpp"
#include "platform/system/speech.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view folder = "/speech/";
constexpr std::size_t longest_text = 1000;  // bytes; a line is one or two sentences

SchemeResponse sound_of(const SchemeRequest& request) {
    const auto url = Url::parse(request.url);
    const auto values = url->query_values();
    if (values.size() != 1 || values[0].first != "text" || values[0].second.size() > longest_text)
        return SchemeResponse::text(400, "a line to speak is missing");
    auto wav = speech_to_wav(values[0].second, std::string_view(url->path).substr(folder.size()));
    if (!wav) return SchemeResponse::text(503, wav.error().text());
    return {.headers = {{"Content-Type", "audio/wav"}, {"Cache-Control", "no-store"}}, .body = *std::move(wav)};
}

}

bool is_spoken_line(const SchemeRequest& request) {
    const auto url = Url::parse(request.url);
    return url && url->path.starts_with(folder);
}

void serve_spoken_line(TaskPool& tasks, SchemeRequest request, SchemeResponder responder) {
    tasks.start("speech",
                [request = std::move(request), responder = std::make_shared<SchemeResponder>(std::move(responder))](
                    const Scope&) { responder->answer(sound_of(request)); });
}

}
