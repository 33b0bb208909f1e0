#pragma once
#include "commands/postgame/popup/review_card.hpp"

namespace tarnivel::commands {

// Reads or writes what the player thinks of the review that the card shows, as long as it shows that one. Answers with
// a `status`: "ready", "disabled", "changed" or "failed".
Json rate_review(const Scope& scope, const bridge::ServiceContext& context, backend::Service& service,
                 const ReviewCard& card, const Json& request);

}
