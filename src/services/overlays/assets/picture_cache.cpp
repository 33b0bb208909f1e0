/*
 * Keeps pictures from the web on disk, so that each address is fetched once and then served from
 * the "asset_cache" folder. A picture's place follows from its address alone: remote_image_bucket
 * gives the folder, the SHA-1 of the address the file name; only the extension may depend on the
 * answer. cache_remote_image looks there first and else fetches, with equal requests waiting for
 * the first one through fetching_. resolve_cached_remote_image only looks, and the last two
 * functions count and clear.
 */
#include "services/overlays/assets/picture_cache.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/overlays/assets/asset_protocol.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::overlays {

namespace {

// Must hold every name that remote_image_bucket can return, or counting and clearing would pass
// that folder over.
constexpr std::string_view buckets[] = {"champion_icons", "profile_icons", "item_icons", "aram_augment_icons", "misc"};
constexpr std::string_view unknown_kind = ".img";
// Must hold every extension that remote_image_extension can return: a picture stored under another
// one would never be found again and be fetched each time.
constexpr std::string_view extensions[] = {".png", ".jpg", ".jpeg", ".webp", ".gif", ".svg", unknown_kind};
constexpr const char* cache_folder = "asset_cache";
constexpr const char* earlier_cache_folder = "remote_image_cache";
constexpr std::size_t largest_picture = 16 << 20;
constexpr int most_redirects = 10;

bool is_remote_image_url(std::string_view address) {
    const std::string lower = ascii_lower(address.substr(0, 8));
    return lower.starts_with("http://") || lower == "https://";
}

// The form with an error code doesn't throw; a place that can't be looked at counts as empty.
bool is_there(const fs::path& path) {
    std::error_code failed;
    return fs::exists(path, failed);
}

// A folder may hold thousands of pictures, so the possible names are asked for in place of a list.
std::optional<fs::path> find_cached_remote_image(std::string_view address) {
    // The hash is taken of the address as given, query and case included, so callers must trim it
    // alike.
    const std::string key = sha1_hex(address);
    for (const fs::path& data : settings::app_data_dir_candidates()) {
        const fs::path folder = data / cache_folder / remote_image_bucket(address);
        // Saves seven useless lookups, one for each extension, where a data folder has no such
        // bucket.
        if (!is_there(folder)) continue;
        for (const std::string_view extension : extensions)
            if (fs::path file = folder / fmt::format("{}{}", key, extension); is_there(file)) return file;
    }
    return {};
}

Json cached_image_payload(const fs::path& file, bool from_cache) {
    // Only the last two parts of the path go into the address, as in
    // "asset_cache/misc/<hash>.png". Which data folder has the file isn't said; OverlayAssets
    // searches for it when the page loads it.
    const std::string place =
        fmt::format("{}/{}/{}", cache_folder, file.parent_path().filename().string(), file.filename().string());
    return Json::object({{"success", true},
                         {"localPath", repair_utf8(file.string())},
                         {"localUrl", overlay_asset_url(place)},
                         {"fromCache", from_cache}});
}

// A bad address or a useless answer from the web is a normal result with `success` false. Trouble
// with the program's own folders is a failed Result instead.
Json refusal(std::string_view reason) { return Json::object({{"success", false}, {"error", reason}}); }

Result<> make_folder(const fs::path& folder, std::string_view what) {
    std::error_code failed;
    fs::create_directories(folder, failed);
    if (failed) return fail(fmt::format("create asset cache {} {}", what, folder.string()));
    return {};
}

Result<Json> fetch_picture(const Scope& scope, HttpClient& http, const std::string& address) {
    const fs::path folder = TRY(app_data_dir())
    / cache_folder / remote_image_bucket(address);
    // Made before the request, so that a folder that can't be written to is noticed without
    // loading anything.
    TRY(make_folder(folder, "bucket"));
    const auto response = http.send(
        scope, {.url = address, .limits = {.total = 15s, .body = largest_picture}, .redirects = most_redirects});
    if (!response)
        return refusal(response.error().cause() == http_failure::too_large ? "not_an_image" : response.error().text());
    if (!response->ok()) {
        Json refused = refusal(fmt::format("http_{}", response->status));
        refused.set("status", response->status);
        return refused;
    }
    // The bytes decide, not the content type, so an error page sent with status 200 isn't stored
    // as a picture.
    if (!begins_like_picture(response->body)) return refusal("not_an_image");

    const std::string_view extension = remote_image_extension(address, response->header("content-type").value_or(""));
    const fs::path file = folder / fmt::format("{}{}", sha1_hex(address), extension);
    // A file that is already there has the same address in its name, so it is as good as this one.
    if (const auto written = create_file(file, response->body); !written && written.error().cause() != "already_exists")
        return fail(fmt::format("write cached remote image {}", file.string()));
    return cached_image_payload(file, false);
}

struct CachedFile {
    fs::path path;
    std::uint64_t size = 0;
};

Result<std::vector<CachedFile>> list_cache_files(const fs::path& folder) {
    std::vector<CachedFile> files;
    if (!is_there(folder)) return files;
    std::error_code failed;
    fs::directory_iterator entries(folder, failed);
    if (failed) return fail(fmt::format("read dir {}", folder.string()));
    // Stepped by hand, because a range-based loop would throw when an entry can't be read.
    while (entries != fs::directory_iterator()) {
        std::error_code gone;
        // Links aren't followed: they and folders are left out, so clearing touches regular files
        // alone.
        const bool is_file = entries->symlink_status(gone).type() == fs::file_type::regular;
        const std::uint64_t size = is_file ? entries->file_size(gone) : 0;
        // A file that vanishes between listing and measuring is skipped, not an error.
        if (is_file && !gone) files.push_back({entries->path(), size});
        entries.increment(failed);
        if (failed) return fail(failed.message());
    }
    return files;
}

struct Count {
    std::uint64_t files = 0, bytes = 0;
};

// Also adds to `sum`, so the totals are complete only after all folders have been counted.
Json counted(const fs::path& folder, const std::vector<CachedFile>& files, Count& sum) {
    Count here{.files = files.size()};
    for (const CachedFile& file : files) here.bytes += file.size;
    sum.files += here.files;
    sum.bytes += here.bytes;
    return Json::object({{"dir", repair_utf8(folder.string())}, {"fileCount", here.files}, {"totalBytes", here.bytes}});
}

}

