#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>
#include "base/core/result.hpp"
#include "platform/web_view/invocations.hpp"

namespace tarnivel::app {

// Decides which window may invoke which command. Built once from resources/commands/authority.json; windows are known
// by their label alone, and a page from anywhere but the program's own front end may invoke nothing.
class CommandAuthority {
public:
    CommandAuthority();

    // The key is a command's name, or "plugin:area|operation" for what the web-view framework offers itself. Fails with
    // the text that the page receives.
    Result<> check(std::string_view key, std::string_view window_label, bool own_page) const;

    // The same for a page's call. A document of the overlays' addresses gets no more than an overlay, whatever window
    // it has come into.
    Result<> check(std::string_view key, const Caller& caller) const;

    // Whether the opener may hand this address to the system.
    bool may_open_url(std::string_view url) const;

    std::size_t command_count() const { return windows_by_key_.size(); }

private:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    std::unordered_map<std::string, std::vector<std::string>, Hash, std::equal_to<>> windows_by_key_;
    std::vector<std::string> url_prefixes_;
};

}
