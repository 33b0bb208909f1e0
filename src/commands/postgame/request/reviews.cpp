#include "commands/postgame/request/reviews.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/failures.hpp"
#include "commands/postgame/payload/native_build.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/recording_supplements.hpp"
#include "commands/postgame/payload/review_labels.hpp"
#include "commands/postgame/request/review_answers.hpp"
#include "commands/postgame/request/upload_payload.hpp"
#include "commands/postgame/review_deadline.hpp"
#include "services/backend/service.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};
constexpr int too_large = 413;

bool is_success(int status) { return status >= 200 && status < 300; }

Json merged_options(const Json& given, const ReviewKind& kind, std::string_view locale) {
    Json options = given.is_object() ? given : Json::object();
    options.set("review_tier", kind.tier);
    options.set("generation_model_type", kind.method);
    options.set("use_reasoner", kind.method == "reasoner");
    options.set("locale", locale);
    return options;
}

// What became of one upload, with the polls that followed it
struct Outcome {
    int status = 0;  // 0: no answer came
    Json answer;
    std::optional<std::int64_t> retry_after;
    bool is_from_poll = false, has_polled = false, has_timed_out = false;
    bool is_not_offered = false;
    std::string error;
};

// One order, from its checks to the stored review
class ReviewExchange {
public:
    ReviewExchange(const bridge::ServiceContext& context, backend::Service& service, UploadMemory& uploads,
                   ReviewCache& cache, const Scope& scope, ReviewOrder order)
        : context_(context),
          service_(service),
          uploads_(uploads),
          cache_(cache),
          scope_(scope),
          order_(std::move(order)),
          kind_(review_kind(text_of(request()["tier"]), text_of(request()["model_type"]))),
          is_deep_(kind_.tier == "deep"),
          can_poll_(is_deep_ || kind_.tier == "debrief") {}

    Result<Json> run() {
        locale_ = TRY(review_locale(context_.settings, request()));
        if (Json refused = check_order(); !refused.is_null()) return refused;
        prepare_envelope();
        const std::vector<std::string> urls = service_.addresses(backend::endpoint::review, first_base());
        if (!fit(urls.empty() ? "" : urls.front())) return payload_too_large_failure(locale_);
        const TimePoint now = scope_.clock().now();
        send_deadline_ = deep_review_deadline(is_deep_, scope_.clock());
        poll_deadline_ = now + review_request_timeout + 1min;
        for (const std::string& url : urls) {
            if (uploads_.budget(url) < budget_ && !fit(url)) return payload_too_large_failure(locale_);
            if (auto result = TRY(ask_at(url))) return *std::move(result);
        }
        return Json::object({{"error", "postgame_review_all_endpoints_failed"}, {"attempts", std::move(attempts_)}});
    }

private:
    const Json& request() const { return order_.request; }
    std::string first_base() const {
        return std::string(json_trimmed_string(first_present_key(request(), {"apiBase", "baseUrl"})));
    }
    Json failure(std::string_view text, std::string_view code, int status) const {
        Json result = Json::object({{"error", native_text(locale_, text)}, {"error_code", code}});
        if (status) result.set("status", status);
        return result;
    }

    // Null, or why the order isn't carried out
    Json check_order() {
        const Json& payload = request()["postgamePayload"];
        if (!payload.is_object()) return Json::object({{"error", native_text(locale_, "review.no_payload")}});
        std::string token = settings::runtime_auth_token(context_.settings).value_or("");
        if (token.empty()) return failure("review.signed_out", "TOKEN_MISSING_OR_STALE", 0);
        if (order_.expected && !order_.expected->is_current(context_)) return account_binding_changed_result();
        auto bound = ReviewRequestContext::make(order_.expected ? order_.expected->account() : review_account(context_),
                                                payload_game_id(payload), std::move(token));
        if (!bound || !payload_matches_request(*bound, payload)) return account_binding_changed_result();
        for (const Json* place : {&request(), &request()["postgameOptions"]})
            for (const char* key : {"gameId", "game_id"})
                if (const Json* id = place->find(key); id && timeline_json_int(*id) != bound->game_id())
                    return account_binding_changed_result();
        bound_ = std::move(bound);
        return {};
    }

