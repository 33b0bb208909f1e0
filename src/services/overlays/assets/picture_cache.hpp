#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "platform/net/http.hpp"

// Pictures of the game that lie on public hosts. Each is fetched once and kept in the data folder, where its place
// follows from its address alone; it stays until the user clears them.
namespace tarnivel::overlays {

class PictureCache {
public:
    // Answers what pages get: where the picture lies, or why there is none. An error is one of the disk. Whoever asks
    // for an address that is just being fetched gets the same answer.
    Result<Json> cache_remote_image(const Scope& scope, HttpClient& http, std::string_view address);

private:
    using Answer = Latest<Result<Json>>;
    Guarded<std::map<std::string, std::shared_ptr<Answer>, std::less<>>> fetching_;
};

// The same without the network
Result<Json> resolve_cached_remote_image(std::string_view address);

Result<Json> remote_image_cache_stats();
Result<Json> clear_remote_image_cache();

std::string_view remote_image_bucket(std::string_view address);  // the folder for pictures of this kind
std::string_view remote_image_extension(std::string_view address, std::string_view content_type);

// Networks that want a sign-in first answer every address with a page of their own.
bool begins_like_picture(std::string_view data);

}
