/*
 * Sends native events to the pages of one window or of all, and logs a failed send where the
 * caller is given no error. Each send passes through page_event, which settles the name and
 * payload that pages hear, so callers hand over the short channel and the plain value. Events
 * meant for all windows go to the managed tap first, still in that unshaped form.
 */
#include "services/bridge/bridge.hpp"
#include "base/core/log.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::bridge {

static constexpr log::Target target{"tarnivel_app_lib::bridge"};
static constexpr std::string_view main_overlay = "overlay-main";

// A channel that stands in the table as it is keeps its name; another gets the prefix, and its
// form is looked up under the resulting name. So "live-guidance-update", unless listed by itself,
// goes out as "tarn:live-guidance-update", and a value 5 as the list [5] if no form is set.
PageEvent page_event(std::string_view channel, Json value) {
    static const Json forms = json_resource("web_view/events.json");
    std::string name = forms.find(channel) ? std::string(channel) : fmt::format("tarn:{}", channel);
    const auto form = forms[name].as_text();
    if (form == "bare") return {std::move(name), std::move(value)};
    Json::Items list;  // a braced one would copy the value
    if (form != "empty") list.push_back(std::move(value));
    return {std::move(name), std::move(list)};
}

Result<> send_event(Application& application, std::string_view label, std::string_view channel, Json value) {
    const PageEvent event = page_event(channel, std::move(value));
    return application.emit_to(label, event.name, event.payload);
}

void emit_to_window(Application& application, std::string_view label, std::string_view channel, Json value) {
    if (!application.window(label)) return log::warn(target, "emit_to_window: window not found", {{"window", label}});
    emit_if_open(application, label, channel, std::move(value));
}

// False covers both a closed window, which stays silent here, and a failed send, which is logged.
bool emit_if_open(Application& application, std::string_view label, std::string_view channel, Json value) {
    if (!application.window(label)) return false;
    auto sent = send_event(application, label, channel, std::move(value));
    if (!sent)
        log::warn(target, "emit_to_window failed",
                  {{"window", label}, {"channel", channel}, {"err", sent.error().text()}});
    return sent.has_value();
}

void emit_to_overlay_main(Application& application, std::string_view channel, Json value) {
    if (!application.window(main_overlay)) return;
    if (auto sent = send_event(application, main_overlay, channel, std::move(value)); !sent)
        log::warn(target, "emit_to_overlay_main failed", {{"channel", channel}, {"err", sent.error().text()}});
}

bool emit_to_all(Application& application, std::string_view channel, Json value) {
    // Must come before page_event, which takes the value away by move.
    if (auto* tap = application.managed().find<AllWindowEventTap>()) tap->forward(channel, value);
    const PageEvent event = page_event(channel, std::move(value));
    auto sent = application.emit(event.name, event.payload);
    if (!sent) log::warn(target, "emit_to_all failed", {{"channel", channel}, {"err", sent.error().text()}});
    return sent.has_value();
}

void emit_by_access(Application& application, std::string_view command, std::string_view channel, const Json& known,
                    const Json& others) {
    if (auto* tap = application.managed().find<AllWindowEventTap>()) tap->forward(channel, others);
    const AccessCheck& access = application.options().access;
    for (const WebWindow& window : application.windows()) {
        // Without an access check no window may know, so each one gets others.
        const bool may_know = access && access(command, {.window = window.label(), .own_page = true});
        emit_to_window(application, window.label(), channel, may_know ? known : others);
    }
}

}