    void prepare_envelope() {
        const std::int64_t game_id = bound_->game_id();
        Json payload = std::move(order_.request.member("postgamePayload"));
        const bool is_own = take_native_build_stamp(
            payload, {.game_id = game_id, .account = bound_->account(), .now_ms = scope_.clock().unix_ms()});
        prepare_payload_for_review(
            context_, payload, {.game_id = game_id, .is_deep = is_deep_, .is_own = is_own || order_.has_fresh_payload});

        std::string id(json_trimmed_string(request()["client_request_id"]));
        request_id_ = id.empty() ? fmt::format("pgreview_{}", scope_.clock().unix_ms()) : std::move(id);
        Json options = merged_options(request()["postgameOptions"], kind_, locale_);
        options.set("account_key", bound_->account());
        const Json coach = review_coach_context(context_.bridge, game_id);
        for (const auto& [key, value] : coach.members()) options.set(key, value);
        const Json& power = request()["pregameContext"];
        envelope_ = Json::object({
            {"surface", "review"},
            {"locale", locale_},
            {"tier", kind_.tier},
            {"model_type", kind_.method},
            {"postgameOptions", std::move(options)},
            {"pregameContext", power.is_object() ? power : pregame_power_context(context_.bridge, game_id)},
            {"enable_ai", request()["enable_ai"].as_bool() != false},
            {"client_request_id", request_id_},
            {"postgamePayload", std::move(payload)},
        });
    }

    // Makes the payload small enough for the service, and the text that is sent.
    bool fit(std::string_view url) {
        budget_ = std::min(budget_, uploads_.budget(url));
        if (!fit_payload_to_budget(envelope_.member("postgamePayload"), bound_->game_id(), budget_)) return false;
        text_ = envelope_.to_text();
        compressed_.clear();
        return true;
    }

    backend::Question question(const backend::Endpoint& endpoint, std::string url) const {
        return {.endpoint = endpoint,
                .headers = {{"Content-Type", "application/json"}, {"Accept-Language", locale_}},
                .on_behalf_of = bound_->token(),
                .at = std::move(url),
                .insists = true};
    }

    // Nothing: another address may know more.
    Result<std::optional<Json>> ask_at(const std::string& url) {
        for (;;) {
            if (!bound_->is_current(context_)) return account_binding_changed_result();
            const bool is_compressed = !is_plain_ && uploads_.may_compress(url);
            if (send_deadline_ && scope_.clock().now() >= *send_deadline_) return send_timeout();
            const Outcome outcome = TRY(upload(url, is_compressed));
            if (!bound_->is_current(context_)) return account_binding_changed_result();
            if (is_compressed && !outcome.is_from_poll && is_encoding_rejection(outcome.status, outcome.answer)) {
                uploads_.remember_plain(url, "native");
                is_plain_ = is_plain_retry_ = true;
                continue;
            }
            if (outcome.status == too_large && !std::exchange(has_shrunk_, true)) {
                uploads_.remember_budget(url, budget_after_too_large(outcome.answer));
                if (!fit(url)) return payload_too_large_failure(locale_);
                log::info(target, "retrying review with smaller upload",
                          {{"tier", kind_.tier}, {"request_bytes", text_.size()}});
                continue;
            }
            return judge(url, outcome);
        }
    }

    Json send_timeout() {
        Json result = failure("review.timed_out", "POSTGAME_DEEP_REVIEW_TIMEOUT", 504);
        result.set("attempts", std::move(attempts_));
        return result;
    }