// The first match wins, anywhere in the address and in any case. The result is part of where a
// picture lies, so after a change here pictures already stored may no longer be found.
std::string_view remote_image_bucket(std::string_view address) {
    const std::string lower = to_lower(address);
    const auto has = [&](Words parts) {
        return std::ranges::any_of(parts, [&](std::string_view part) { return lower.contains(part); });
    };
    if (has({"/img/champion/"})) return "champion_icons";
    if (has({"/img/item/"})) return "item_icons";
    if (has({"/img/profileicon/", "/profile-icons/"})) return "profile_icons";
    if (has({"/aram-augment/", "/act/img/rune/"})) return "aram_augment_icons";
    return "misc";
}

std::string_view remote_image_extension(std::string_view address, std::string_view content_type) {
    // The query is cut off first, so "/a.PNG?v=2" gives ".png". An extension in the path wins over
    // the content type.
    const std::string path = to_lower(address.substr(0, address.find('?')));
    for (const std::string_view extension : extensions)
        if (extension != unknown_kind && path.ends_with(extension)) return extension;

    constexpr std::pair<std::string_view, std::string_view> kinds[] = {{"image/png", ".png"}, {"image/jpeg", ".jpg"},
                                                                       {"image/jpg", ".jpg"}, {"image/webp", ".webp"},
                                                                       {"image/gif", ".gif"}, {"image/svg", ".svg"}};
    const std::string type = to_lower(content_type);
    // Searched for as a part of the text, so "image/svg+xml" and types with parameters match too.
    for (const auto& [kind, extension] : kinds)
        if (type.contains(kind)) return extension;
    return unknown_kind;
}

// What may stand before the first element of an SVG document
static std::string_view without_prologue(std::string_view text) {
    // Pairs of how a part begins and ends. The byte order mark has an empty end, which is found
    // right behind it, so just its three bytes are removed.
    constexpr std::pair<std::string_view, std::string_view> parts[] = {
        {"\xef\xbb\xbf", ""}, {"<?", "?>"}, {"<!--", "-->"}, {"<!DOCTYPE svg", ">"}};
    // Goes round until a pass removes nothing, since comments and declarations may follow each
    // other with white space between.
    for (bool found = true; found;) {
        text = trim_start(text);
        found = false;
        for (const auto& [begin, end] : parts) {
            if (!text.starts_with(begin)) continue;
            // A document type with a "[" before its first ">" carries declarations with ">" signs
            // of their own, so its end is "]>".
            const bool has_entities = end == ">" && text.find('[') < text.find('>');
            const std::string_view close = has_entities ? "]>" : end;
            const auto at = text.find(close, begin.size());
            // A part that doesn't end leaves nothing, and the data then isn't taken for a picture.
            if (at == text.npos) return {};
            text.remove_prefix(at + close.size());
            found = true;
        }
    }
    return text;
}

