#include <curl/curl.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <algorithm>
#include "base/core/text.hpp"
#include "platform/net/http.hpp"
#include "platform/system/users.hpp"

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

// A request on its way. The network thread fills it; the caller waits for it and takes pieces out.
struct Transfer {
    explicit Transfer(std::shared_ptr<const HttpRequest> asked) : request(std::move(asked)) {}

    const std::shared_ptr<const HttpRequest> request;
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

void note_status(Transfer& transfer) {
    long status = 0;
    char* address = nullptr;
    curl_easy_getinfo(transfer.easy.curl, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(transfer.easy.curl, CURLINFO_EFFECTIVE_URL, &address);
    transfer.response.status = static_cast<int>(status);
    transfer.response.url = address ? address : "";
}

std::size_t on_header(char* data, std::size_t, std::size_t size, void* user) {
    auto& transfer = *static_cast<Transfer*>(user);
    const std::string_view line = ascii_trim({data, size});
    std::lock_guard lock(transfer.mutex);
    // Another status line begins another answer: what was said before the final one doesn't count.
    if (line.starts_with("HTTP/")) transfer.response.headers.clear();
    if (const std::size_t colon = line.find(':'); colon != line.npos)
        transfer.response.headers.emplace_back(line.substr(0, colon), ascii_trim(line.substr(colon + 1)));
    if (!line.empty()) return size;
    note_status(transfer);
    transfer.answered = transfer.response.status >= 200;
    transfer.changed.notify_all();
    return size;
}

std::size_t on_body(char* data, std::size_t, std::size_t size, void* user) {
    auto& transfer = *static_cast<Transfer*>(user);
    std::lock_guard lock(transfer.mutex);
    const bool streamed = transfer.request->receive && transfer.response.ok();
    if (streamed && transfer.pieces.size() >= queued_bytes) {
        transfer.paused = true;
        return CURL_WRITEFUNC_PAUSE;
    }
    transfer.received += size;
    if (transfer.received > transfer.request->limits.body) {
        transfer.too_large = true;
        return 0;
    }
    (streamed ? transfer.pieces : transfer.response.body).append(data, size);
    if (streamed) transfer.changed.notify_all();
    return size;
}

std::string_view failure_kind(CURLcode code) {
    switch (code) {
        case CURLE_OPERATION_TIMEDOUT:
            return http_failure::timeout;
        case CURLE_COULDNT_CONNECT:
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_ABORTED_BY_CALLBACK:  // a stranger listens there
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

// Some requests carry secrets.
int refuse_strangers(void*, char* address, char* own_address, int port, int own_port) {
    const bool is_players = player_answers({address, static_cast<std::uint16_t>(port)},
                                           {own_address, static_cast<std::uint16_t>(own_port)});
    return is_players ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
}

// The names that the library was given are tried first.
int accept_local_address(int accepted, X509_STORE_CTX* chain) {
    if (accepted || X509_STORE_CTX_get_error(chain) != X509_V_ERR_HOSTNAME_MISMATCH) return accepted;
    if (X509_check_ip_asc(X509_STORE_CTX_get0_cert(chain), "127.0.0.1", 0) != 1) return 0;
    X509_STORE_CTX_set_error(chain, X509_V_OK);
    return 1;
}

// All of it is kept with the context: a connection may be used by later requests.
CURLcode expect_local_name(CURL*, void* context, void* name) {
    const auto tls = static_cast<SSL_CTX*>(context);
    X509_VERIFY_PARAM* rules = SSL_CTX_get0_param(tls);
    X509_VERIFY_PARAM_set_auth_level(rules, 0);
    X509_VERIFY_PARAM_set_hostflags(rules, X509_CHECK_FLAG_ALWAYS_CHECK_SUBJECT);
    SSL_CTX_set_verify(tls, SSL_VERIFY_PEER, accept_local_address);
    return X509_VERIFY_PARAM_set1_host(rules, static_cast<const char*>(name), 0) == 1 ? CURLE_OK
                                                                                      : CURLE_SSL_CERTPROBLEM;
}

void prepare(Transfer& transfer) {
    const HttpRequest& request = *transfer.request;
    CURL* curl = transfer.easy.curl;
    auto set = [&](auto option, auto value) { curl_easy_setopt(curl, option, value); };
    auto add_header = [&](const std::string& line) {
        transfer.easy.headers = curl_slist_append(transfer.easy.headers, line.c_str());
    };

    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    if (request.method == "HEAD") set(CURLOPT_NOBODY, 1L);
    if (!request.body.empty() || request.method == "POST" || request.method == "PUT") {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
        set(CURLOPT_POSTFIELDS, request.body.data());
        // The library would call any body a form; the last header of a name counts.
        add_header("Content-Type:");
    }
    add_header("Expect:");
    for (const auto& [name, value] : request.headers) add_header(value.empty() ? name + ";" : name + ": " + value);
    set(CURLOPT_HTTPHEADER, transfer.easy.headers);

    set(CURLOPT_NOSIGNAL, 1L);
    // A request that is given up mustn't hold up the others until its name has been looked up.
    set(CURLOPT_QUICK_EXIT, 1L);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_CONNECTTIMEOUT_MS, milliseconds(request.limits.connect));
    set(CURLOPT_TIMEOUT_MS, milliseconds(request.limits.total));
    if (request.limits.idle) {
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, (milliseconds(*request.limits.idle) + 999) / 1000);
    }
    const auto url = Url::parse(request.url);
    const bool stays_here = url && url->is_loopback();
    if (stays_here) set(CURLOPT_PREREQFUNCTION, refuse_strangers);
    if (!request.system_proxy || stays_here) set(CURLOPT_PROXY, "");
    if (request.decoded) set(CURLOPT_ACCEPT_ENCODING, "");
    if (request.http_1) set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));

