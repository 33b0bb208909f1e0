#include "services/draft/backend_question.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::draft {

std::vector<std::string> backend_candidate_urls(const settings::Settings& settings, std::string_view path) {
    constexpr std::string_view prefix = "/api";
    std::vector<std::string> urls;
    for (const std::string& base : settings::runtime_api_bases(settings))
        for (const std::string_view each : {path, path.substr(prefix.size())}) urls.push_back(base + std::string(each));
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
