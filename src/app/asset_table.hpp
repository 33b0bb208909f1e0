#pragma once
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::app {

// The built front end as it lies in the program: each file compressed with Brotli, and the hashes of the scripts that
// its pages may run.
struct AssetTable {
    struct File {
        std::string_view key;  // "/" and the path
        std::string_view compressed;
        std::size_t size;  // uncompressed
    };
    struct InlineScript {
        std::string_view page;
        std::string_view hash;
    };
    std::span<const File> files;                      // in the order of their keys
    std::span<const std::string_view> script_hashes;  // of all script files, as the policy names them: 'sha256-...'
    std::span<const InlineScript> inline_scripts;     // in the order in which they stand in their pages

    std::optional<std::string> get(std::string_view key) const;
    std::vector<std::string_view> page_hashes(std::string_view key) const;  // the common ones, then the page's own

    // The key of the file that answers an address of the front end. What names no file is taken for a page without its
    // ending, then for a folder, and else answered with the root page. Empty only when even that is missing.
    std::string_view resolve(std::string_view url) const;

private:
    const File* find(std::string_view key) const;
};

// The table that web/ was built into; in the library tn_front_end, which needs npm.
AssetTable front_end();

}
