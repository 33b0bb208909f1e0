#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tarnivel {

using PageHeaders = std::vector<std::pair<std::string, std::string>>;

struct SchemeRequest {
    std::string method;
    std::string url;
    PageHeaders headers;
    std::string body;
    std::string window;                                                   // the label of the window that asks
    std::optional<std::string_view> header(std::string_view name) const;  // in any case
};

struct SchemeResponse {
    int status = 200;
    PageHeaders headers;  // with the content type
    std::string body;

    static SchemeResponse text(int status, std::string body);
};

// Answers one request, once, from any thread. One that is dropped without an answer answers with status 500.
class SchemeResponder {
public:
    using Answer = std::function<void(SchemeResponse)>;
    explicit SchemeResponder(Answer answer) : answer_(std::move(answer)) {}
    SchemeResponder(SchemeResponder&& other) noexcept : answer_(std::exchange(other.answer_, nullptr)) {}
    SchemeResponder& operator=(SchemeResponder&&) = delete;
    ~SchemeResponder();

    void answer(SchemeResponse response);

private:
    Answer answer_;
};

// Called on the user-interface thread; slow work moves the responder to a task. Ranges are the handler's: it sees the
// request's header and answers with 206.
// Pages fetch and show what a handler serves, but their video and audio elements only play from http, data: and blob:
// addresses. Long recordings therefore need a loopback server; it works from own pages, ranges and seeking included.
using SchemeHandler = std::function<void(SchemeRequest request, SchemeResponder responder)>;

std::string_view content_type_of(std::string_view path);  // by the name's extension, in any case

}