    Result<Outcome> upload(const std::string& url, bool is_compressed) {
        const TimePoint started = scope_.clock().now();
        if (is_compressed && compressed_.empty()) compressed_ = gzip(text_);
        const std::string& body = is_compressed ? compressed_ : text_;
        backend::Question question =
            this->question(backend::endpoint::review,
                           url + (std::exchange(is_plain_retry_, false) ? "?review_encoding_retry=identity" : ""));
        question.headers.emplace_back("X-Request-Id", request_id_);
        question.headers.emplace_back("X-Idempotency-Key", request_id_);
        if (is_compressed) question.headers.emplace_back("Content-Encoding", "gzip");
        question.content = body;
        question.limit = send_deadline_ ? *send_deadline_ - started : review_request_timeout;
        log::info(target, "postgame review request prepared",
                  {{"request_bytes", text_.size()}, {"wire_bytes", body.size()}, {"gzip", is_compressed}});
        const backend::Attempt attempt = service_.ask_once(scope_, std::move(question));
        TRY(scope_.check());
        return classify(url, attempt);
    }

    Result<Outcome> classify(const std::string& url, const backend::Attempt& attempt) {
        const bool is_lost = attempt.error.has_value();
        const std::string_view cause = is_lost ? std::string_view(attempt.error->cause()) : "";
        if (cause == backend::not_offered) return Outcome{.status = attempt.status, .is_not_offered = true};
        const bool has_timed_out =
            cause == http_failure::timeout || attempt.status == 408 || attempt.status == 504 || attempt.status == 524;
        const bool was_never_heard = is_lost && one_of(cause, {http_failure::connect, http_failure::tls});
        if (can_poll_ && !was_never_heard && (is_lost || has_timed_out)) return poll(url, has_timed_out);
        if (is_lost) return Outcome{.has_timed_out = has_timed_out, .error = attempt.error->text()};
        const auto header = find_header(attempt.headers, "Retry-After");
        return Outcome{.status = attempt.status,
                       .answer = parse_review_answer(attempt.body),
                       .retry_after = header ? retry_after_header(*header) : std::nullopt};
    }

    // The service goes on without us: asks it whether it is ready, until it is.
    Result<Outcome> poll(const std::string& url, bool has_timed_out) {
        constexpr std::string_view path = "/review/analyze";
        const Outcome failed{.has_polled = true, .has_timed_out = has_timed_out};
        const std::string poll_url = url.substr(0, url.size() - path.size()) + "/review/execution";
        while (bound_->is_current(context_) && scope_.clock().now() < poll_deadline_) {
            backend::Question question = this->question(backend::endpoint::review_result, poll_url);
            question.content = text_;
            question.limit = poll_deadline_ - scope_.clock().now();
            question.idle_limit = 10s;
            const backend::Attempt attempt = service_.ask_once(scope_, std::move(question));
            TRY(scope_.check());
            const auto body = attempt.json();
            auto state = body ? parse_poll_answer(*body) : std::nullopt;
            if (!state || !bound_->is_current(context_)) return failed;
            if (state->status)
                return Outcome{.status = state->status, .answer = std::move(state->response), .is_from_poll = true};
            const Duration left = poll_deadline_ - scope_.clock().now();
            if (left > Duration::zero()) TRY(scope_.sleep(std::min(state->pause, left)));
        }
        return failed;
    }

    std::optional<Json> judge(const std::string& url, const Outcome& outcome) {
        if (outcome.is_not_offered)
            return failure("review.failed.not_offered.title", backend::not_offered, outcome.status);
        if (outcome.has_polled)
            return failure("review.no_result", "POSTGAME_REQUEST_RESULT_UNAVAILABLE",
                           outcome.has_timed_out ? 504 : 502);
        if (outcome.status == 0) return transport_failure(url, outcome.error);
        return is_success(outcome.status) ? std::optional(review_of(url, outcome)) : refusal(url, outcome);
    }

    std::optional<Json> transport_failure(const std::string& url, const std::string& error) {
        attempts_.push(Json::object({{"url", url}, {"message", error}}));
        if (!is_deep_) return {};
        return Json::object({{"error", error},
                             {"error_code", "POSTGAME_REVIEW_TRANSPORT_FAILED"},
                             {"status", 502},
                             {"attempts", std::move(attempts_)}});
    }

