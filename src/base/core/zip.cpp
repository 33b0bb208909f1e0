/*
 * Reads ZIP archives through libzip, from a file or from memory. Opening lists the whole directory
 * once into entries, whose positions equal libzip's indexes; reading then unpacks a single entry
 * piece by piece and holds it to the size listed there. Both ways of opening meet in State::open,
 * and both ways of reading in State::read, where a mutex lets one read run at a time.
 */
#include "base/core/zip.hpp"
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>
#include <algorithm>
#include <mutex>
#include <utility>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

// The file type that Unix archivers store in the upper half; zero where there is none.
mode_t stored_type(zip_t* archive, zip_uint64_t index) {
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    // Failure counts as no stored type, and such an entry is then not taken for a link.
    if (zip_file_get_external_attributes(archive, index, 0, &system, &attributes) != 0) return 0;
    return (attributes >> 16) & S_IFMT;
}

}

struct ZipReader::State {
    // For archives in memory, libzip reads straight from this string without owning it. It must
    // therefore stay unchanged and in place until the archive is discarded; State lives on the
    // heap, so moving the reader doesn't move it.
    std::string data;
    zip_t* archive = nullptr;
    std::vector<ZipEntry> entries;
    std::mutex mutex;  // the library reads through one shared position

    ~State() {
        if (archive != nullptr) zip_discard(archive);
    }

    static Result<std::unique_ptr<State>> open(std::unique_ptr<State> state, zip_source_t* source) {
        if (source == nullptr) return fail("corrupt");
        state->archive = zip_open_from_source(source, ZIP_RDONLY, nullptr);
        if (state->archive == nullptr) {
            // A failed open leaves the source with the caller; after a successful one the archive
            // owns it, and zip_discard releases both.
            zip_source_free(source);
            return fail("corrupt");
        }
        const zip_int64_t count = zip_get_num_entries(state->archive, 0);
        for (zip_uint64_t i = 0; i < static_cast<zip_uint64_t>(std::max<zip_int64_t>(count, 0)); ++i) {
            zip_stat_t found;
            if (zip_stat_index(state->archive, i, 0, &found) != 0 || (found.valid & ZIP_STAT_NAME) == 0)
                return fail("corrupt");
            // Whatever has a type but is neither a regular file nor a folder counts as a link,
            // devices and pipes included. A size that the directory doesn't give becomes 0, so
            // read refuses any content of that entry.
            const mode_t type = stored_type(state->archive, i);
            const std::string_view name = found.name;
            state->entries.push_back({.name = std::string(name),
                                      .size = (found.valid & ZIP_STAT_SIZE) != 0 ? found.size : 0,
                                      .is_folder = name.ends_with('/'),
                                      .is_link = type != 0 && !S_ISREG(type) && !S_ISDIR(type)});
        }
        return state;
    }

    // More bytes than the directory says are a lie that limits were judged by.
    Result<> read(std::size_t index, const std::function<Result<>(std::string_view)>& take) {
        // Held while take runs, so take must not read from the same reader. The file is declared
        // after the lock and thus closes before it is released.
        std::lock_guard lock(mutex);
        // An index beyond the directory gives no file, so the function returns before
        // entries[index] is used.
        std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(zip_fopen_index(archive, index, 0), zip_fclose);
        if (!file) return fail("corrupt");
        std::string buffer(64 * 1024, '\0');
        std::uint64_t left = entries[index].size;
        for (;;) {
            const zip_int64_t count = zip_fread(file.get(), buffer.data(), buffer.size());
            // Checked before the subtraction, which would otherwise wrap, and before take sees the
            // surplus. With 100 bytes listed, a piece of 60 leaves 40, and another of 60 fails.
            if (count < 0 || static_cast<std::uint64_t>(count) > left) return fail("corrupt");
            if (count == 0) break;
            left -= static_cast<std::uint64_t>(count);
            TRY(take({buffer.data(), static_cast<std::size_t>(count)}));
        }
        // Too few bytes are an error too, but take has already had the earlier pieces by then.
        return left == 0 ? Result<>{} : fail("corrupt");
    }
};

ZipReader::ZipReader(std::unique_ptr<State> state) : state_(std::move(state)) {}
ZipReader::ZipReader(ZipReader&&) noexcept = default;
ZipReader::~ZipReader() = default;

Result<ZipReader> ZipReader::open(const fs::path& path) {
    // Lets an unreadable path fail as a file error; State::open would call it corrupt.
    if (::access(path.c_str(), R_OK) != 0) return file_failure();
    return ZipReader(TRY(State::open(std::make_unique<State>(), zip_source_file_create(path.c_str(), 0, -1, nullptr))));
}

Result<ZipReader> ZipReader::from_memory(std::string data) {
    auto state = std::make_unique<State>();
    // Moved in before the source is made, because the source keeps a pointer to these bytes.
    state->data = std::move(data);
    zip_source_t* source = zip_source_buffer_create(state->data.data(), state->data.size(), 0, nullptr);
    return ZipReader(TRY(State::open(std::move(state), source)));
}

const std::vector<ZipEntry>& ZipReader::entries() const { return state_->entries; }

Result<std::string> ZipReader::read(std::string_view name, std::size_t limit) const {
    // Among entries of the same name, the first one wins.
    const auto entry = std::ranges::find(state_->entries, name, &ZipEntry::name);
    if (entry == state_->entries.end()) return fail("not_found");
    // The listed size is enough to judge by before unpacking, since State::read stops at any byte
    // beyond it.
    if (entry->size > limit) return fail("too_large");
    std::string content;
    TRY(state_->read(static_cast<std::size_t>(entry - state_->entries.begin()), [&](std::string_view piece) {
        content += piece;
        return Result<>{};
    }));
    return content;
}

Result<> ZipReader::read(std::size_t entry, const std::function<Result<>(std::string_view)>& take) const {
    return state_->read(entry, take);
}

}
