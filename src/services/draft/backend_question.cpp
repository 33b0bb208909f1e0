#include "services/draft/backend_question.hpp"
#include <algorithm>
#include "services/settings/release_channel.hpp"

namespace tarnivel::draft {

std::vector<std::string> backend_candidate_urls(const settings::Settings& settings, std::string_view path) {
    constexpr std::string_view prefix = "/api";
    std::vector<std::string> bases, urls;
    for (const std::string& base : {settings::resolve_api_base_url(settings), settings::compiled_api_base_url()}) {
        std::string trimmed = settings::trim_base_url(base);
        if (trimmed.empty() || std::ranges::find(bases, trimmed) != bases.end()) continue;
        urls.push_back(trimmed + std::string(path));
        urls.push_back(trimmed + std::string(path.substr(prefix.size())));
        bases.push_back(std::move(trimmed));
    }
    return urls;
}

Result<HttpResponse> post_algo_json(const Scope& scope, HttpClient& http, const std::string& url, const Json& body,
                                    std::string_view token, HttpLimits limits) {
    HttpRequest request{.method = "POST", .url = url, .limits = limits};
    if (!token.empty()) request.headers.emplace_back("Authorization", fmt::format("Bearer {}", token));
    request.json(body);
    return http.send(scope, std::move(request));
}

}
