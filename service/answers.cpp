/*
 * Answers HTTP requests with JSON. to() turns away requests that name an origin, then finds the
 * route by method and path and calls its method. Signing in yields a token; the other routes look
 * for the player by that token before they read the body. A body that can't be parsed counts as
 * empty, so each route needs to cope with missing fields. Questions and reminders end in free
 * functions that need neither an account nor a token.
 */
#include "service/answers.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "service/reader/questions/question_reader.hpp"
#include "service/reader/reminders/reminder_reply.hpp"
#include "services/backend/endpoints.hpp"

namespace tarnivel::service {

namespace {

constexpr log::Target target{"tarnivel_service"};

HttpResponse answer(int status, const Json& content) {
    return {.status = status, .headers = {{"Content-Type", "application/json"}}, .body = content.to_text()};
}

HttpResponse refusal(int status, std::string_view code) { return answer(status, Json::object({{"error", code}})); }

Json user(std::string_view name) { return Json::object({{"role", "user"}, {"username", name}}); }

}

// Method and path must both match exactly; a known path with another method gets the same 404 as
// an unknown one.
const Answers::Route Answers::routes[] = {
    {"POST", "/api/auth/login", &Answers::sign_in},
    {"GET", "/api/users/me", &Answers::who_am_i},
    {"POST", "/api/coach/live-question", &Answers::plan_question},
    {"POST", "/api/coach/reminder-parse", &Answers::read_reminder},
};

HttpResponse Answers::not_offered() { return refusal(404, backend::not_offered); }

// The program names no origin; a browser names that of the page, whatever the page does.
HttpResponse Answers::to(const ServerRequest& request) const {
    // Checked before the route, so a foreign page can't even learn which paths exist.
    if (request.header("origin")) return refusal(403, "foreign_origin");

    const auto route = std::ranges::find_if(
        routes, [&](const Route& r) { return r.method == request.method && r.path == request.path(); });
    return route == std::end(routes) ? not_offered() : (this->*route->answer)(request);
}

// An unreadable body or a missing identifier becomes an empty name, which the accounts refuse, so
// it ends in 401 like any bad name. Only trouble with the file gives 500; its cause goes to the
// log, and the caller gets just the code.
HttpResponse Answers::sign_in(const ServerRequest& request) const {
    const Json asked = parse_json(request.body).value_or(Json());
    const auto account = accounts_.sign_in(asked["identifier"].as_text().value_or(""));
    if (account) return answer(200, Json::object({{"token", account->token}, {"user", user(account->name)}}));
    if (account.error().cause() == "invalid_identifier") return refusal(401, "invalid_identifier");
    log::error(target, "the accounts can't be read or written", {{"error", account.error().text()}});
    return refusal(500, "accounts_unavailable");
}

// The scheme is compared with its case and its space, so "bearer x" names nobody, as does a
// missing header. Since an account keeps one digest, signing in again ends the token before.
std::optional<std::string> Answers::player_of(const ServerRequest& request) const {
    constexpr std::string_view scheme = "Bearer ";
    const std::string_view credentials = request.header("authorization").value_or("");
    return credentials.starts_with(scheme) ? accounts_.name_of(credentials.substr(scheme.size())) : std::nullopt;
}

HttpResponse Answers::who_am_i(const ServerRequest& request) const {
    const auto name = player_of(request);
    return name ? answer(200, user(*name)) : refusal(401, "invalid_token");
}

HttpResponse Answers::plan_question(const ServerRequest& request) const {
    return player_of(request) ? answer_to_question(parse_json(request.body).value_or(Json()))
                              : refusal(401, "invalid_token");
}

HttpResponse Answers::read_reminder(const ServerRequest& request) const {
    return player_of(request) ? answer_to_reminder(parse_json(request.body).value_or(Json()))
                              : refusal(401, "invalid_token");
}

// The two ids go back as they came, so that the caller can tell which question and which snapshot
// the plan belongs to.
HttpResponse answer_to_question(const Json& asked) {
    Json plan = reader::read_question(asked["text"].as_text().value_or(""), asked["snapshot"], asked["previous"]);
    plan.set("assassinTargetGuardVersion", 1);  // it never guesses at whom a question is aimed
    return answer(200, Json::object({{"schemaVersion", "live_question_plan_v2"},
                                     {"requestId", asked["requestId"]},
                                     {"snapshotId", asked["snapshotId"]},
                                     {"plan", std::move(plan)}}));
}

HttpResponse answer_to_reminder(const Json& asked) {
    const auto reply = reader::reply_to_reminder(asked);
    // No reply means 422: the request was well addressed, but its sentence gave nothing to answer
    // with.
    return reply ? answer(200, *reply) : refusal(422, "not_understood");
}

}
