#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

struct EmbeddedResource {
    const char* path;
    const char* begin;
    const char* end;
};

// Written by the build, in the order of the paths; ends with a null path.
extern const EmbeddedResource embedded_resources[];

// A document of resources/ by its path there, as it was compiled in. Asking for one that isn't there is a defect and
// throws std::logic_error.
std::string_view resource(std::string_view path);

// The same of one that is JSON; panics when it isn't.
Json json_resource(std::string_view path);

// All paths that begin with the prefix, in their order.
std::vector<std::string_view> resources_under(std::string_view prefix);

}
