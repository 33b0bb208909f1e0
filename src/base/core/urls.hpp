#pragma once
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

std::string encode_segment(std::string_view text);  // for one path segment or one query value
std::string decode_percent(std::string_view text);  // what isn't an escape stays
std::string decode_form(std::string_view text);     // as above, and "+" is a space

struct Url {
    std::string scheme;  // lower case
    std::string user_info;
    std::string host;  // lower case; IPv6 without brackets
    std::optional<int> port;
    std::string path;  // "/" at least for http and https
    std::optional<std::string> query;
    std::optional<std::string> fragment;

    static Result<Url> parse(std::string_view text);
    std::string text() const;
    int effective_port() const;  // 443 or 80 where none stands
    std::string origin() const;  // "https://host", with the port where it isn't the scheme's own
    bool is_loopback() const;    // 127.0.0.0/8, ::1 or localhost
    bool keeps_secrets() const;  // HTTPS, or this machine: may be sent tokens and believed
    std::vector<std::pair<std::string, std::string>> query_values() const;  // decoded, in their order
};

// Builds a URL whose parts are always encoded: url("https://host/api", {"players", id}, {{"page", "2"}}).
std::string url(std::string_view base, std::initializer_list<std::string_view> segments,
                std::initializer_list<std::pair<std::string_view, std::string_view>> query = {});

}
