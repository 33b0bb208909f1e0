/*
 * Answers HTTP requests from a table that the test fills, and remembers each request. The
 * scripting methods all end in set(), while exchange() records a request, waits as long as its
 * answer is held, and then applies the request's own hooks and body limit. One mutex guards table
 * and record, and one condition wakes both held requests and tests in wait_for().
 */
#include "support/net/scripted_http.hpp"
#include <algorithm>
#include "support/net/request_names.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

static std::string name_of(const HttpRequest& request) { return request.method + " " + request.url; }

void ScriptedHttp::answer(std::string_view request, HttpResponse response) {
    set(request, [response = std::move(response)](const HttpRequest&) { return response; });
}
void ScriptedHttp::answer(std::string_view request, const Json& body, int status) {
    answer(request, {.status = status, .headers = {{"Content-Type", "application/json"}}, .body = body.to_text()});
}
void ScriptedHttp::answer_with(std::string_view request, std::function<HttpResponse(const HttpRequest&)> answer) {
    set(request, std::move(answer));
}
void ScriptedHttp::fail(std::string_view request, std::string_view kind) {
    set(request, [kind = std::string(kind)](const HttpRequest&) { return tarnivel::fail(kind); });
}
void ScriptedHttp::hold(std::string_view request) { set(request, {}); }

// A later answer for the same name replaces the earlier one. The notification lets held requests
// look again.
void ScriptedHttp::set(std::string_view request, Answer answer) {
    std::lock_guard lock(mutex_);
    answers_.insert_or_assign(std::string(request), std::move(answer));
    changed_.notify_all();
}

std::vector<HttpRequest> ScriptedHttp::seen() const {
    std::lock_guard lock(mutex_);
    return seen_;
}
int ScriptedHttp::times_seen(std::string_view request) const {
    std::lock_guard lock(mutex_);
    return count(request);
}
// Counts from the beginning, so a request that came before the call is enough.
bool ScriptedHttp::wait_for(std::string_view request, int times) const {
    std::unique_lock lock(mutex_);
    return Scope().within(patience).wait(lock, changed_, [&] { return count(request) >= times; }).has_value();
}

// The caller holds mutex_.
int ScriptedHttp::count(std::string_view request) const {
    return static_cast<int>(
        std::ranges::count_if(seen_, [&](const HttpRequest& one) { return is_named(name_of(one), request); }));
}

Result<HttpResponse> ScriptedHttp::exchange(const Scope& scope, std::shared_ptr<const HttpRequest> request) {
    Answer answer_now;
    {
        std::unique_lock lock(mutex_);
        // Recorded before the wait, so a test can see a request that is still held.
        seen_.push_back(*request);
        changed_.notify_all();
        const Answer* answer = nullptr;
        // Looks the answer up anew at each wake-up. No entry ends the wait and fails as a
        // connection would; an empty function keeps waiting.
        TRY(scope.wait(lock, changed_, [&] {
            answer = find_by_name(answers_, name_of(*request));
            return !answer || *answer;
        }));
        if (!answer) return tarnivel::fail(std::string(http_failure::connect));
        // Copied so that it can run without the lock. It may then script this client itself, and a
        // replaced entry doesn't matter.
        answer_now = *answer;
    }
    HttpResponse response = TRY(answer_now(*request));
    response.url = request->url;
    // The hook hears of the head without the body, and not of a redirect that the request is going
    // to follow.
    if (request->answered && !request->follows(response.status)) {
        HttpResponse head = response;
        head.body.clear();
        TRY(request->answered(head));
    }
    // A body of exactly the limit still passes.
    if (response.body.size() > request->limits.body) return tarnivel::fail(std::string(http_failure::too_large));
    // Streaming hands the body over, so the returned response has an empty one.
    if (request->receive && response.ok()) TRY(request->receive(std::exchange(response.body, {})));
    return response;
}

}
