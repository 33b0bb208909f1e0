#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "app/asset_table.hpp"
#include "platform/web_view/schemes.hpp"

namespace tarnivel::app {

// Serves the files of the table as the program's own pages, each page under the security policy below.
SchemeHandler serve_front_end(AssetTable table);

// One of the files, as above, by its exact path: "assets/a.js"
SchemeResponse front_end_file(const AssetTable& table, std::string_view path);

// What a page may load and whom it may talk to. The hashes name the scripts that may run; the nonce admits the styles
// that stand in the page itself.
std::string security_policy(const std::vector<std::string_view>& script_hashes, std::string_view nonce);

}
