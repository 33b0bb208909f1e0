/*
 * Finds the built front end's files by key and unpacks them on demand. resolve turns an address
 * into a path, tries it as keys through find, and returns a key that get and page_hashes accept.
 * The table only holds views, so what they point to must outlive it.
 */
#include "app/asset_table.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/log.hpp"
#include "base/core/urls.hpp"

namespace tarnivel::app {

namespace {
constexpr log::Target target{"tarnivel_app_lib::assets"};

// "scheme://host/a%20b/?query#part" is "a b".
std::string path_of(std::string_view url) {
    url = url.substr(0, url.find_first_of("?#"));
    if (auto host = url.find("://"); host != url.npos) {
        const auto path = url.find('/', host + 3);
        url = path == url.npos ? std::string_view() : url.substr(path);
    }
    if (url.ends_with('/')) url.remove_suffix(1);
    // Decoded only after the cuts above, so an escaped "?" or "#" stays part of the name.
    std::string path = decode_percent(url);
    if (path.starts_with('/')) path.erase(0, 1);
    return path.empty() ? "index.html" : path;
}
}

const AssetTable::File* AssetTable::find(std::string_view key) const {
    // The binary search relies on files being sorted by key.
    const auto file = std::ranges::lower_bound(files, key, {}, &File::key);
    return file != files.end() && file->key == key ? &*file : nullptr;
}

std::optional<std::string> AssetTable::get(std::string_view key) const {
    const File* file = find(key);
    if (!file) return std::nullopt;
    auto data = unbrotli(file->compressed, file->size);
    if (!data) return std::nullopt;
    return std::move(*data);
}

std::vector<std::string_view> AssetTable::page_hashes(std::string_view key) const {
    std::vector<std::string_view> hashes(script_hashes.begin(), script_hashes.end());
    for (const InlineScript& script : inline_scripts)
        if (script.page == key) hashes.push_back(script.hash);
    return hashes;
}

std::string_view AssetTable::resolve(std::string_view url) const {
    const std::string path = path_of(url);
    for (const std::string& key : {"/" + path, "/" + path + ".html", "/" + path + "/index.html"}) {
        // For "settings" the keys are "/settings", "/settings.html" and "/settings/index.html".
        // The view returned is the table's own key, since the strings tried here end with the
        // loop.
        if (const File* file = find(key)) return file->key;
        log::debug(target, "no such asset", {{"key", key}});
    }
    const File* root = find("/index.html");
    return root ? root->key : std::string_view();
}

}
