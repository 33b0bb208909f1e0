#include "platform/net/http.hpp"
#include <curl/curl.h>
#include <algorithm>
#include <deque>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

constexpr std::size_t queued_bytes = 1 << 20;  // of a streamed body, before the server has to wait

struct EasyHandle {
    CURL* curl = curl_easy_init();
    curl_slist* headers = nullptr;
    EasyHandle() = default;
    EasyHandle(const EasyHandle&) = delete;
    ~EasyHandle() {
        curl_easy_cleanup(curl);
        curl_slist_free_all(headers);
    }
};

// One hop of a request. The network thread fills it; the caller waits for it and takes pieces out.
struct Transfer {
    HttpRequest request;
    EasyHandle easy;
    char error_text[CURL_ERROR_SIZE] = "";

    std::mutex mutex;
    std::condition_variable_any changed;
    HttpResponse response;
    std::string pieces;  // of a streamed body, not taken yet
    std::size_t received = 0;
    bool answered = false;  // the head is there
    bool paused = false;
    bool too_large = false;
    std::optional<CURLcode> finished;
};

long milliseconds(Duration duration) {
    const auto count = std::chrono::duration_cast<std::chrono::milliseconds>(duration).count();
    return static_cast<long>(std::clamp<std::int64_t>(count, 1, INT32_MAX));
}

bool is_redirect(int status) {
    return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

std::size_t on_body(char* data, std::size_t, std::size_t size, void* user) {
    auto& transfer = *static_cast<Transfer*>(user);
    std::lock_guard lock(transfer.mutex);
    long status = 0;
    curl_easy_getinfo(transfer.easy.curl, CURLINFO_RESPONSE_CODE, &status);
    const bool streamed = transfer.request.receive && status >= 200 && status < 300;
    if (streamed && transfer.pieces.size() >= queued_bytes) {
        transfer.paused = true;
        return CURL_WRITEFUNC_PAUSE;
    }
    transfer.received += size;
    if (transfer.received > transfer.request.limits.body) {
        transfer.too_large = true;
        return 0;
    }
    (streamed ? transfer.pieces : transfer.response.body).append(data, size);
    if (streamed) transfer.changed.notify_all();
    return size;
}

// An empty line ends the head. Interim answers and redirects that are followed aren't the one that was asked for.
void note_answer(Transfer& transfer) {
    long status = 0;
    char* address = nullptr;
    curl_easy_getinfo(transfer.easy.curl, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(transfer.easy.curl, CURLINFO_EFFECTIVE_URL, &address);
    if (status < 200 || (transfer.request.redirects > 0 && is_redirect(static_cast<int>(status)))) return;
    transfer.response.status = static_cast<int>(status);
    transfer.response.url = address ? address : "";
    transfer.answered = true;
    transfer.changed.notify_all();
}

std::size_t on_header(char* data, std::size_t, std::size_t size, void* user) {
    auto& transfer = *static_cast<Transfer*>(user);
    const std::string_view line = ascii_trim({data, size});
    std::lock_guard lock(transfer.mutex);
    // Another status line begins another answer: what a proxy said before doesn't count.
    if (line.starts_with("HTTP/")) transfer.response.headers.clear();
    if (const std::size_t colon = line.find(':'); colon != line.npos)
        transfer.response.headers.emplace_back(line.substr(0, colon), ascii_trim(line.substr(colon + 1)));
    if (line.empty()) note_answer(transfer);
    return size;
}

std::string_view failure_kind(CURLcode code) {
    switch (code) {
        case CURLE_OPERATION_TIMEDOUT:
            return http_failure::timeout;
        case CURLE_COULDNT_CONNECT:
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY:
            return http_failure::connect;
        case CURLE_SSL_CONNECT_ERROR:
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_CACERT_BADFILE:
        case CURLE_SSL_CERTPROBLEM:
            return http_failure::tls;
        case CURLE_BAD_CONTENT_ENCODING:
            return http_failure::decode;
        default:
            return http_failure::broken;
    }
}

void prepare(Transfer& transfer) {
    HttpRequest& request = transfer.request;
    CURL* curl = transfer.easy.curl;
    auto set = [&](auto option, auto value) { curl_easy_setopt(curl, option, value); };

    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    if (request.method == "HEAD") set(CURLOPT_NOBODY, 1L);
    if (!request.body.empty() || request.method == "POST" || request.method == "PUT") {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
        set(CURLOPT_POSTFIELDS, request.body.data());
    }
    for (const auto& [name, value] : request.headers) {
        const std::string line = value.empty() ? name + ";" : name + ": " + value;
        transfer.easy.headers = curl_slist_append(transfer.easy.headers, line.c_str());
    }
    transfer.easy.headers = curl_slist_append(transfer.easy.headers, "Expect:");
    set(CURLOPT_HTTPHEADER, transfer.easy.headers);

    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_CONNECTTIMEOUT_MS, milliseconds(request.limits.connect));
    set(CURLOPT_TIMEOUT_MS, milliseconds(request.limits.total));
    if (request.limits.idle) {
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, std::max(1L, milliseconds(*request.limits.idle) / 1000));
    }
    if (!request.system_proxy) set(CURLOPT_PROXY, "");
    if (request.decoded) set(CURLOPT_ACCEPT_ENCODING, "");

    if (request.certificates.kind == CertificateRule::Kind::unchecked) {
        set(CURLOPT_SSL_VERIFYPEER, 0L);
        set(CURLOPT_SSL_VERIFYHOST, 0L);
    } else if (request.certificates.kind == CertificateRule::Kind::only) {
        curl_blob authority{request.certificates.authority.data(), request.certificates.authority.size(),
                            CURL_BLOB_COPY};
        set(CURLOPT_CAINFO_BLOB, &authority);
        set(CURLOPT_CAPATH, static_cast<char*>(nullptr));
    }
    set(CURLOPT_ERRORBUFFER, transfer.error_text);
    set(CURLOPT_WRITEFUNCTION, on_body);
    set(CURLOPT_WRITEDATA, &transfer);
    set(CURLOPT_HEADERFUNCTION, on_header);
    set(CURLOPT_HEADERDATA, &transfer);
}