    Json review_of(const std::string& url, const Outcome& outcome) {
        const Json& answer = outcome.answer;
        if (outcome.is_from_poll)
            log::info(target, "postgame review response recovered",
                      {{"game_id", bound_->game_id()}, {"tier", kind_.tier}});
        if (!settings::requested_locale_matches(answer, locale_)) {
            Json result = failure("review.other_language", "POSTGAME_REVIEW_LOCALE_MISMATCH", 409);
            result.set("success", false);
            result.set("locale", locale_);
            return result;
        }
        if (!is_review(answer, kind_.tier)) return empty_review(answer);
        const Json* matches = answer.find("matchData");
        Json review = Json::object({
            {"success", true},
            {"locale", locale_},
            {"url", url},
            {"request_id", request_id_},
            {"postgame_source_version", review_labels::on_demand},
            {"tier", kind_.tier},
            {"model_type", kind_.method},
            {"rawText", first_present_key(answer, {"rawText", "reviewMarkdown", "markdownText"})},
            {"matchData", matches ? *matches : answer["data"]["matchData"]},
            {"data", answer},
        });
        cache_.keep(*bound_, kind_, sha1_hex(text_), review);
        return bound_->is_current(context_) ? std::move(review) : account_binding_changed_result();
    }

    Json empty_review(const Json& answer) const {
        const bool is_debrief = kind_.tier == "debrief";
        const Json& code = review_error_code(answer);
        Json result = Json::object({
            {"success", false},
            {"error", review_error_message(answer, is_debrief ? "Postgame response did not contain a debrief body"
                                                              : native_text(locale_, "review.empty"))},
            {"error_code",
             code.is_text() ? code : Json(is_debrief ? "POSTGAME_DEBRIEF_CONTENT_MISSING" : "POSTGAME_REVIEW_EMPTY")},
        });
        add_retry(result, answer);
        return result;
    }

    std::optional<Json> refusal(const std::string& url, const Outcome& outcome) {
        const Json& answer = outcome.answer;
        const std::string message =
            review_error_message(answer, fmt::format("review analyze failed: {}", outcome.status));
        attempts_.push(Json::object({{"url", url},
                                     {"status", outcome.status},
                                     {"message", message},
                                     {"error_code", review_error_code(answer)}}));
        if (!outcome.is_from_poll && (outcome.status == 404 || outcome.status == 405)) return {};
        Json result = Json::object({{"error", message},
                                    {"error_code", review_error_code(answer)},
                                    {"status", outcome.status},
                                    {"attempts", std::move(attempts_)}});
        add_retry(result, answer);
        if (outcome.retry_after) result.set("retry_after_seconds", *outcome.retry_after);
        return result;
    }

    // Whether and when it is worth another try
    static void add_retry(Json& result, const Json& answer) {
        attach_retry_after(result, answer);
        const Json* own = answer.find("retryable");
        if (const auto flag = (own ? *own : answer["detail"]["retryable"]).as_bool()) result.set("retryable", *flag);
    }

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    UploadMemory& uploads_;
    ReviewCache& cache_;
    const Scope& scope_;
    ReviewOrder order_;
    const ReviewKind kind_;
    const bool is_deep_, can_poll_;
    std::string locale_, request_id_;
    std::optional<ReviewRequestContext> bound_;
    Json envelope_, attempts_ = Json::array();
    std::string text_, compressed_;
    std::size_t budget_ = std::numeric_limits<std::size_t>::max();
    std::optional<TimePoint> send_deadline_;
    TimePoint poll_deadline_;
    bool is_plain_ = false, is_plain_retry_ = false, has_shrunk_ = false;
};

}

Result<Json> Reviews::ask(const Scope& scope, ReviewOrder order) {
    return ReviewExchange(context_, service_, uploads_, cache_, scope, std::move(order)).run();
}

}
