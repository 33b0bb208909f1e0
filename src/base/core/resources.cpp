#include "base/core/resources.hpp"
#include <algorithm>
#include <stdexcept>

namespace tarnivel {

std::string_view resource(std::string_view path) {
    for (const EmbeddedResource* each = embedded_resources; each->path; ++each)
        if (each->path == path) return {each->begin, each->end};
    throw std::logic_error("no resource named " + std::string(path));
}

std::vector<std::string_view> resources_under(std::string_view prefix) {
    std::vector<std::string_view> paths;
    for (const EmbeddedResource* each = embedded_resources; each->path; ++each)
        if (std::string_view(each->path).starts_with(prefix)) paths.emplace_back(each->path);
    return paths;
}

}
