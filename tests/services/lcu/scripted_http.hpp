#pragma once
#include <map>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"

namespace tarnivel::lcu {

// A League client's answers without a League client. What has none is a 404.
class ScriptedHttp final : public HttpClient {
public:
    struct Answer {
        int status = 200;
        std::string body;
        std::string failure;  // no answer at all, but this
    };

    void answer(std::string_view path, std::string body, int status = 200) {
        state_.lock()->answers[std::string(path)] = {status, std::move(body), {}};
    }
    void fail_with(std::string_view path, std::string_view failure) {
        state_.lock()->answers[std::string(path)] = {0, {}, std::string(failure)};
    }
    std::function<void(const std::string& path)> on_request;  // before it is answered

    std::vector<std::string> asked() const { return state_.copy().asked; }

    Result<HttpResponse> send(const Scope& scope, HttpRequest request) override {
        TRY(scope.check());
        const std::string path = request.url.substr(request.url.find('/', request.url.find("//") + 2));
        if (on_request) on_request(path);
        auto state = state_.lock();
        state->asked.push_back(path);
        const auto found = state->answers.find(path);
        if (found == state->answers.end()) return HttpResponse{.status = 404};
        if (!found->second.failure.empty()) return fail(found->second.failure);
        return HttpResponse{.status = found->second.status, .body = found->second.body};
    }

private:
    struct State {
        std::map<std::string, Answer> answers;
        std::vector<std::string> asked;
    };
    Guarded<State> state_;
};

}
