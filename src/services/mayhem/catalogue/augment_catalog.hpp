#pragma once
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

// The augments that the Mayhem mode has, as they are named on the cards. Riot's servers and Tencent's have their own.
namespace tarnivel::mayhem {

struct AugmentEntry {
    std::optional<std::int64_t> id;
    std::string key, name;
    std::string name_en;  // empty when unknown
    bool operator==(const AugmentEntry&) const = default;
};
using AugmentEntries = std::vector<AugmentEntry>;

std::string strip_whitespace(std::string_view text);

// Leniently, each field under either of its two names
AugmentEntries parse_augment_entries(std::span<const Json> items);
AugmentEntries catalog_entries_from_json(const Json& document);

// Trimmed; fails with the first fault: too few entries, or one without an id, key or name of its own.
Result<AugmentEntries> validate_catalog_entries(AugmentEntries entries);
AugmentEntries merge_catalog_entries(AugmentEntries base, const AugmentEntries& overlay);

// What is known of one server family's augments: from the program itself, the last answer of the backend, and its next.
class AugmentCatalogStore {
public:
    AugmentCatalogStore(bool is_riot, const std::filesystem::path& seed, std::optional<std::filesystem::path> folder);

    std::shared_ptr<const AugmentEntries> current_catalog_snapshot() const { return active_.lock()->entries; }
    bool is_riot() const { return is_riot_; }

    // Empty while only the program's own list is known
    std::string version() const { return active_.lock()->version; }
    // Also when the file can't be written: then the next start asks again.
    void activate(std::string version, const AugmentEntries& entries);

private:
    struct Active {
        std::shared_ptr<const AugmentEntries> entries;
        std::string version;
    };
    struct Cached;
    Result<Cached> read_cache(const std::filesystem::path& file) const;
    Result<> write_cache(const std::string& version, const AugmentEntries& entries) const;

    const bool is_riot_;
    std::optional<std::filesystem::path> cache_file_;
    AugmentEntries seed_;
    Guarded<Active> active_;
};

}
