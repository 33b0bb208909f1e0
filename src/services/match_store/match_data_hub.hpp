#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/json_selection.hpp"
#include "base/store/sqlite.hpp"

// The one database of the player's matches: what every other module of this library keeps its rows in. A connection
// lives for one operation. Everything here blocks; a file locked by another writer is waited for up to 5 seconds.
namespace tarnivel::match_store {

Result<std::filesystem::path> match_data_hub_path();
Result<Database> open_match_data_at(const std::filesystem::path& path);
Result<Database> open_match_data_hub();            // creates the file and its tables where there are none
Result<Database> open_match_data_hub_read_only();  // fails where there is no file

// Whose rows those are that came from older files without an account.
inline constexpr std::string_view legacy_unbound_account = "legacy:unbound";

// Documents are stored compressed, and known by the hash of their text; equal documents have equal texts.
std::string json_hash(const Json& document);
Blob encode_blob(const Json& document);
Result<std::string> blob_text(std::string_view blob);
Result<Json> decode_blob(std::string_view blob, const JsonSelection& wanted = *JsonSelection::whole());

// Both at once, for large documents.
struct EncodedJson {
    std::string hash;
    Blob blob;
};
EncodedJson encode_with_hash(const Json& document);

// The document in the first row's first column; none where there is no row.
Result<std::optional<Json>> select_document(Database& database, std::string_view statement,
                                            std::initializer_list<SqlValue> values);

// Whoever stores rows of an account first makes sure that the account has its own, in the same transaction.
Result<> upsert_account_row(Database& database, std::string_view account_key);

}
