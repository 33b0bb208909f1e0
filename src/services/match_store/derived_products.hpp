#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "services/match_store/match_data_hub.hpp"

// Documents that some part of the program has computed from a match, so that it need not do so again.
namespace tarnivel::match_store {

struct DerivedProduct {
    std::string consumer;
    std::string schema_version;
    std::string input_hash;  // of what it was computed from, so that a reader can tell whether it still holds
    Blob data;
};
// One that is known by its own hash.
DerivedProduct product_of_itself(std::string_view consumer, std::string_view schema_version, const Json& document);

// What belongs to the account and to no match has the game id 0. A product replaces the one before of its consumer and
// schema version; the newest of a consumer is read.
Result<> store_derived_product(std::string_view account_key, std::int64_t game_id, const DerivedProduct& product);
Result<std::optional<Json>> read_derived_product(std::string_view account_key, std::int64_t game_id,
                                                 std::string_view consumer);

// The same within a transaction.
Result<> replace_derived_product(Database& database, std::string_view account_key, std::int64_t game_id,
                                 const DerivedProduct& product);
Result<std::optional<Json>> select_derived_product(Database& database, std::string_view account_key,
                                                   std::int64_t game_id, std::string_view consumer);

}