Result<> check_address(const HttpRequest& request) {
    const Url url = TRY(in("request", Url::parse(request.url)));
    if (url.scheme != "http" && url.scheme != "https") return fail("request: not an HTTP address");
    if (request.certificates.kind == CertificateRule::Kind::unchecked && !url.is_loopback())
        return fail("request: certificates may stay unchecked only on this machine");
    if (request.allow) return request.allow(url);
    return {};
}

// The request for the next hop. What names the user doesn't go to another origin.
void follow(HttpRequest& request, int status, std::string address) {
    const auto from = Url::parse(request.url), to = Url::parse(address);
    if (!from || !to || from->origin() != to->origin())
        std::erase_if(request.headers, [](const auto& header) {
            return ascii_equal(header.first, "Authorization") || ascii_equal(header.first, "Cookie");
        });
    if (status == 303 || (status <= 302 && request.method == "POST")) {
        request.method = "GET";
        request.body.clear();
    }
    request.url = std::move(address);
}

class CurlClient final : public HttpClient {
public:
    CurlClient() {
        static const CURLcode initialised = curl_global_init(CURL_GLOBAL_DEFAULT);
        static_cast<void>(initialised);
        multi_ = curl_multi_init();
        thread_ = std::jthread([this](std::stop_token stop) { run(stop); });
    }
    ~CurlClient() override {
        thread_.request_stop();
        curl_multi_wakeup(multi_);
        thread_.join();
        curl_multi_cleanup(multi_);
    }

    Result<HttpResponse> send(const Scope& scope, HttpRequest request) override {
        const TimePoint deadline = std::chrono::steady_clock::now() + request.limits.total;
        for (int hops = 0;; ++hops) {
            TRY(scope.check());
            TRY(check_address(request));
            request.limits.total = std::max<Duration>(deadline - std::chrono::steady_clock::now(), 1ms);
            auto transfer = std::make_shared<Transfer>();
            transfer->request = request;
            HttpResponse response = TRY(perform(scope, transfer));
            if (!is_redirect(response.status) || request.redirects == 0) return response;
            char* next = nullptr;
            curl_easy_getinfo(transfer->easy.curl, CURLINFO_REDIRECT_URL, &next);
            if (!next) {  // it leads nowhere, so it is the answer
                if (request.answered) TRY(request.answered(response));
                return response;
            }
            if (hops >= request.redirects) return fail(std::string(http_failure::redirect));
            follow(request, response.status, next);
        }
    }

private:
    using Shared = std::shared_ptr<Transfer>;

    Result<HttpResponse> perform(const Scope& scope, const Shared& transfer) {
        prepare(*transfer);
        tell([&] { starting_.push_back(transfer); });
        // Whatever ends the wait, the network thread lets go of the transfer.
        AtExit done([&] { tell([&] { leaving_.push_back(transfer); }); });

        if (transfer->request.answered) TRY(hand_over_head(scope, *transfer));
        for (;;) {
            std::string pieces;
            {
                std::unique_lock lock(transfer->mutex);
                TRY(scope.wait(lock, transfer->changed,
                               [&] { return transfer->finished || !transfer->pieces.empty(); }));
                if (transfer->pieces.empty()) break;
                pieces.swap(transfer->pieces);
                if (std::exchange(transfer->paused, false)) tell([&] { resuming_.push_back(transfer); });
            }
            TRY(transfer->request.receive(pieces));
        }
        if (transfer->too_large) return fail(std::string(http_failure::too_large));
        if (*transfer->finished != CURLE_OK) {
            Error error{std::string(failure_kind(*transfer->finished))};
            return std::unexpected(std::move(error).in(
                transfer->error_text[0] ? transfer->error_text : curl_easy_strerror(*transfer->finished)));
        }
        return std::move(transfer->response);
    }

