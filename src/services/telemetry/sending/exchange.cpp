/*
 * Sends telemetry requests for one session and reduces what comes back to an Answer. ask() and
 * send_package() build the question, and both hand it to send(), which checks the address, adds
 * the session's token and separates a usable body from the status of a refusal. read_receipt()
 * picks the receipt out of such a body.
 */
#include "services/telemetry/sending/exchange.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::telemetry {

namespace {

// An address that can't be parsed is turned down too, just like one with another scheme, user
// info, a query or a fragment.
bool is_safe_address(std::string_view address) {
    const auto url = Url::parse(address);
    return url && url->scheme == "https" && url->user_info.empty() && !url->query && !url->fragment;
}

// A form with two fields, as browsers send them
std::string form(std::string_view boundary, const Json& metadata, std::string package) {
    const std::string head = fmt::format(
        "--{0}\r\nContent-Disposition: form-data; name=\"metadata\"\r\n\r\n{1}\r\n"
        "--{0}\r\nContent-Disposition: form-data; name=\"package_file\"; filename=\"match.zip\"\r\n"
        "Content-Type: application/zip\r\n\r\n",
        boundary, metadata.to_text());
    package.insert(0, head);
    package += fmt::format("\r\n--{}--\r\n", boundary);
    return package;
}

}

bool TelemetryExchange::Answer::is_success() const { return json && (*json)["status"].as_text() == "success"; }

TelemetryExchange::Answer TelemetryExchange::ask(const Scope& scope, const backend::Endpoint& endpoint,
                                                 std::optional<Json> body) const {
    return send(scope, {.endpoint = endpoint, .body = std::move(body), .limit = 15s});
}

TelemetryExchange::Answer TelemetryExchange::send_package(const Scope& scope, std::string_view request_id,
                                                          std::string content, std::uint64_t upload_epoch) const {
    // The form and the Content-Type header must carry the same boundary, or the receiver couldn't
    // tell the two parts apart.
    const std::string boundary = "tarnivel-" + random_uuid();
    const Json metadata = Json::object({{"request_id", request_id}, {"upload_epoch", upload_epoch}});
    return send(scope, {.endpoint = backend::endpoint::telemetry_package,
                        .content = form(boundary, metadata, std::move(content)),
                        .headers = {{"Content-Type", "multipart/form-data; boundary=" + boundary}},
                        .limit = 30min});
}

TelemetryExchange::Answer TelemetryExchange::send(const Scope& scope, backend::Question question) const {
    // The empty Answer has neither json nor refusal. The caller gets the same when nothing came
    // back (status 0) and when a successful answer isn't valid JSON, so it can't tell these cases
    // apart.
    if (!is_safe_address(service_.first_address())) return {};
    question.on_behalf_of = session_.token;
    // What the player wants, and packages, which have pauses of their own, aren't held back by an earlier silence.
    question.insists = question.endpoint.method != "GET";
    const backend::Attempt attempt = service_.ask_once(scope, std::move(question));
    if (!attempt.is_successful())
        return {.refusal = attempt.status == 0 ? std::nullopt : std::optional(attempt.status)};
    auto json = attempt.json();
    return {.json = json ? std::optional(*std::move(json)) : std::nullopt};
}

// All three fields must be there with the right type, besides the status; a partial receipt is
// dropped as a whole.
std::optional<Receipt> read_receipt(const Json& answer) {
    const auto report = answer["report_id"].as_text(), sha256 = answer["sha256"].as_text();
    const auto size = answer["size_bytes"].as_u64();
    if (answer["status"].as_text() != "success" || !report || !sha256 || !size) return {};
    return Receipt{std::string(*report), std::string(*sha256), *size};
}

}
