#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/bridge/service_context.hpp"
#include "services/recording/research/research_request.hpp"

// Whose matches may be reviewed: those of the player in the League client, or of the last one while it is closed, by
// the person who is signed in. Either may change while something is read, so everything long asks again afterwards.
namespace tarnivel::commands {

// The key of that account; "riot:unbound" without one. Reads the match database while no client is open.
std::string review_account(const bridge::ServiceContext& context);
// The same for what is under way for an account. A client that has just been started names its player a little later,
// and until then nobody has taken his place.
std::string review_account(const bridge::ServiceContext& context, std::string_view begun_for);
bool is_current_account_key(const bridge::ServiceContext& context, std::string_view account);

// What a review belongs to. Exists only for a real account, a real match and somebody who is signed in.
class ReviewRequestContext {
public:
    static std::optional<ReviewRequestContext> make(std::string account, std::int64_t game_id, std::string token);
    bool is_for(std::int64_t game_id, std::string_view puuid) const;
    bool is_current(const bridge::ServiceContext& context) const;

    const std::string& account() const { return account_; }
    const std::string& token() const { return token_; }
    std::int64_t game_id() const { return game_id_; }

private:
    ReviewRequestContext(std::string account, std::int64_t game_id, std::string token)
        : account_(std::move(account)), token_(std::move(token)), game_id_(game_id) {}
    std::string account_, token_;
    std::int64_t game_id_;
};

struct ReviewAccess {
    ReviewRequestContext context;
    std::string user_scope;

    bool is_current(const bridge::ServiceContext& context) const;
};
Result<ReviewAccess> review_access_for_game(const bridge::ServiceContext& context, std::int64_t game_id);

// Whose recordings may be read now. Fails with "auth_required" or "review_account_binding_changed".
struct ReviewScope {
    std::string account, user_scope;
    bool operator==(const ReviewScope&) const = default;
};
Result<ReviewScope> review_scope_for_current_account(const bridge::ServiceContext& context);
Result<ReviewScope> authorize_review_research(const bridge::ServiceContext& context,
                                              const recording::ResearchRequest& request);

}
