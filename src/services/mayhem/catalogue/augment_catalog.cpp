/*
 * Keeps the list of augments for one server family, merged from the program's seed and the
 * backend's last accepted list. On construction the store reads the seed, lays a validated cache
 * file over it and makes the result active; activate later does the same with a new list and
 * writes it to the cache. Readers get a shared pointer to an immutable list, so a snapshot they
 * hold stays as it was when another takes its place. Parsing is lenient, and
 * validate_catalog_entries is the gate for cached entries; activate itself doesn't validate, so
 * its caller must have done so.
 */
#include "services/mayhem/catalogue/augment_catalog.hpp"
#include <algorithm>
#include <limits>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr::catalog"};
constexpr std::size_t least_entries = 10;
// A cache file with any other number is refused as a whole, so this has to change together with
// the layout that write_cache produces.
constexpr std::uint64_t cache_schema = 2;

std::string text_under(const Json& item, Keys keys) {
    const Json* value = first_member(item, keys);
    return value ? std::string(text_of(*value)) : "";
}

auto sort_key(const AugmentEntry& entry) {
    // Entries without an id get the largest one and so come last, ordered by key and then name.
    // The views point into the entry, which must outlive the tuple.
    return std::tuple(entry.id.value_or(std::numeric_limits<std::int64_t>::max()), std::string_view(entry.key),
                      std::string_view(entry.name));
}

bool means_same(const AugmentEntry& base, const AugmentEntry& other) {
    // An id decides alone: an entry with id 7 doesn't match a base entry that has the same name
    // but no id. Key and name count only when the overlay's entry has no id.
    if (other.id) return base.id == other.id;
    return (!other.key.empty() && base.key == other.key) ||
           (!other.name.empty() && strip_whitespace(base.name) == strip_whitespace(other.name));
}

}

struct AugmentCatalogStore::Cached {
    std::string version;
    AugmentEntries entries;
};

std::string strip_whitespace(std::string_view text) {
    std::string stripped;
    // Joins the words without a separator, so "a  b" becomes "ab" and differences in spacing don't
    // matter in comparisons.
    for (const std::string_view word : split_white_space(text)) stripped += word;
    return stripped;
}

// Drops nothing: a missing id stays empty and a missing text becomes "", for
// validate_catalog_entries to find. Key and name are still untrimmed here.
AugmentEntries parse_augment_entries(std::span<const Json> items) {
    AugmentEntries entries;
    for (const Json& item : items) {
        const Json* id = first_member(item, {"id", "augment_id"});
        entries.push_back({.id = id ? id->as_i64() : std::nullopt,
                           .key = text_under(item, {"key", "augment_key"}),
                           .name = text_under(item, {"name", "augment_name"}),
                           .name_en = std::string(trim(text_under(item, {"name_en", "nameEn"})))});
    }
    return entries;
}

AugmentEntries catalog_entries_from_json(const Json& document) {
    const Json* items = first_member(document, {"items", "data", "augments"});
    return items ? parse_augment_entries(items->items()) : AugmentEntries();
}

// One bad entry refuses the whole list, so a damaged list can't be taken in part. Equal names are
// allowed; ids and keys must be unique.
Result<AugmentEntries> validate_catalog_entries(AugmentEntries entries) {
    if (entries.size() < least_entries) return fail("too_few_entries");
    std::set<std::int64_t> ids;
    std::set<std::string> keys;
    for (AugmentEntry& entry : entries) {
        // Comes before the checks for blanks, so that a key of mere spaces counts as blank. The
        // trimmed texts are what is returned.
        for (std::string* text : {&entry.key, &entry.name, &entry.name_en}) *text = std::string(trim(*text));
        if (!entry.id) return fail("missing_id");
        if (*entry.id < 1) return fail("non_positive_id");
        if (entry.key.empty()) return fail("blank_key");
        if (entry.name.empty()) return fail("blank_name");
        if (!ids.insert(*entry.id).second) return fail("duplicate_id");
        // Keys are compared without case and spaces: "Ab c" and "abC" collide, though the entries
        // keep their own spelling.
        if (!keys.insert(to_lower(strip_whitespace(entry.key))).second) return fail("duplicate_key");
    }
    return entries;
}

