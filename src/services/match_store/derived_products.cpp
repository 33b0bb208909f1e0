/*
 * Stores computed documents by account, game, consumer and schema version, and reads back the
 * newest one of a consumer. The two functions that open a database are thin wrappers around the
 * two that are handed one, so the same statements serve a caller with a transaction of its own.
 */
#include "services/match_store/derived_products.hpp"
#include "base/core/clock.hpp"

namespace tarnivel::match_store {

// The hash is taken from the stored document itself, so here input_hash tells whether the product
// has changed, not what it was computed from.
DerivedProduct product_of_itself(std::string_view consumer, std::string_view schema_version, const Json& document) {
    EncodedJson encoded = encode_with_hash(document);
    return {std::string(consumer), std::string(schema_version), std::move(encoded.hash), std::move(encoded.blob)};
}

Result<> store_derived_product(std::string_view account_key, std::int64_t game_id, const DerivedProduct& product) {
    Database database = TRY(open_match_data_hub());
    // The replacement deletes before it inserts; without a transaction a failed insert would leave
    // neither the old product nor the new one.
    return database.transaction([&] { return replace_derived_product(database, account_key, game_id, product); });
}

Result<std::optional<Json>> read_derived_product(std::string_view account_key, std::int64_t game_id,
                                                 std::string_view consumer) {
    Database database = TRY(open_match_data_hub());
    return select_derived_product(database, account_key, game_id, consumer);
}

Result<> replace_derived_product(Database& database, std::string_view account_key, std::int64_t game_id,
                                 const DerivedProduct& product) {
    const std::string account(account_key);
    TRY(upsert_account_row(database, account_key));
    // Products of the same consumer under another schema version stay in the table.
    TRY(database.run(
        "DELETE FROM derived_products WHERE account_key=?1 AND game_id=?2 AND consumer=?3 AND schema_version=?4",
        {account, game_id, product.consumer, product.schema_version}));
    TRY(
        database.run("INSERT INTO derived_products( account_key, game_id, consumer, schema_version, input_hash, "
                     "cached_at, data_blob ) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
                     {account, game_id, product.consumer, product.schema_version, product.input_hash,
                      system_clock().unix_ms(), product.data}));
    return {};
}

// The schema version plays no part in the choice. After "v1" and then "v2" are stored the reader
// gets "v2", and storing "v1" again later brings that one back, so a caller that depends on the
// version has to check the document.
Result<std::optional<Json>> select_derived_product(Database& database, std::string_view account_key,
                                                   std::int64_t game_id, std::string_view consumer) {
    return select_document(database,
                           "SELECT data_blob FROM derived_products WHERE account_key=?1 AND game_id=?2 AND "
                           "consumer=?3 ORDER BY cached_at DESC LIMIT 1",
                           {std::string(account_key), game_id, std::string(consumer)});
}

}
