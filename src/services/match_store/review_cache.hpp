#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/match_store/match_data_hub.hpp"

// Reviews of finished matches, so that none is asked for twice: one for each match, tier, method and language.
namespace tarnivel::match_store {

inline constexpr std::string_view review_cache_schema = "postgame_review_cache_v1";

// A review with its account, game, tier, method, language and time. One whose text is in another language is none.
Result<std::optional<Json>> read_review_cache(std::string_view account_key, std::int64_t game_id, std::string_view tier,
                                              std::string_view method, std::string_view locale);
Result<std::optional<Json>> read_review_cache_entries(std::string_view account_key, std::int64_t game_id,
                                                      std::string_view locale);  // the deepest, then the newest

// Fails with "unsupported_review_cache_method" or "unsupported_review_cache_locale".
Result<std::string> review_cache_method_key(std::string_view method, std::string_view locale);

// Made ready before a transaction begins. The language is the review's own; fails with
// "postgame_review_locale_conflict" when it names two.
struct ReviewCacheEntry {
    std::string tier;
    std::string method_key;
    std::string input_hash;
    Blob review;
    std::vector<std::string> cited_clips;
};
Result<ReviewCacheEntry> review_cache_entry(std::string_view tier, std::string_view method, std::string_view input_hash,
                                            const Json& review);
// Within the caller's transaction. The replay clips that the review shows are kept from now on.
Result<> store_review_cache_entry(Database& database, std::string_view account_key, std::int64_t game_id,
                                  const ReviewCacheEntry& entry);

}