    static Result<> hand_over_head(const Scope& scope, Transfer& transfer) {
        HttpResponse head;
        {
            std::unique_lock lock(transfer.mutex);
            TRY(scope.wait(lock, transfer.changed, [&] { return transfer.finished || transfer.answered; }));
            if (!transfer.answered) return {};
            head = {
                .status = transfer.response.status, .headers = transfer.response.headers, .url = transfer.response.url};
        }
        return transfer.request.answered(head);
    }

    template <class F>
    void tell(F change) {
        {
            std::lock_guard lock(mutex_);
            change();
        }
        curl_multi_wakeup(multi_);
    }

    void run(const std::stop_token& stop) {
        std::map<CURL*, Shared> running;
        while (!stop.stop_requested()) {
            std::vector<Shared> starting, resuming, leaving;
            {
                std::lock_guard lock(mutex_);
                starting.swap(starting_);
                resuming.swap(resuming_);
                leaving.swap(leaving_);
            }
            for (const Shared& transfer : starting) {
                curl_multi_add_handle(multi_, transfer->easy.curl);
                running.emplace(transfer->easy.curl, transfer);
            }
            for (const Shared& transfer : resuming)
                if (running.contains(transfer->easy.curl)) curl_easy_pause(transfer->easy.curl, CURLPAUSE_CONT);
            for (const Shared& transfer : leaving)
                if (running.erase(transfer->easy.curl)) curl_multi_remove_handle(multi_, transfer->easy.curl);

            int active = 0;
            curl_multi_perform(multi_, &active);
            int left = 0;
            while (CURLMsg* message = curl_multi_info_read(multi_, &left))
                if (message->msg == CURLMSG_DONE) finish(running, message->easy_handle, message->data.result);
            curl_multi_poll(multi_, nullptr, 0, 60'000, nullptr);
        }
        for (const auto& [easy, transfer] : running) curl_multi_remove_handle(multi_, easy);
    }

    void finish(std::map<CURL*, Shared>& running, CURL* easy, CURLcode result) {
        auto found = running.find(easy);
        if (found == running.end()) return;
        const Shared transfer = std::move(found->second);
        running.erase(found);
        curl_multi_remove_handle(multi_, easy);

        long status = 0;
        char* address = nullptr;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        curl_easy_getinfo(easy, CURLINFO_EFFECTIVE_URL, &address);
        {
            std::lock_guard lock(transfer->mutex);
            transfer->response.status = static_cast<int>(status);
            transfer->response.url = address ? address : "";
            transfer->finished = result;
        }
        transfer->changed.notify_all();
    }

    CURLM* multi_;
    std::mutex mutex_;
    std::vector<Shared> starting_, resuming_, leaving_;
    std::jthread thread_;
};

}

HttpRequest& HttpRequest::json(const Json& content) {
    body = content.to_text();
    headers.emplace_back("Content-Type", "application/json");
    return *this;
}

std::optional<std::string_view> HttpResponse::header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (ascii_equal(key, name)) return value;
    return {};
}

Result<Json> HttpClient::get_json(const Scope& scope, HttpRequest request) {
    const HttpResponse response = TRY(send(scope, std::move(request)));
    if (!response.ok()) return fail(fmt::format("status {}", response.status));
    auto value = parse_json(response.body);
    if (!value) return std::unexpected(Error(std::string(http_failure::decode)).in(value.error().text()));
    return value;
}

std::unique_ptr<HttpClient> make_http_client() { return std::make_unique<CurlClient>(); }

std::string reason_phrase(int status) {
    static const std::map<int, const char*> phrases{{200, "OK"},
                                                    {201, "Created"},
                                                    {202, "Accepted"},
                                                    {204, "No Content"},
                                                    {206, "Partial Content"},
                                                    {301, "Moved Permanently"},
                                                    {302, "Found"},
                                                    {303, "See Other"},
                                                    {304, "Not Modified"},
                                                    {307, "Temporary Redirect"},
                                                    {308, "Permanent Redirect"},
                                                    {400, "Bad Request"},
                                                    {401, "Unauthorized"},
                                                    {402, "Payment Required"},
                                                    {403, "Forbidden"},
                                                    {404, "Not Found"},
                                                    {405, "Method Not Allowed"},
                                                    {406, "Not Acceptable"},
                                                    {408, "Request Timeout"},
                                                    {409, "Conflict"},
                                                    {410, "Gone"},
                                                    {411, "Length Required"},
                                                    {412, "Precondition Failed"},
                                                    {413, "Payload Too Large"},
                                                    {415, "Unsupported Media Type"},
                                                    {416, "Range Not Satisfiable"},
                                                    {418, "I'm a teapot"},
                                                    {422, "Unprocessable Entity"},
                                                    {423, "Locked"},
                                                    {429, "Too Many Requests"},
                                                    {500, "Internal Server Error"},
                                                    {501, "Not Implemented"},
                                                    {502, "Bad Gateway"},
                                                    {503, "Service Unavailable"},
                                                    {504, "Gateway Timeout"}};
    auto found = phrases.find(status);
    return found == phrases.end() ? "<unknown status code>" : found->second;
}

}
