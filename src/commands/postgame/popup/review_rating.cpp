/*
 * Handles one request to read or write the rating of a review: checks it, asks the backend once
 * and reduces the reply to a single status. The hash of the text on the card ties the steps
 * together. It is taken before the request, sent along with a write, and compared again once the
 * reply is in, so an answer about a text that is no longer shown is dropped.
 */
#include "commands/postgame/popup/review_rating.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/backend/service.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view disabled = "disabled", failed = "failed", stale = "changed";

Json outcome(std::string_view status) { return Json::object({{"status", status}}); }

// Why this can't be written; empty when it can.
std::string_view refusal_of(const Json& request, std::string_view shown_hash) {
    // Both limits are inclusive: five reasons and a note of 60 characters pass, six reasons or 61
    // characters fail.
    constexpr std::size_t most_reasons = 5, longest_note = 60;
    const std::string_view rating = text_of(request["rating"]);
    const Json &reasons = request["reasons"], &note = request["note"];
    // Comes before the other checks, so that a request about an older text gets "changed" even if
    // its rating is malformed too.
    if (text_of(request["bodySha256"]) != shown_hash) return stale;
    // "useful" must come without reasons and with a null note; an empty string as the note is
    // already refused.
    if (!one_of(rating, {"useful", "not_useful"}) || (rating == "useful" && (!reasons.empty() || !note.is_null())))
        return failed;
    const bool are_known = std::ranges::all_of(reasons.items(), [](const Json& reason) {
        return one_of(reason, {"wrong", "unclear", "too_vague", "not_doable", "already_knew"});
    });
    return reasons.size() > most_reasons || !are_known || count_characters(text_of(note)) > longest_note ? failed : "";
}

// Only a number in its usual form names a match.
std::int64_t match_of(std::string_view text) {
    // The number has to print back as the same text: "42" gives 42, while "042" and "+42" give 0.
    const auto id = parse_i64(text);
    return id && std::to_string(*id) == text ? *id : 0;
}

Json judge_answer(const backend::Attempt& attempt, std::string_view game_id) {
    constexpr int unauthorized = 401, not_found = 404, conflict = 409;
    constexpr std::size_t hash_digits = 64;
    if (attempt.status == 0) return outcome(failed);
    const Json answer = parse_json(attempt.body).value_or(Json());
    if (attempt.status == unauthorized || attempt.status == not_found || answer["enabled"].as_bool() == false)
        return outcome(disabled);
    // Has to come before the check for success below, which would turn this conflict into
    // "failed".
    if (attempt.status == conflict && answer["detail"]["code"].as_text() == "review_rating_body_changed")
        return outcome(stale);
    const std::string_view hash = text_of(answer["body_sha256"]);
    // The whole reply is passed on as `state`, so match, tier and hash are checked first. A hash
    // with a capital "A" fails, since it differs from its lower-case form.
    if (!attempt.is_successful() || answer["enabled"].as_bool() != true || answer["game_id"].as_text() != game_id ||
        answer["tier"].as_text() != "debrief" || !is_hex(hash, hash_digits) || hash != ascii_lower(hash))
        return outcome(failed);
    return Json::object({{"status", "ready"}, {"state", answer}});
}

}

Json rate_review(const Scope& scope, const bridge::ServiceContext& context, backend::Service& service,
                 const ReviewCard& card, const Json& request) {
    const std::string_view game_id = text_of(request["gameId"]), locale = text_of(request["locale"]);
    const bool writes = request["action"].as_text() == "write";
    if (!request["gameId"].is_text() || !request["locale"].is_text() ||
        (!writes && request["action"].as_text() != "read"))
        return outcome(failed);
    const auto player = ReviewRequestContext::make(review_account(context), match_of(game_id),
                                                   settings::runtime_auth_token(context.settings).value_or(""));
    if (!player || !settings::normalize_client_locale(locale)) return outcome(disabled);
    const auto shown_text = [&] { return card.shown_text_hash(player->account(), player->game_id(), locale); };
    const auto hash = shown_text();
    if (!hash) return outcome(disabled);

    backend::Question question{.endpoint = writes ? backend::endpoint::rate_review : backend::endpoint::review_rating,
                               .headers = {{"X-Client-Version", std::string(program_version)}},
                               .limit = 10s,
                               .on_behalf_of = player->token(),
                               .insists = writes};
    // These four fields serve both ways: as the start of the body for a write, as the query for a
    // read.
    Json rating = Json::object(
        {{"account_key", player->account()}, {"game_id", game_id}, {"locale", locale}, {"tier", "debrief"}});
    if (writes) {
        // Returns before anything is sent, so a refused write never reaches the backend.
        if (const auto refusal = refusal_of(request, *hash); !refusal.empty()) return outcome(refusal);
        rating.set("body_sha256", *hash);
        rating.set("rating", request["rating"]);
        if (request["rating"].as_text() == "not_useful") {
            // Reasons that aren't an array, such as a missing field, are sent as an empty one.
            rating.set("reasons", request["reasons"].is_array() ? request["reasons"] : Json::array());
            if (request["note"].is_text()) rating.set("note", request["note"]);
        }
        question.body = std::move(rating);
    } else {
        for (const auto& [key, value] : std::as_const(rating).members())
            question.query.emplace_back(key, text_of(value));
    }
    const backend::Attempt attempt = service.ask_once(scope, std::move(question));
    // Account, match or text may have changed during the request. A write may have arrived by
    // then; just its answer is replaced by "disabled".
    return player->is_current(context) && shown_text() == hash ? judge_answer(attempt, game_id) : outcome(disabled);
}

}
