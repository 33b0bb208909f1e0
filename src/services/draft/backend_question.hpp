#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "platform/net/http.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::draft {

// Where the backend may be, in the order in which it is asked: "/api/algo/realtime" of this run's base, then of the
// build's, each also without "/api".
std::vector<std::string> backend_candidate_urls(const settings::Settings& settings, std::string_view path);

// A question as JSON; the token goes along where there is one. Only that nothing came back is a failure.
Result<HttpResponse> post_algo_json(const Scope& scope, HttpClient& http, const std::string& url, const Json& body,
                                    std::string_view token, HttpLimits limits);

}
