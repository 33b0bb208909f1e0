#include "services/companion/reply_panel.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::panels"};

void warn(std::string_view failed, const Error& error) {
    log::warn(target, fmt::format("companion reply panel {} failed", failed), {{"error", error.text()}});
}

}

Json ReplyPanel::note_opened(std::string_view reason) {
    update_companion_shell_surface(
        parts_.store, reply_panel.key,
        {.visible = true, .focusable = false, .click_through = false, .bounds_key = reply_panel.label}, reason);
    return apply_companion_window_layers(parts_.desktop, parts_.store, reason);
}

std::string_view ReplyPanel::present(const VisibleReply& reply) {
    constexpr std::string_view reason = "reply_panel_reply_admitted";
    const auto turn = parts_.windows.keyboard().begin_turn();
    parts_.store.pending_reply().set(reply);
    parts_.store.change([](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.reset_panel(Panel::reply, {reason, now_ms});
    });
    if (auto made = parts_.windows.prepare(reply_panel); !made) {
        warn("ensure", made.error());
        return give_up(reply, "ensure");
    }
    if (!has_layer(note_opened(reason), reply_panel.label)) return give_up(reply, "layer");
    if (auto shown = parts_.windows.show(reply_panel); !shown) {
        warn("show", shown.error());
        return give_up(reply, "show");
    }
    return tell(reply, reply_panel.label, "reply_panel");
}

// The figure shows it then, unless the panel can't even be hidden again.
std::string_view ReplyPanel::give_up(const VisibleReply& reply, std::string_view step) {
    if (auto hidden = parts_.windows.take_back(reply_panel, step); !hidden) {
        warn("rollback hide", hidden.error());
        return tell(reply, reply_panel.label, "reply_panel");
    }
    parts_.store.pending_reply().clear(reply.item_id);
    return tell(reply, pet, "anchor_fallback");
}

std::string_view ReplyPanel::tell(const VisibleReply& reply, std::string_view window, std::string_view surface) {
    static_cast<void>(parts_.desktop.tell(window, "companion-session-visible-reply", reply.shown_by(surface)));
    return surface;
}

Result<> ReplyPanel::hide(std::string_view given_reason) {
    const auto turn = parts_.windows.keyboard().begin_turn();
    const std::string_view given = trim(given_reason), reason = given.empty() ? "reply_panel_hide" : given;
    const auto hidden = parts_.windows.put_away(reply_panel, {.reason = reason, .failure = "reply_panel_hide_failed"});
    if (hidden)
        parts_.store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
            record.shell.reset_panel(Panel::reply, {reason, now_ms});
        });
    apply_companion_window_layers(parts_.desktop, parts_.store, hidden ? reason : "reply_panel_hide_failed");
    if (!hidden) return fail("companion_reply_panel_hide_failed:" + hidden.error().text());
    return {};
}

bool ReplyPanel::open_for_caption() {
    const auto turn = parts_.windows.keyboard().begin_turn();
    if (!companion_native_window_switch() || parts_.store.pending_reply().exists()) return false;
    if (!parts_.windows.prepare(reply_panel, PanelWindows::Figure::may_be_missing)) return false;
    note_opened("draft_summary_caption");
    return parts_.windows.show(reply_panel).has_value();
}

void ReplyPanel::close_after_caption() {
    const auto turn = parts_.windows.keyboard().begin_turn();
    if (parts_.store.pending_reply().exists()) return;
    static_cast<void>(parts_.windows.hide(reply_panel));
    store_panel_visibility(parts_.store, reply_panel, false, "draft_summary_caption_finished");
}

}
