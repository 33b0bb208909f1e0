#pragma once
#include <optional>
#include "services/backend/service.hpp"
#include "services/telemetry/consent/gates.hpp"
#include "services/telemetry/queue/queued_package.hpp"

namespace tarnivel::telemetry {

// What telemetry asks of the service, on behalf of one sign-in. It goes nowhere but over HTTPS, so that a service on
// this machine gets nothing.
class TelemetryExchange {
public:
    TelemetryExchange(backend::Service& service, TelemetrySession session)
        : service_(service), session_(std::move(session)) {}

    struct Answer {
        std::optional<Json> json;    // of a success
        std::optional<int> refusal;  // the status of anything else that came back
        bool is_success() const;     // as most answers say it in so many words
    };
    Answer ask(const Scope& scope, const backend::Endpoint& endpoint, std::optional<Json> body = {}) const;
    Answer send_package(const Scope& scope, std::string_view request_id, std::string content,
                        std::uint64_t upload_epoch) const;

private:
    Answer send(const Scope& scope, backend::Question question) const;

    backend::Service& service_;
    const TelemetrySession session_;
};

std::optional<Receipt> read_receipt(const Json& answer);

}
