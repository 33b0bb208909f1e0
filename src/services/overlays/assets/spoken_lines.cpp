#include "services/overlays/assets/spoken_lines.hpp"
#include <algorithm>
#include "base/core/urls.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view folder = "/speech/";
constexpr std::size_t longest_text = 1000;  // bytes; a line is one or two sentences

SchemeResponse sound_of(const SchemeRequest& request) {
    const auto url = Url::parse(request.url);
    std::string text, voice = "viviro";
    for (const auto& [name, value] : url->query_values()) {
        if (name == "text") text = value;
        if (name == "voice") voice = value;
    }
    const auto speaker = speaker_of_voice(voice);
    if (text.empty() || text.size() > longest_text || !speaker)
        return SchemeResponse::text(400, "a line to speak, or its voice, is missing");
    auto wav = speech_to_wav(text, std::string_view(url->path).substr(folder.size()), *speaker);
    if (!wav) return SchemeResponse::text(503, wav.error().text());
    return {.headers = {{"Content-Type", "audio/wav"}, {"Cache-Control", "no-store"}}, .body = *std::move(wav)};
}

}

std::optional<Speaker> speaker_of_voice(std::string_view id) {
    constexpr std::pair<std::string_view, Speaker> voices[] = {{"viviro", Speaker::warm},
                                                               {"didi", Speaker::bright},
                                                               {"partner", Speaker::steady},
                                                               {"commander", Speaker::deep}};
    const auto* found = std::ranges::find(voices, id, &std::pair<std::string_view, Speaker>::first);
    return found == std::end(voices) ? std::nullopt : std::optional(found->second);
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
