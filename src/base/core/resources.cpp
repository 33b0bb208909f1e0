/*
 * Searches the table of embedded documents from its start to the entry with the null path. The
 * views point straight into the embedded data, so nothing is copied and they stay valid for the
 * whole run.
 */
#include "base/core/resources.hpp"
#include <algorithm>
#include <stdexcept>
#include "base/core/failures.hpp"

namespace tarnivel {

std::string_view resource(std::string_view path) {
    for (const EmbeddedResource* each = embedded_resources; each->path; ++each)
        if (each->path == path) return {each->begin, each->end};
    throw std::logic_error("no resource named " + std::string(path));
}

// Parses anew at each call, so callers that need a document often should keep the result.
Json json_resource(std::string_view path) {
    auto parsed = parse_json(resource(path));
    if (!parsed) panic("embedded " + std::string(path) + " must be valid JSON: " + parsed.error().text());
    return std::move(*parsed);
}

std::vector<std::string_view> resources_under(std::string_view prefix) {
    std::vector<std::string_view> paths;
    for (const EmbeddedResource* each = embedded_resources; each->path; ++each)
        if (std::string_view(each->path).starts_with(prefix)) paths.emplace_back(each->path);
    return paths;
}

}
