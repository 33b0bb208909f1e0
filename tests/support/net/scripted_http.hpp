#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "platform/net/http.hpp"

namespace tarnivel::test {

// An HTTP client without a network. It keeps every rule of the real one (redirects, checks, limits, streaming), but the
// answers come from the test. A request is named like "GET https://host/path"; without a query the name holds for all
// queries. What nobody has scripted fails with "connect".
class ScriptedHttp final : public HttpClient {
public:
    void answer(std::string_view request, HttpResponse response);
    void answer(std::string_view request, const Json& body, int status = 200);
    void answer_with(std::string_view request, std::function<HttpResponse(const HttpRequest&)> answer);
    void fail(std::string_view request, std::string_view kind);  // one of http_failure
    void hold(std::string_view request);                         // no answer, until there is another one

    std::vector<HttpRequest> seen() const;
    int times_seen(std::string_view request) const;
    bool wait_for(std::string_view request, int times = 1) const;  // false when it doesn't come

private:
    using Answer = std::function<Result<HttpResponse>(const HttpRequest&)>;  // empty: held
    Result<HttpResponse> exchange(const Scope& scope, std::shared_ptr<const HttpRequest> request) override;
    int count(std::string_view request) const;
    void set(std::string_view request, Answer answer);

    mutable std::mutex mutex_;
    mutable std::condition_variable_any changed_;
    std::map<std::string, Answer, std::less<>> answers_;
    std::vector<HttpRequest> seen_;
};

}
