/*
 * Finds JSON files on disk, parses them and works out which match and account a cached one belongs
 * to. Both listings collect their paths through `visit`; the recursive one adds a set of real
 * paths that all levels of the descent share. A folder that can't be opened adds no files and
 * raises no error. `cached_document` takes the parsed file together with its path, since the name
 * is the last place to look for the id.
 */
#include "services/match_store/legacy_files.hpp"
#include <set>
#include <system_error>
#include "base/core/atomic_file.hpp"
#include "base/game/match_fields.hpp"
#include "services/match_store/match_index.hpp"

namespace tarnivel::match_store {

namespace {

// Adds the files of one folder; `below` is called for each folder in it.
template <class F>
void visit(const fs::path& folder, std::vector<fs::path>& files, const F& below) {
    std::error_code error;
    // A missing folder gives an iterator that is at its end already; an error halfway ends the
    // walk and keeps the files found so far.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        // Kept apart from `error`, so that an entry whose type can't be told doesn't end the walk.
        // It is then judged by its extension.
        std::error_code unknown;
        if (entry->is_directory(unknown))
            below(entry->path());
        else if (entry->path().extension() == ".json")
            files.push_back(entry->path());
    }
}

void visit_all(const fs::path& folder, std::set<fs::path>& seen, std::vector<fs::path>& files) {
    std::error_code error;
    const fs::path real = fs::canonical(folder, error);
    // The real path goes in before the descent, so a link that leads back to a folder above finds
    // it there and stops.
    if (error || !seen.insert(real).second) return;
    visit(folder, files, [&](const fs::path& below) { visit_all(below, seen, files); });
}

std::int64_t number_or_zero(const fs::path& name) { return positive(parse_i64(name.string())).value_or(0); }

// Stays 0 when none of the three places gives an id. With none inside, 4711.json gives 4711.
std::int64_t timeline_file_game_id(const Json& file, const Json& document, const fs::path& path) {
    if (const std::int64_t id = json_i64_or_zero(file["gameId"]); id >= 1) return id;
    if (const std::int64_t id = json_record_game_id(document); id >= 1) return id;
    return number_or_zero(path.stem());
}

}

Result<Json> read_json_document(const fs::path& path) {
    const std::string content = TRY(read_file(path));
    std::string_view text = content;
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    if (text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());
    return parse_json(text);
}

std::vector<fs::path> list_json_files(const fs::path& folder) {
    std::vector<fs::path> files;
    visit(folder, files, [](const fs::path&) {});
    return files;
}

std::vector<fs::path> list_json_files_recursive(const fs::path& folder) {
    std::vector<fs::path> files;
    std::set<fs::path> seen;
    visit_all(folder, seen, files);
    return files;
}

std::string normalize_account_key(std::string_view text, std::string_view fallback) {
    if (text.empty()) return std::string(fallback);
    // A key with a prefix passes unchanged, so a second call alters nothing: "abc" becomes
    // "riot:abc" and stays that.
    if (text.starts_with("riot:") || text.starts_with("legacy:")) return std::string(text);
    return fmt::format("riot:{}", text);
}

CachedDocument cached_document(Json file, const fs::path& path) {
    CachedDocument cached{.account_key = normalize_account_key(json_trimmed_string(file["accountKey"]), ""),
                          .source = std::string(json_trimmed_string(file["source"]))};
    if (cached.source.empty()) cached.source = "legacy-cache";
    const bool is_wrapped = file.contains("data");
    // Refers into `file`, so the id has to be read before the move below takes the contents away.
    const Json& document = is_wrapped ? file["data"] : file;
    cached.game_id = timeline_file_game_id(file, document, path);
    if (document.is_object()) cached.document = is_wrapped ? std::move(file.member("data")) : std::move(file);
    return cached;
}

}
