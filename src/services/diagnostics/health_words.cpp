#include "services/diagnostics/health_words.hpp"
#include <fmt/format.h>
#include "base/core/text.hpp"
#include "services/diagnostics/reported_windows.hpp"

namespace tarnivel::diagnostics {

namespace {

struct WordFor {
    std::string_view sign, word;
};

// By how a route begins
constexpr WordFor routes[] = {{"/review", "/review"},
                              {"/reminder", "/reminders"},
                              {"/growth", "/growth"},
                              {"/profile", "/profile"},
                              {"/setting", "/settings"},
                              {"/member", "/membership"},
                              {"/pricing", "/membership"},
                              {"/overlay", "/overlay"},
                              {"/aram", "/aram"},
                              {"/mayhem", "/aram"},
                              {"/bp", "/bp"},
                              {"/auth", "/auth"},
                              {"/login", "/auth"}};

// By what a message holds, in lower case; the first one counts.
constexpr WordFor errors[] = {{"chunkloaderror", "ChunkLoadError"},
                              {"loading chunk", "ChunkLoadError"},
                              {"failed to fetch dynamically imported module", "ChunkLoadError"},
                              {"importing a module script failed", "ChunkLoadError"},
                              {"typeerror", "TypeError"},
                              {"referenceerror", "ReferenceError"},
                              {"syntaxerror", "SyntaxError"},
                              {"rangeerror", "RangeError"},
                              {"urierror", "URIError"},
                              {"evalerror", "EvalError"},
                              {"aborterror", "AbortError"},
                              {"domexception", "DOMException"},
                              {"securityerror", "SecurityError"},
                              {"networkerror", "NetworkError"},
                              {"failed to fetch", "NetworkError"},
                              {"error", "Error"}};

std::string_view without_query(std::string_view address) {
    address = trim(address);
    return address.substr(0, address.find_first_of("?#"));
}

bool is_place(std::optional<std::uint64_t> number) { return number && *number >= 1 && *number <= 9'999'999; }

}

std::string_view health_surface_name(std::string_view window_label) {
    const std::string_view known = reported_window(window_label);
    return known.empty() ? "other" : known;
}

std::string_view health_route_bucket(std::string_view route) {
    route = without_query(route);
    for (const std::string_view channel : {"/__beta", "/__staging"})
        if (route.starts_with(channel)) {
            route.remove_prefix(channel.size());
            break;
        }
    if (one_of(route, {"", "/", "/index.html"})) return "/";
    for (const auto& [begin, bucket] : routes)
        if (route.starts_with(begin)) return bucket;
    return "/other";
}

std::string_view health_error_type(std::string_view kind, std::string_view message) {
    if (kind == "media_playback_error") return "MediaError";
    const std::string told = to_lower(trim(message));
    for (const auto& [sign, type] : errors)
        if (told.contains(sign)) return type;
    return "Unknown";
}

std::string health_asset_location(std::string_view file, std::optional<std::uint64_t> line,
                                  std::optional<std::uint64_t> column) {
    file = without_query(file);
    // npos + 1 is the beginning.
    std::string name(first_characters(file.substr(file.find_last_of("/\\") + 1), 80));
    if (name.empty() || name.contains("..")) return {};
    if (!is_place(line)) return name;
    name += fmt::format(":{}", *line);
    if (is_place(column)) name += fmt::format(":{}", *column);
    return name;
}

}
