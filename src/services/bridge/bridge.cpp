#include "services/bridge/bridge.hpp"
#include "base/core/log.hpp"

namespace tarnivel::bridge {

static constexpr log::Target target{"tarnivel_app_lib::bridge"};
static constexpr std::string_view main_overlay = "overlay-main";

static std::string event_name(std::string_view channel) { return fmt::format("tarn:{}", channel); }

// A braced list would copy the argument.
static Json::Items as_list(Json argument) {
    Json::Items list;
    list.push_back(std::move(argument));
    return list;
}

void emit_to_window(Application& application, std::string_view label, std::string_view channel, Json argument) {
    if (!application.window(label)) {
        log::warn(target, "emit_to_window: window not found", {{"window", label}});
        return;
    }
    if (auto sent = application.emit_to(label, event_name(channel), as_list(std::move(argument))); !sent)
        log::warn(target, "emit_to_window failed",
                  {{"window", label}, {"channel", channel}, {"err", sent.error().text()}});
}

void emit_to_overlay_main(Application& application, std::string_view channel, Json argument) {
    if (!application.window(main_overlay)) return;
    if (auto sent = application.emit_to(main_overlay, event_name(channel), as_list(std::move(argument))); !sent)
        log::warn(target, "emit_to_overlay_main failed", {{"channel", channel}, {"err", sent.error().text()}});
}

bool emit_to_all(Application& application, std::string_view channel, Json argument) {
    if (auto* tap = application.managed().find<AllWindowEventTap>()) tap->forward(channel, argument);
    auto sent = application.emit(event_name(channel), as_list(std::move(argument)));
    if (!sent) log::warn(target, "emit_to_all failed", {{"channel", channel}, {"err", sent.error().text()}});
    return sent.has_value();
}

void emit_by_access(Application& application, std::string_view command, std::string_view channel, const Json& known,
                    const Json& others) {
    if (auto* tap = application.managed().find<AllWindowEventTap>()) tap->forward(channel, others);
    const AccessCheck& access = application.options().access;
    for (const WebWindow& window : application.windows()) {
        const bool may_know = access && access(command, {.window = window.label(), .own_page = true});
        emit_to_window(application, window.label(), channel, may_know ? known : others);
    }
}

}
