/*
 * Flattens the capabilities of the authority document into a map from each command to the windows
 * that may invoke it. Permissions and operation sets are resolved once in the constructor, so a
 * check is a lookup and a short search. Whatever has no entry is refused.
 */
#include "app/command_authority.hpp"
#include <algorithm>
#include "base/core/json.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"

namespace tarnivel::app {

CommandAuthority::CommandAuthority() {
    const Json document = json_resource("commands/authority.json");

    for (const Json& capability : document["capabilities"].items()) {
        std::vector<std::string> windows;
        for (const Json& label : capability["windows"].items()) windows.emplace_back(label.as_text().value());

        auto grant = [&](std::string_view key) {
            // Several capabilities may grant the same key: their windows add up, and each label is
            // kept once.
            auto& granted = windows_by_key_[std::string(key)];
            for (const std::string& window : windows)
                if (std::ranges::find(granted, window) == granted.end()) granted.push_back(window);
        };
        auto grant_all = [&](const Json& keys) {
            for (const Json& key : keys.items()) grant(key.as_text().value());
        };

        for (const Json& permission : capability["permissions"].items())
            grant_all(document["permissions"][permission.as_text().value()]);
        for (const Json& operation : capability["operations"].items()) {
            const std::string_view name = operation.as_text().value();
            // A name that is no operation set is taken for a single command.
            if (const Json* set = document["operation_sets"].find(name))
                grant_all(*set);
            else
                grant(name);
        }
    }

    for (const Json& pattern : document["open_url"].items()) {
        std::string_view prefix = pattern.as_text().value();
        prefix.remove_suffix(1);  // the "*" that each pattern ends with
        url_prefixes_.emplace_back(prefix);
    }
}

Result<> CommandAuthority::check(std::string_view key, std::string_view window_label, bool own_page) const {
    if (own_page)
        if (auto granted = windows_by_key_.find(key); granted != windows_by_key_.end())
            if (std::ranges::find(granted->second, window_label) != granted->second.end()) return {};
    // An unknown command, a window without the grant and a foreign page all get the same text.
    return fail(fmt::format("Command {} not allowed by ACL", key));
}

Result<> CommandAuthority::check(std::string_view key, const Caller& caller) const {
    constexpr std::string_view main_overlay = "overlay-main";
    const bool is_overlay_document =
        caller.origin.starts_with("tarn-overlay:") && !caller.window.starts_with("overlay-");
    // Such a document in another window has to pass twice, as "overlay-main" and as the window it
    // is in, so it gets only what both may do.
    if (is_overlay_document) TRY(check(key, main_overlay, caller.own_page));
    return check(key, caller.window, caller.own_page);
}

bool CommandAuthority::may_open_url(std::string_view url) const {
    const std::string lower = ascii_lower(url.substr(0, 16));
    return std::ranges::any_of(url_prefixes_, [&](const std::string& prefix) { return lower.starts_with(prefix); });
}

}