    if (request.certificates.kind == CertificateRule::Kind::unchecked) {
        set(CURLOPT_SSL_VERIFYPEER, 0L);
        set(CURLOPT_SSL_VERIFYHOST, 0L);
    } else if (request.certificates.kind == CertificateRule::Kind::only) {
        const std::string& authority = request.certificates.authority;
        curl_blob blob{const_cast<char*>(authority.data()), authority.size(), CURL_BLOB_COPY};
        set(CURLOPT_CAINFO_BLOB, &blob);
        set(CURLOPT_CAPATH, static_cast<char*>(nullptr));
        if (const std::string& name = request.certificates.local_name; !name.empty()) {
            set(CURLOPT_SSL_VERIFYHOST, 0L);  // done in its place:
            set(CURLOPT_SSL_CTX_FUNCTION, expect_local_name);
            set(CURLOPT_SSL_CTX_DATA, const_cast<char*>(name.c_str()));
        }
    }
    set(CURLOPT_ERRORBUFFER, transfer.error_text);
    set(CURLOPT_WRITEFUNCTION, on_body);
    set(CURLOPT_WRITEDATA, &transfer);
    set(CURLOPT_HEADERFUNCTION, on_header);
    set(CURLOPT_HEADERDATA, &transfer);
}

class Transfers final : public HttpClient {
public:
    Transfers() {
        static const CURLcode initialised = curl_global_init(CURL_GLOBAL_DEFAULT);
        static_cast<void>(initialised);
        multi_ = curl_multi_init();
        thread_ = std::jthread([this](std::stop_token stop) { run(stop); });
    }
    ~Transfers() override {
        thread_.request_stop();
        curl_multi_wakeup(multi_);
        thread_.join();
        curl_multi_cleanup(multi_);
    }

private:
    using Shared = std::shared_ptr<Transfer>;

    Result<HttpResponse> exchange(const Scope& scope, std::shared_ptr<const HttpRequest> request) override {
        const auto transfer = std::make_shared<Transfer>(std::move(request));
        prepare(*transfer);
        tell([&] { starting_.push_back(transfer); });
        // Whatever ends the wait, the network thread lets go of the transfer.
        AtExit done([&] { tell([&] { leaving_.push_back(transfer); }); });

        if (transfer->request->answered) TRY(hand_over_head(scope, *transfer));
        TRY(hand_over_body(scope, transfer));
        if (transfer->too_large) return fail(std::string(http_failure::too_large));
        if (const CURLcode code = *transfer->finished; code != CURLE_OK)
            return std::unexpected(Error(std::string(failure_kind(code)))
                                       .in(transfer->error_text[0] ? transfer->error_text : curl_easy_strerror(code)));
        return std::move(transfer->response);
    }

    // Until everything is there; a body that is streamed goes out in pieces.
    Result<> hand_over_body(const Scope& scope, const Shared& transfer) {
        for (;;) {
            std::string pieces;
            {
                std::unique_lock lock(transfer->mutex);
                TRY(scope.wait(lock, transfer->changed,
                               [&] { return transfer->finished || !transfer->pieces.empty(); }));
                if (transfer->pieces.empty()) return {};
                pieces.swap(transfer->pieces);
                if (std::exchange(transfer->paused, false)) tell([&] { resuming_.push_back(transfer); });
            }
            TRY(transfer->request->receive(pieces));
        }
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
        return transfer.request->follows(head.status) ? Result<>() : transfer.request->answered(head);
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
            take_orders(running);
            int active = 0, left = 0;
            curl_multi_perform(multi_, &active);
            while (CURLMsg* message = curl_multi_info_read(multi_, &left))
                if (message->msg == CURLMSG_DONE) finish(running, message->easy_handle, message->data.result);
            curl_multi_poll(multi_, nullptr, 0, 60'000, nullptr);
        }
        for (const auto& [easy, transfer] : running) curl_multi_remove_handle(multi_, easy);
    }

    void take_orders(std::map<CURL*, Shared>& running) {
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
    }

    void finish(std::map<CURL*, Shared>& running, CURL* easy, CURLcode result) {
        const auto found = running.extract(easy);
        if (found.empty()) return;
        Transfer& transfer = *found.mapped();
        curl_multi_remove_handle(multi_, easy);
        {
            std::lock_guard lock(transfer.mutex);
            note_status(transfer);
            transfer.finished = result;
        }
        transfer.changed.notify_all();
    }

    CURLM* multi_;
    std::mutex mutex_;
    std::vector<Shared> starting_, resuming_, leaving_;
    std::jthread thread_;
};

}

std::unique_ptr<HttpClient> make_http_client() { return std::make_unique<Transfers>(); }

}
