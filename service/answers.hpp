#pragma once
#include "platform/net/loopback_server.hpp"
#include "service/accounts.hpp"

namespace tarnivel::service {

// What it says to a question and to a sentence for a reminder, whoever asks
HttpResponse answer_to_question(const Json& asked);
HttpResponse answer_to_reminder(const Json& asked);

// All that this service knows: see README.md beside this file.
class Answers {
public:
    explicit Answers(Accounts& accounts) : accounts_(accounts) {}

    HttpResponse to(const ServerRequest& request) const;
    static HttpResponse not_offered();

private:
    struct Route {
        std::string_view method, path;
        HttpResponse (Answers::*answer)(const ServerRequest&) const;
    };
    static const Route routes[];

    HttpResponse sign_in(const ServerRequest& request) const;
    HttpResponse who_am_i(const ServerRequest& request) const;
    HttpResponse plan_question(const ServerRequest& request) const;
    HttpResponse read_reminder(const ServerRequest& request) const;
    std::optional<std::string> player_of(const ServerRequest& request) const;  // by the token

    Accounts& accounts_;
};

}