bool begins_like_picture(std::string_view data) {
    for (const std::string_view mark : {"\x89PNG\r\n\x1a\n", "\xff\xd8\xff", "GIF87a", "GIF89a"})
        if (data.starts_with(mark)) return true;
    // A WebP file has four bytes of length between "RIFF" and "WEBP". The minimum keeps substr
    // from throwing on data shorter than eight bytes.
    if (data.starts_with("RIFF") && data.substr(std::min<std::size_t>(8, data.size())).starts_with("WEBP")) return true;
    return without_prologue(data).starts_with("<svg");
}

Result<Json> PictureCache::cache_remote_image(const Scope& scope, HttpClient& http, std::string_view address) {
    const std::string url(trim(address));
    if (!is_remote_image_url(url)) return refusal("invalid_url");

    const auto own = std::make_shared<Answer>();
    std::shared_ptr<Answer> fetched_by_another;
    std::optional<Answer::Reader> answered;
    {
        const auto fetching = fetching_.lock();
        // The first request for an address enters its own Answer; later ones find that entry and
        // become its readers.
        if (const auto [entry, is_new] = fetching->try_emplace(url, own); !is_new) {
            fetched_by_another = entry->second;
            // The reader is made under the lock. The sender removes the entry under the same lock
            // before it sends, so whoever found the entry can't miss the answer.
            answered.emplace(fetched_by_another->reader());
        }
    }
    // Waits without the lock and within the caller's own scope. A failure of the first request is
    // passed on as well.
    if (answered) return TRY(answered->next(scope));

    // Stays as the answer for those who wait if the work below ends by an exception.
    Result<Json> answer = fail("no answer");
    {
        // Runs at the end of the block, before the return can move `answer` away. The entry goes
        // first, so a new request then starts afresh; the lock is released before the sending.
        const AtExit tell([&] {
            fetching_.lock()->erase(url);
            own->send(answer);
        });
        // Looked up only after the address was claimed, so a request that comes right after a
        // finished one finds its file.
        const auto cached = find_cached_remote_image(url);
        answer = cached ? cached_image_payload(*cached, true) : fetch_picture(scope, http, url);
    }
    return answer;
}

Result<Json> resolve_cached_remote_image(std::string_view address) {
    address = trim(address);
    Json none = Json::object({{"success", false}, {"localPath", ""}, {"localUrl", ""}, {"fromCache", false}});
    if (!is_remote_image_url(address)) {
        none.set("error", "invalid_url");
        return none;
    }
    // Never fetches: a picture that isn't stored gives `none`, without an error.
    const auto cached = find_cached_remote_image(address);
    return cached ? cached_image_payload(*cached, true) : none;
}

Result<Json> remote_image_cache_stats() {
    const fs::path data = TRY(app_data_dir());
    const fs::path root = data / cache_folder;
    TRY(make_folder(root, "root"));
    Count sum;
    Json by_bucket = Json::object();
    for (const std::string_view bucket : buckets) {
        const fs::path folder = root / bucket;
        // Counting also creates the root and the buckets, so afterwards they are there even on a
        // new install.
        TRY(make_folder(folder, "bucket"));
        by_bucket.set(bucket, counted(folder, TRY(list_cache_files(folder)), sum));
    }
    const fs::path earlier = data / earlier_cache_folder;
    // The earlier folder is neither created nor required: if it can't be listed, it counts as
    // empty. This has to come before the totals are read below, since it adds to them.
    Json legacy = counted(earlier, list_cache_files(earlier).value_or(std::vector<CachedFile>()), sum);
    return Json::object({{"dir", repair_utf8(root.string())},
                         {"fileCount", sum.files},
                         {"totalBytes", sum.bytes},
                         {"byBucket", std::move(by_bucket)},
                         {"legacy", std::move(legacy)}});
}

Result<Json> clear_remote_image_cache() {
    const fs::path data = TRY(app_data_dir());
    std::vector<fs::path> folders;
    for (const std::string_view bucket : buckets) folders.push_back(data / cache_folder / bucket);
    folders.push_back(data / earlier_cache_folder);

    Count removed;
    for (const fs::path& folder : folders)
        for (const CachedFile& file : TRY(list_cache_files(folder))) {
            std::error_code failed;
            removed.bytes += file.size;
            removed.files += fs::remove(file.path, failed);
        }
    // Counted after the removal, so the totals show what is left, next to what was removed.
    Json cleared = TRY(remote_image_cache_stats());
    cleared.set("success", true);
    cleared.set("removedFiles", removed.files);
    cleared.set("removedBytes", removed.bytes);
    return cleared;
}

}
