#pragma once
#include <cstddef>
#include "base/core/result.hpp"
#include "base/core/urls.hpp"

// Everything that belongs to a component update comes from the one origin that the program was built with.
namespace tarnivel::updates {

// Without an origin only the form of the URL is checked.
Result<> ensure_component_url_origin(const Url& url, const Url* origin = nullptr);

// Asked before each redirect is followed; the first request counts as visited.
Result<> check_component_redirect(const Url& origin, const Url& target, std::size_t visited);

}
