#pragma once
#include <string>
#include <string_view>

// How tests name requests: "GET /path" is that path with any query, "GET /path?x=1" only with this one.
namespace tarnivel::test {

inline std::string_view without_query(std::string_view request) { return request.substr(0, request.find('?')); }

inline bool is_named(std::string_view request, std::string_view name) {
    return request == name || without_query(request) == name;
}

// What a map by such names holds for a request; an exact name comes first.
template <class Map>
const typename Map::mapped_type* find_by_name(const Map& map, std::string_view request) {
    auto found = map.find(request);
    if (found == map.end()) found = map.find(without_query(request));
    return found == map.end() ? nullptr : &found->second;
}

}