// The overlay wins, but base entries that it doesn't mention stay. An appended entry can be
// matched by a later one of the same overlay.
AugmentEntries merge_catalog_entries(AugmentEntries base, const AugmentEntries& overlay) {
    for (const AugmentEntry& entry : overlay) {
        const auto known =
            std::ranges::find_if(base, [&](const AugmentEntry& each) { return means_same(each, entry); });
        if (known == base.end()) {
            base.push_back(entry);
            continue;
        }
        // Taken out before the entry is overwritten, as an overlay without an English name would
        // otherwise erase the known one.
        std::string name_en = entry.name_en.empty() ? std::move(known->name_en) : entry.name_en;
        *known = entry;
        known->name_en = std::move(name_en);
    }
    std::ranges::stable_sort(base, {}, sort_key);
    return base;
}

AugmentCatalogStore::AugmentCatalogStore(bool is_riot, const std::filesystem::path& seed,
                                         std::optional<std::filesystem::path> folder)
    : is_riot_(is_riot) {
    // A seed that is missing or can't be parsed leaves seed_ empty; construction goes on.
    if (const auto text = read_file(seed))
        if (const auto document = parse_json(*text)) seed_ = catalog_entries_from_json(*document);

    Result<Cached> cached = fail("path_unavailable");
    if (folder) {
        cache_file_ = *folder / (is_riot ? "augment-catalog-riot.json" : "augment-catalog-tencent.json");
        // Earlier releases knew one server family alone.
        const auto old_file = *folder / "augment-catalog.json";
        // The old file is only read, and only until the new one exists; a new file that turns out
        // invalid doesn't bring it back.
        const bool reads_old = !is_riot && !std::filesystem::exists(*cache_file_);
        cached = read_cache(reads_old ? old_file : *cache_file_);
    }
    const auto active = active_.lock();
    // An empty version makes the next refresh fetch the catalog even if the backend names no
    // version.
    active->version = cached ? cached->version : "";
    active->entries =
        std::make_shared<const AugmentEntries>(cached ? merge_catalog_entries(seed_, cached->entries) : seed_);
    log::info(target, "mayhem-ocr: local catalog snapshot ready",
              {{"reason", cached ? "validated" : cached.error().text()},
               {"seed_count", seed_.size()},
               {"active_count", active->entries->size()}});
}

// Each step returns at its first failure, and the constructor then falls back to the seed and logs
// the reason.
Result<AugmentCatalogStore::Cached> AugmentCatalogStore::read_cache(const std::filesystem::path& file) const {
    const Json document = TRY(parse_json(TRY(read_file(file)), {.refuse_equal_keys = true}));
    if (document["schemaVersion"].as_u64() != cache_schema) return fail("schema_mismatch");
    std::string version(trim(text_of(document["versionKey"])));
    if (version.empty()) return fail("empty_version");
    AugmentEntries entries = TRY(validate_catalog_entries(parse_augment_entries(document["items"].items())));
    return Cached{std::move(version), std::move(entries)};
}

// Takes the backend's entries without the seed, which is merged in anew at each start; a newer
// seed thus takes effect beside an older cache.
Result<> AugmentCatalogStore::write_cache(const std::string& version, const AugmentEntries& entries) const {
    if (!cache_file_) return fail("path_unavailable");
    JsonWriter file;
    file.object().member("schemaVersion", cache_schema).member("versionKey", version);
    file.member("fetchedAt", system_clock().unix_ms_u64()).key("items").array();
    for (const AugmentEntry& entry : entries) {
        file.object().member("id", entry.id).member("key", entry.key).member("name", entry.name);
        if (!entry.name_en.empty()) file.member("name_en", entry.name_en);
        file.end();
    }
    // The first end closes the items, the second the document.
    return replace_file(*cache_file_, file.end().end().text());
}

void AugmentCatalogStore::activate(std::string version, const AugmentEntries& entries) {
    const auto persisted = write_cache(version, entries);
    // Merged with the seed and not with the active list, so an entry that the backend has dropped
    // disappears unless the seed has it. This is done before the lock is taken, which is then held
    // only for the exchange.
    auto merged = std::make_shared<const AugmentEntries>(merge_catalog_entries(seed_, entries));
    log::info(target, "mayhem-ocr: validated catalog snapshot activated",
              {{"catalog_version", version},
               {"active_count", merged->size()},
               {"persist_reason", persisted ? "persisted" : persisted.error().text()}});
    *active_.lock() = {std::move(merged), std::move(version)};
}

}
