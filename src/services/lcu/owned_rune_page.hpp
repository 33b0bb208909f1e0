#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/atomic_file.hpp"

// Which of the rune pages in the client the program wrote itself. It may replace that one, and only while the player
// hasn't changed it; all others are the player's.
namespace tarnivel::lcu {

struct OwnedPerkPage {
    std::int64_t id = 0;
    Json loadout;  // the page's name, styles and runes as they were written
};

Json rune_page_loadout(const Json& page);
OwnedPerkPage new_owned_rune_page(std::int64_t id, const Json& page);

// The page in the client's list; null when it has gone or was changed.
const Json* find_owned_rune_page(const Json& pages, const OwnedPerkPage& owned);

// One file for each account.
fs::path owned_rune_page_path(const fs::path& data_folder, std::string_view puuid);
// None also where the file is damaged: a new page takes its record's place. One that can't be read now is a failure, or
// each try would add a page.
Result<std::optional<OwnedPerkPage>> load_owned_rune_page(const fs::path& path);

// Takes the place for the new record before the client is changed, on the disk too: a page that can't be remembered
// must not be written.
class OwnedRunePageWrite {
public:
    static Result<OwnedRunePageWrite> begin(const fs::path& path, const Json& page);
    OwnedRunePageWrite(OwnedRunePageWrite&& other) noexcept : path_(std::exchange(other.path_, {})) {}
    ~OwnedRunePageWrite();
    Result<> commit(const OwnedPerkPage& page);

private:
    explicit OwnedRunePageWrite(fs::path path) : path_(std::move(path)) {}
    fs::path path_;
};

}
