#pragma once
#include <string>
#include <string_view>
#include "commands/postgame/review_access.hpp"

// Reviews that were made are kept: nobody waits for one twice.
namespace tarnivel::commands {

struct ReviewKind {
    std::string tier;    // "deep", "basic" or "debrief"
    std::string method;  // "reasoner" or "chat"
};
ReviewKind review_kind(std::string_view tier, std::string_view method);  // what isn't known becomes the usual one

// Where the database can't be written, a file of earlier releases' form takes it. Failures are only logged.
void cache_review(const ReviewRequestContext& request, const ReviewKind& kind, std::string_view input_hash,
                  const Json& review);

// The command's answer: the review of the match that was asked for, or the best that there is. Reads files.
Result<Json> cached_review(const bridge::ServiceContext& context, const Json& request);

// The language that a request names, else the player's. Fails with "unsupported_client_locale".
Result<std::string> review_locale(const settings::Settings& settings, const Json& request);

}
