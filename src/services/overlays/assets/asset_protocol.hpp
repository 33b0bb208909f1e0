#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "platform/web_view/schemes.hpp"
#include "services/bridge/lcu_connection.hpp"

// What pages load from "tarn-overlay://localhost/…": files of the program, its stored pictures and recordings, pictures
// of the League client, and spoken lines. Only the program's own pages get an answer that they can read.
namespace tarnivel::overlays {

struct AssetSources {
    TaskPool& tasks;
    std::function<SchemeResponse(std::string_view path)> built_in;  // the files that the program carries
    std::function<Result<std::filesystem::path>()> data_folder;
    std::function<std::vector<std::filesystem::path>()> data_folders;  // that one and those of earlier installs
    std::function<std::optional<bridge::LcuConnection>()> client;
    std::function<HttpClient*()> http;  // none until the program has started
};
SchemeHandler serve_overlay_assets(AssetSources sources);

// Addresses, in the form in which records keep them; `addressOf` of the pages' pictures.ts makes them loadable here.
std::string overlay_asset_url(std::string_view path);
std::string profile_icon_overlay_url(std::int64_t id);
std::string champion_icon_overlay_url(std::int64_t id);

}
