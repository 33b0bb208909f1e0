/*
 * Reads, replaces and removes JSON files that each have a copy beside them. A read takes the file
 * if it parses as an object and brings the copy up to date; otherwise it stores the damaged bytes
 * under a name of their own and falls back on the copy. Writing and removing deal with the file
 * first and with the copy after that.
 */
#include "base/core/kept_file.hpp"
#include "base/core/full_disk.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel {

namespace {

Result<Json> parse_object(std::string_view text) {
    Json document = TRY(parse_json(text));
    if (!document.is_object()) return fail("not an object");
    return document;
}

fs::path beside(fs::path file, std::string_view mark) {
    // With the mark "copy", "save.json" becomes "save.copy.json".
    return file.replace_filename(fmt::format("{}.{}{}", file.stem().string(), mark, file.extension().string()));
}

// The same content gets the same name, so that another attempt makes no second one.
Result<fs::path> keep_damaged(const fs::path& file, std::string_view content) {
    const fs::path kept = beside(file, "unreadable-" + sha256_hex(content).substr(0, 12));
    // The name holds a hash of the content, so a file that exists already counts as kept.
    if (auto made = create_file(kept, content, {.only_owner = true}); !made && made.error().cause() != "already_exists")
        return std::unexpected(std::move(made).error().in("keep a copy of " + file.string()));
    return kept;
}

// Needn't be on the disk before the next thing happens: the file itself is.
void write_copy(const fs::path& file, std::string_view content) {
    // A failure is ignored: the copy is only a reserve, and the next read tries again if it
    // differs.
    static_cast<void>(replace_file(copy_of(file), content, {.only_owner = true, .flushes = false}));
}

KeptJson from_copy(const fs::path& file, std::string fault, fs::path damaged) {
    const auto text = read_file(copy_of(file));
    auto copy = text ? parse_object(*text) : std::unexpected(text.error());
    const auto source = copy ? KeptJson::Source::copy : KeptJson::Source::neither;
    return {std::move(copy).value_or(Json::object()), source, std::move(fault), std::move(damaged)};
}

}

fs::path copy_of(fs::path file) { return beside(std::move(file), "copy"); }

Result<KeptJson> read_kept_json(const fs::path& file) {
    const std::string text = TRY(read_file(file));
    auto document = parse_object(text);
    // If the damaged bytes can't be kept, the read fails, so that no caller goes on to overwrite
    // them.
    if (!document) return from_copy(file, document.error().text(), TRY(keep_damaged(file, text)));
    // Written by hand, or by an earlier release
    if (read_file(copy_of(file)) != text) write_copy(file, text);
    return KeptJson{.document = *std::move(document)};
}

Result<> replace_kept_file(const fs::path& file, std::string_view content, const WriteOptions& options) {
    // Should this fail, the copy is left untouched.
    TRY(replace_file(file, content, options));
    write_copy(file, content);
    return {};
}

Result<bool> remove_kept_file(const fs::path& file) {
    std::error_code error, ignored;
    const bool existed = fs::remove(file, error);
    if (error) return file_failure(error);
    fs::remove(copy_of(file), ignored);
    return existed;
}

}
