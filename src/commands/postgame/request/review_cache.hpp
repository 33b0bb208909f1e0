#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "commands/postgame/review_access.hpp"

// Reviews that were made are kept: nobody waits for one twice.
namespace tarnivel::commands {

struct ReviewKind {
    std::string tier;    // "deep", "basic" or "debrief"
    std::string method;  // "reasoner" or "chat"
    bool operator==(const ReviewKind&) const = default;
};
ReviewKind review_kind(std::string_view tier, std::string_view method);  // what isn't known becomes the usual one

class ReviewCache {
public:
    explicit ReviewCache(const bridge::ServiceContext& context) : context_(context) {}

    // Where the database can't be written, a file of earlier releases' form takes it. What a full disk has no room for
    // waits here until there is some. Other failures are only logged.
    void keep(const ReviewRequestContext& request, const ReviewKind& kind, std::string_view input_hash,
              const Json& review);

    // The command's answer: the review of the match that was asked for, or the best that there is. Reads files.
    Result<Json> find(const Json& request) const;

private:
    using Entry = std::shared_ptr<const Json>;  // as in a file
    void wait_for_room(Entry entry);

    const bridge::ServiceContext context_;
    Guarded<std::vector<Entry>> waiting_;
};

// The language that a request names, else the player's. Fails with "unsupported_client_locale".
Result<std::string> review_locale(const settings::Settings& settings, const Json& request);

}
