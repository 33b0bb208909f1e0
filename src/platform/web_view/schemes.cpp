/*
 * Helps to serve page requests: looks up request headers, builds plain text responses, chooses a
 * content type from a path and sees that a request gets one answer at most.
 */
#include "platform/web_view/schemes.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel {

// The first match wins, and the view points into this request's headers, so it must not outlive
// them.
std::optional<std::string_view> SchemeRequest::header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (ascii_equal(key, name)) return value;
    return {};
}

SchemeResponse SchemeResponse::text(int status, std::string body) {
    return {.status = status, .headers = {{"Content-Type", "text/plain; charset=utf-8"}}, .body = std::move(body)};
}

SchemeResponder::~SchemeResponder() {
    // An answered or moved-from responder holds an empty function, so only one dropped unanswered
    // sends the 500.
    if (answer_) answer_({.status = 500});
}

void SchemeResponder::answer(SchemeResponse response) {
    // The function is taken out before it is called, so a second answer, or the destructor, finds
    // nothing to call.
    if (auto send = std::exchange(answer_, nullptr)) send(std::move(response));
}

std::string_view content_type_of(std::string_view path) {
    static constexpr std::array<std::pair<std::string_view, std::string_view>, 26> types{{
        {"html", "text/html; charset=utf-8"},
        {"js", "text/javascript; charset=utf-8"},
        {"mjs", "text/javascript; charset=utf-8"},
        {"css", "text/css; charset=utf-8"},
        {"json", "application/json; charset=utf-8"},
        {"map", "application/json; charset=utf-8"},
        {"txt", "text/plain; charset=utf-8"},
        {"md", "text/plain; charset=utf-8"},
        {"xml", "text/xml; charset=utf-8"},
        {"svg", "image/svg+xml"},
        {"png", "image/png"},
        {"jpg", "image/jpeg"},
        {"jpeg", "image/jpeg"},
        {"webp", "image/webp"},
        {"gif", "image/gif"},
        {"ico", "image/x-icon"},
        {"woff", "font/woff"},
        {"woff2", "font/woff2"},
        {"ttf", "font/ttf"},
        {"otf", "font/otf"},
        {"mp3", "audio/mpeg"},
        {"wav", "audio/wav"},
        {"ogg", "audio/ogg"},
        {"mp4", "video/mp4"},
        {"webm", "video/webm"},
        {"wasm", "application/wasm"},
    }};
    auto slash = path.rfind('/');
    auto point = path.rfind('.');
    // A point before the last slash belongs to a folder: "a.b/c" has no extension, while
    // "a/x.min.js" gives "js".
    if (point != path.npos && (slash == path.npos || point > slash)) {
        std::string_view extension = path.substr(point + 1);
        for (const auto& [name, type] : types)
            if (ascii_equal(name, extension)) return type;
    }
    return "application/octet-stream";
}

}
