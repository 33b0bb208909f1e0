#include "base/core/zip.hpp"
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>
#include <algorithm>
#include <cerrno>
#include <mutex>
#include <optional>
#include <set>
#include <system_error>
#include <utility>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

std::unexpected<Error> system_failure(const fs::path& path) {
    return std::unexpected(Error(std::generic_category().message(errno)).in(path.string()));
}

// The file type that Unix archivers store in the upper half; zero where there is none.
mode_t stored_type(zip_t* archive, zip_uint64_t index) {
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    if (zip_file_get_external_attributes(archive, index, 0, &system, &attributes) != 0) return 0;
    return (attributes >> 16) & S_IFMT;
}

// An entry's path below the target folder: nothing where it would leave it or names a place of another system.
std::optional<std::string> safe_path(std::string_view name) {
    if (name.ends_with('/')) name.remove_suffix(1);
    if (name.empty() || name.find_first_of("\\:") != name.npos) return {};
    const std::string_view whole = name;
    while (!name.empty()) {
        const std::string_view part = name.substr(0, name.find('/'));
        if (part.empty() || part == "." || part == "..") return {};
        name.remove_prefix(std::min(name.size(), part.size() + 1));
    }
    return std::string(whole);
}

struct Target {
    std::size_t entry;
    std::string path;
};

// Everything that speaks against an archive is found here, before the first byte is written.
Result<std::vector<Target>> plan(const std::vector<ZipEntry>& entries, const ZipLimits& limits) {
    if (entries.size() > limits.entries) return fail("too_many_entries");
    std::vector<Target> targets;
    std::set<std::string, std::less<>> names, files;
    std::uint64_t total = 0;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const ZipEntry& entry = entries[i];
        const auto refuse = [&](const char* cause) { return std::unexpected(Error(cause).in(entry.name)); };
        auto path = safe_path(entry.name);
        if (!path) return refuse("unsafe_path");
        if (entry.is_link) return refuse("link");
        if (entry.size > limits.entry_bytes || entry.size > limits.total_bytes - total) return refuse("too_large");
        total += entry.size;
        if (!names.insert(*path).second) return refuse("duplicate_name");
        if (!entry.is_folder) files.insert(*path);
        targets.push_back({i, std::move(*path)});
    }
    // One entry's file can't be another one's folder.
    for (const Target& target : targets)
        for (auto end = target.path.find('/'); end != std::string::npos; end = target.path.find('/', end + 1))
            if (files.contains(std::string_view(target.path).substr(0, end)))
                return std::unexpected(Error("duplicate_name").in(target.path));
    return targets;
}

// Makes the folders of a path one by one: a link that already lies there must not lead the files elsewhere.
Result<> make_folders(const fs::path& root, const fs::path& below) {
    fs::path folder = root;
    for (const fs::path& part : below) {
        folder /= part;
        struct stat found {};
        if (::mkdir(folder.c_str(), 0755) == 0) continue;
        if (errno != EEXIST || ::lstat(folder.c_str(), &found) != 0) return system_failure(folder);
        if (!S_ISDIR(found.st_mode)) return std::unexpected(Error("unsafe_path").in(folder.string()));
    }
    return {};
}

}

struct ZipReader::State {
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
            zip_source_free(source);
            return fail("corrupt");
        }
        const zip_int64_t count = zip_get_num_entries(state->archive, 0);
        for (zip_uint64_t i = 0; i < static_cast<zip_uint64_t>(std::max<zip_int64_t>(count, 0)); ++i) {
            zip_stat_t found;
            if (zip_stat_index(state->archive, i, 0, &found) != 0 || (found.valid & ZIP_STAT_NAME) == 0)
                return fail("corrupt");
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
        std::lock_guard lock(mutex);
        std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(zip_fopen_index(archive, index, 0), zip_fclose);
        if (!file) return fail("corrupt");
        std::string buffer(64 * 1024, '\0');
        std::uint64_t left = entries[index].size;
        for (;;) {
            const zip_int64_t count = zip_fread(file.get(), buffer.data(), buffer.size());
            if (count < 0 || static_cast<std::uint64_t>(count) > left) return fail("corrupt");
            if (count == 0) break;
            left -= static_cast<std::uint64_t>(count);
            TRY(take({buffer.data(), static_cast<std::size_t>(count)}));
        }
        return left == 0 ? Result<>{} : fail("corrupt");
    }
};

ZipReader::ZipReader(std::unique_ptr<State> state) : state_(std::move(state)) {}
ZipReader::ZipReader(ZipReader&&) noexcept = default;
ZipReader::~ZipReader() = default;

Result<ZipReader> ZipReader::open(const fs::path& path) {
    if (::access(path.c_str(), R_OK) != 0) return file_failure();
    return ZipReader(TRY(State::open(std::make_unique<State>(), zip_source_file_create(path.c_str(), 0, -1, nullptr))));
}

Result<ZipReader> ZipReader::from_memory(std::string data) {
    auto state = std::make_unique<State>();
    state->data = std::move(data);
    zip_source_t* source = zip_source_buffer_create(state->data.data(), state->data.size(), 0, nullptr);
    return ZipReader(TRY(State::open(std::move(state), source)));
}

const std::vector<ZipEntry>& ZipReader::entries() const { return state_->entries; }

Result<std::string> ZipReader::read(std::string_view name, std::size_t limit) const {
    const auto entry = std::ranges::find(state_->entries, name, &ZipEntry::name);
    if (entry == state_->entries.end()) return fail("not_found");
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

Result<> ZipReader::extract(const fs::path& folder, const ZipLimits& limits) const {
    const std::vector<Target> targets = TRY(plan(state_->entries, limits));
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return std::unexpected(Error(error.message()).in(folder.string()));

    for (const Target& target : targets) {
        const fs::path path = folder / target.path;
        if (state_->entries[target.entry].is_folder) {
            TRY(make_folders(folder, target.path));
            continue;
        }
        TRY(make_folders(folder, fs::path(target.path).parent_path()));
        FileWriter file = TRY(in(target.path, FileWriter::create(path, FileWriter::Existing::replace)));
        TRY(in(target.path, read(target.entry, [&](std::string_view piece) { return file.write(piece); })));
    }
    return {};
}

}
