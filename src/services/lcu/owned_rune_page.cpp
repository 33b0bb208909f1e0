/*
 * Recognises the one rune page that may be overwritten, by a small record on disk with its id and
 * loadout. A caller loads the record and looks for its page in the client's list. It calls begin
 * before it changes the client and commit afterwards; the object from begin keeps the path between
 * the two, and its destructor clears the temporary file.
 */
#include "services/lcu/owned_rune_page.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::lcu {

namespace {

// One write at a time, so the name can be the same each time and nothing piles up after crashes.
std::string temporary_name(const fs::path& path) { return path.filename().string() + ".tmp"; }

std::string record_of(const OwnedPerkPage& page) {
    return Json::object({{"id", page.id}, {"loadout", page.loadout}}).to_text();
}

}

// The four fields are compared as a whole and also stored, so another order or a further field
// would stop records already on disk from matching.
Json rune_page_loadout(const Json& page) {
    return Json::array({page["name"], page["primaryStyleId"], page["subStyleId"], page["selectedPerkIds"]});
}

OwnedPerkPage new_owned_rune_page(std::int64_t id, const Json& page) { return {id, rune_page_loadout(page)}; }

const Json* find_owned_rune_page(const Json& pages, const OwnedPerkPage& owned) {
    if (owned.id < 1) return nullptr;
    const auto found = std::ranges::find_if(pages.items(), [&](const Json& page) {
        return lenient_i64(page["id"]) == owned.id && rune_page_loadout(page) == owned.loadout &&
               page["isEditable"].as_bool() == true && page["isTemporary"].as_bool() != true &&
               page["quickPlayChampionIds"].items().empty();
    });
    return found == pages.items().end() ? nullptr : &*found;
}

fs::path owned_rune_page_path(const fs::path& data_folder, std::string_view puuid) {
    return data_folder / "owned-rune-pages" / (sha256_hex(puuid) + ".json");
}

Result<std::optional<OwnedPerkPage>> load_owned_rune_page(const fs::path& path) {
    const auto text = read_file(path);
    if (!text && text.error().cause() == "not_found") return std::nullopt;
    if (!text) return std::unexpected(text.error());
    const Json record = parse_json(*text, {.refuse_equal_keys = true}).value_or(Json());
    // Two shapes are accepted, the object that record_of writes and a bare pair: {"id": 7,
    // "loadout": L} and [7, L] both give id 7 with loadout L.
    const bool is_pair = record.is_array() && record.size() == 2;
    const auto id = (is_pair ? record[0] : record["id"]).as_i64();
    if (!id || !(is_pair || record.contains("loadout"))) return std::nullopt;
    return OwnedPerkPage{*id, is_pair ? record[1] : record["loadout"]};
}

Result<OwnedRunePageWrite> OwnedRunePageWrite::begin(const fs::path& path, const Json& page) {
    // The trial record carries the longest positive id, 19 digits, so the real one can't need more
    // room: id 42 takes 17 characters less.
    constexpr std::int64_t longest_id = std::numeric_limits<std::int64_t>::max();
    TRY(replace_file(path.parent_path() / temporary_name(path), record_of(new_owned_rune_page(longest_id, page))));
    return OwnedRunePageWrite(path);
}

OwnedRunePageWrite::~OwnedRunePageWrite() {
    // A moved-from object has an empty path and must not delete the file that its new owner still
    // needs.
    if (path_.empty()) return;
    std::error_code ignored;
    fs::remove(path_.parent_path() / temporary_name(path_), ignored);
}

Result<> OwnedRunePageWrite::commit(const OwnedPerkPage& page) {
    return replace_file(path_, record_of(page), {.temporary_name = temporary_name(path_)});
}

}
