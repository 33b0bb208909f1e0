/*
 * Answers the web view's requests from the built-in asset table. A request's address is first
 * mapped to the page it means, then resolved to a key of the table, and the file goes out with
 * fixed security headers. HTML pages also get a content policy with a nonce made for that one
 * answer, which is written into the page as well.
 */
#include "app/front_end_pages.hpp"
#include <fmt/format.h>
#include <fmt/ranges.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"

namespace tarnivel::app {

namespace {
// Custom schemes have the form "tarn-overlay://localhost/..." here; where the web view addresses them as hosts, the
// second form stands in the same places.
#define TN_OVERLAY_FILES "tarn-overlay: http://tarn-overlay.localhost"

// Each pair becomes one directive, in this order. security_policy looks for "script-src" and
// "style-src" by name to add hashes and nonce, so renaming either here would silently drop them.
constexpr std::pair<std::string_view, std::string_view> directives[] = {
    {"base-uri", "'self'"},
    {"connect-src", "'self' ipc: http://ipc.localhost " TN_OVERLAY_FILES
                    " https: http://127.0.0.1:* http://localhost:* ws://127.0.0.1:* ws://localhost:*"},
    {"default-src", "'self' customprotocol: asset:"},
    {"font-src", "'self' data: https://fonts.gstatic.com"},
    {"frame-src", "'self'"},
    {"img-src", "'self' asset: http://asset.localhost " TN_OVERLAY_FILES " data: blob: https:"},
    {"media-src", "'self' blob: http://127.0.0.1:* " TN_OVERLAY_FILES},
    {"object-src", "'none'"},
    {"script-src", "'self'"},
    {"style-src", "'self' 'unsafe-inline' https://fonts.googleapis.com"},
};
#undef TN_OVERLAY_FILES

// Stands in the pages' style elements since web/pack.mjs put it there.
constexpr std::string_view nonce_place = "__TARNIVEL_NONCE__";

// Overlays and the companion's windows ask for the root page and say who they are. What they show are pages of their
// own, which load faster.
std::string_view page_for(std::string_view url) {
    // The result is either a literal or the caller's own view, so it mustn't outlive the address
    // passed in. An address that can't be parsed goes on unchanged.
    const auto parsed = Url::parse(url);
    if (!parsed) return url;
    for (const auto& [key, value] : parsed->query_values()) {
        // The overlay key counts only with the value "true", while the companion keys count with
        // any value. "/?overlay=true" gives "/overlay.html"; with "overlay=false" the loop goes on
        // to the next parameter.
        if (key == "overlay" && value == "true") return "/overlay.html";
        if (key == "tarnivel_companion_pet" || key == "tarnivel_companion_surface") return "/companion.html";
    }
    return url;
}

SchemeResponse answer(const AssetTable& table, std::string_view key) {
    auto data = table.get(key);
    if (!data) return SchemeResponse::text(404, "not found");

    SchemeResponse response{.headers = {{"Content-Type", std::string(content_type_of(key))},
                                        {"Cross-Origin-Opener-Policy", "same-origin"},
                                        {"Permissions-Policy", "camera=(), geolocation=(), microphone=()"},
                                        {"X-Content-Type-Options", "nosniff"}}};
    if (key.ends_with(".html")) {
        // Sixteen random bytes make 24 base64 characters. The same value must stand in the header
        // and in the page, or the browser refuses the page's style elements; a new one for each
        // answer keeps it from being known beforehand.
        const std::string nonce = to_base64(random_bytes(16));
        response.headers.emplace_back("Content-Security-Policy", security_policy(table.page_hashes(key), nonce));
        *data = replace_all(std::move(*data), nonce_place, nonce);
    }
    response.body = std::move(*data);
    return response;
}
}

std::string security_policy(const std::vector<std::string_view>& script_hashes, std::string_view nonce) {
    std::string policy;
    for (const auto& [name, sources] : directives) {
        policy += fmt::format("{}{} {}", policy.empty() ? "" : "; ", name, sources);
        if (name == "script-src") policy += fmt::format(" {}", fmt::join(script_hashes, " "));
        if (name == "script-src" || name == "style-src") policy += fmt::format(" 'nonce-{}'", nonce);
    }
    return policy;
}

// The handler keeps its own copy of the table and answers before it returns.
SchemeHandler serve_front_end(AssetTable table) {
    return [table](const SchemeRequest& request, SchemeResponder responder) {
        responder.answer(answer(table, table.resolve(page_for(request.url))));
    };
}

// Only puts the slash in front, "assets/a.js" becoming "/assets/a.js", and skips the mapping of
// addresses to pages.
SchemeResponse front_end_file(const AssetTable& table, std::string_view path) {
    return answer(table, "/" + std::string(path));
}

}
