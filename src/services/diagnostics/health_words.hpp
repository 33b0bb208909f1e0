#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What reports to the makers say in place of labels, addresses, messages and paths: words from short lists, and the
// names of our own scripts.
namespace tarnivel::diagnostics {

std::string_view health_surface_name(std::string_view window_label);
std::string_view health_route_bucket(std::string_view route);
std::string_view health_error_type(std::string_view kind, std::string_view message);
std::string health_asset_location(std::string_view file, std::optional<std::uint64_t> line,
                                  std::optional<std::uint64_t> column);

}
