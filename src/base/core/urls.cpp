#include "base/core/urls.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

bool is_unreserved(char c) {
    return is_ascii_letter(c) || is_ascii_digit(c) || c == '-' || c == '.' || c == '_' || c == '~';
}

int hex_value(char c) {
    if (is_ascii_digit(c)) return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

int default_port(std::string_view scheme) {
    if (scheme == "https" || scheme == "wss") return 443;
    if (scheme == "http" || scheme == "ws") return 80;
    return 0;
}

// Cuts the text at the first of the characters and returns what stood behind it, if it was there.
std::optional<std::string> cut_at(std::string_view& text, char separator) {
    const std::size_t at = text.find(separator);
    if (at == text.npos) return {};
    std::string rest(text.substr(at + 1));
    text = text.substr(0, at);
    return rest;
}

// "host", "host:port" or "[address]:port".
Result<> read_host(std::string_view text, Url& url) {
    std::size_t port_at = text.npos;
    if (text.starts_with('[')) {
        const std::size_t end = text.find(']');
        if (end == text.npos) return fail("invalid URL: unclosed address");
        url.host = ascii_lower(text.substr(1, end - 1));
        const bool is_address = !url.host.empty() && std::ranges::all_of(url.host, [](char c) {
            return hex_value(c) >= 0 || c == ':' || c == '.';
        });
        if (!is_address) return fail("invalid URL: bad address");
        if (end + 1 < text.size()) port_at = end + 1;
    } else {
        port_at = text.find(':');
        url.host = ascii_lower(text.substr(0, port_at));
        const bool readable = std::ranges::none_of(url.host, [](char c) {
            return static_cast<unsigned char>(c) <= ' ' ||
                   std::string_view("<>\"'`{}|\\^%[]\x7f").find(c) != std::string_view::npos;
        });
        if (!readable) return fail("invalid URL: bad host");
    }
    if (port_at == text.npos) return {};
    if (text[port_at] != ':') return fail("invalid URL: bad port");
    const std::string_view digits = text.substr(port_at + 1);
    if (digits.empty()) return {};
    auto port = std::ranges::all_of(digits, is_ascii_digit) ? parse_u64(digits) : std::nullopt;
    if (!port || *port > 65535) return fail("invalid URL: bad port");
    url.port = static_cast<int>(*port);
    return {};
}

}

std::string encode_segment(std::string_view text) {
    constexpr char hex[] = "0123456789ABCDEF";
    std::string encoded;
    encoded.reserve(text.size());
    for (char c : text) {
        if (is_unreserved(c))
            encoded += c;
        else
            encoded.append(1, '%').append(1, hex[static_cast<unsigned char>(c) >> 4]).append(1, hex[c & 15]);
    }
    // A segment of dots alone would climb up the path.
    if (encoded == "." || encoded == "..") return replace_all(encoded, ".", "%2E");
    return encoded;
}

std::string decode_percent(std::string_view text) {
    std::string decoded;
    decoded.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool escape =
            text[i] == '%' && i + 2 < text.size() && hex_value(text[i + 1]) >= 0 && hex_value(text[i + 2]) >= 0;
        decoded += escape ? static_cast<char>(hex_value(text[i + 1]) * 16 + hex_value(text[i + 2])) : text[i];
        if (escape) i += 2;
    }
    return decoded;
}

std::string decode_form(std::string_view text) { return decode_percent(replace_all(std::string(text), "+", " ")); }

Result<Url> Url::parse(std::string_view text) {
    Url url;
    const std::size_t colon = text.find(':');
    if (colon == text.npos || colon == 0 || !is_ascii_letter(text.front()) ||
        !std::ranges::all_of(text.substr(0, colon), [](char c) {
            return is_ascii_letter(c) || is_ascii_digit(c) || c == '+' || c == '-' || c == '.';
        }))
        return fail("invalid URL: no scheme");
    if (std::ranges::any_of(text, [](char c) { return static_cast<unsigned char>(c) <= ' ' || c == 0x7f; }))
        return fail("invalid URL: white space or control character");
    url.scheme = ascii_lower(text.substr(0, colon));
    text.remove_prefix(colon + 1);

    url.fragment = cut_at(text, '#');
    url.query = cut_at(text, '?');
    const bool is_web = default_port(url.scheme) != 0;
    if (text.starts_with("//")) {
        text.remove_prefix(2);
        const std::size_t path = std::min(text.find('/'), text.size());
        std::string_view authority = text.substr(0, path);
        // A backslash ends the host for browsers; refused, so that everybody sees the same host.
        if (authority.find('\\') != authority.npos) return fail("invalid URL: bad host");
        if (const std::size_t at = authority.rfind('@'); at != authority.npos) {
            url.user_info = authority.substr(0, at);
            authority.remove_prefix(at + 1);
        }
        TRY(read_host(authority, url));
        text.remove_prefix(path);
    } else if (is_web) {
        return fail("invalid URL: no host");
    }
    if (is_web && url.host.empty()) return fail("invalid URL: no host");
    url.path = text.empty() && is_web ? "/" : std::string(text);
    return url;
}

std::string Url::text() const {
    std::string text = scheme + ":";
    if (!host.empty() || default_port(scheme) != 0) {
        text += "//";
        if (!user_info.empty()) text.append(user_info).append("@");
        text += host.find(':') == host.npos ? host : "[" + host + "]";
        if (port) text += ":" + std::to_string(*port);
    }
    text += path;
    if (query) text.append("?").append(*query);
    if (fragment) text.append("#").append(*fragment);
    return text;
}

int Url::effective_port() const { return port.value_or(default_port(scheme)); }

std::string Url::origin() const {
    std::string text = scheme + "://" + (host.find(':') == host.npos ? host : "[" + host + "]");
    if (port && *port != default_port(scheme)) text += ":" + std::to_string(*port);
    return text;
}

bool Url::is_loopback() const {
    if (host == "localhost" || host == "::1") return true;
    const auto parts = split(host, '.');
    return parts.size() == 4 && parts[0] == "127" && std::ranges::all_of(parts, [](std::string_view part) {
               return !part.empty() && part.size() <= 3 && std::ranges::all_of(part, is_ascii_digit);
           });
}

bool Url::keeps_secrets() const { return scheme == "https" || (scheme == "http" && is_loopback()); }

std::vector<std::pair<std::string, std::string>> Url::query_values() const {
    std::vector<std::pair<std::string, std::string>> values;
    if (!query) return values;
    for (std::string_view pair : split(*query, '&')) {
        if (pair.empty()) continue;
        const std::size_t equals = std::min(pair.find('='), pair.size());
        values.emplace_back(decode_form(pair.substr(0, equals)),
                            equals < pair.size() ? decode_form(pair.substr(equals + 1)) : std::string());
    }
    return values;
}

std::string url(std::string_view base, std::initializer_list<std::string_view> segments,
                std::initializer_list<std::pair<std::string_view, std::string_view>> query) {
    std::string text(base);
    for (std::string_view segment : segments) {
        if (!text.ends_with('/')) text += '/';
        text += encode_segment(segment);
    }
    char separator = text.find('?') == text.npos ? '?' : '&';
    for (const auto& [key, value] : query) {
        text.append(1, separator).append(encode_segment(key)).append("=").append(encode_segment(value));
        separator = '&';
    }
    return text;
}

}
