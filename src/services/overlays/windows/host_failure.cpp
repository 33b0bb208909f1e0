/*
 * Keeps track of overlay windows that could not be made and offers a restart for them, and puts a
 * notice in place of pages that don't load. A failure adds its label and moves the offer from none
 * to pending; a later pass outside a match moves it to opened and shows the dialog. The offer
 * never goes back, which is what limits it to one in a run. The page notice is separate and keeps
 * its own state in each handler.
 */
#include "services/overlays/windows/host_failure.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::overlays {

namespace {
constexpr log::Target log_target{"tarnivel_app_lib::overlays::host_failure"};
}

void HostFailures::record_overlay_host_failure(std::string_view label) {
    {
        auto failed = failed_.lock();
        // A label is listed once, however often its window fails.
        if (std::ranges::find(*failed, label) == failed->end()) failed->emplace_back(label);
    }
    auto before = Offer::none;
    // Succeeds for the first failure only. One that comes after the dialog has opened leaves the
    // offer at opened, so it doesn't ask again.
    const bool first = offer_.compare_exchange_strong(before, Offer::pending);
    log::warn(log_target,
              first ? "overlay host failure: WebView2 did not create the window; restart offer pending"
                    : "overlay host failure: another overlay window was not created",
              {{"label", label}});
}

bool HostFailures::overlay_host_failed(std::string_view label) const {
    // Spares the lock as long as nothing has failed.
    if (offer_ == Offer::none) return false;
    const auto failed = failed_.lock();
    return std::ranges::find(*failed, label) != failed->end();
}

void HostFailures::offer_overlay_restart(GamePhase phase) {
    if (offer_ != Offer::pending || is_loading_or_playing(phase)) return;
    auto before = Offer::pending;
    // The check above may be passed by two callers at once; the exchange lets one of them through
    // to the dialog.
    if (!offer_.compare_exchange_strong(before, Offer::opened)) return;
    const std::string_view locale = settings::client_locale_from_settings(settings_);
    const auto text = [&](std::string_view key) { return std::string(native_text(locale, key)); };
    log::info(log_target, "overlay host failure: restart offer opened", {{"phase", game_phase_label(phase)}});
    // Button 0 is later and 1 is restart; a dialog closed without a button gives no index, which
    // counts as later. The callback holds this, so the object must still exist when the answer
    // comes.
    show_dialog(application_,
                MessageDialog{.kind = MessageDialog::Kind::warning,
                              .title = "Tarnivel",
                              .text = text("overlay_failure.message"),
                              .buttons = {text("overlay_failure.later"), text("overlay_failure.restart")}},
                [this](std::optional<std::size_t> button) { answer_overlay_host_restart_offer(button == 1); });
}

void HostFailures::answer_overlay_host_restart_offer(bool restart) {
    log::info(log_target, "overlay host failure: restart offer answered", {{"restart", restart}});
    if (restart) restart_("overlay_host_failure");
}

WindowEventHandler navigation_failure_notice() {
    // The address is held through a shared pointer, so that the handler can change it although its
    // call operator is const, and copies of the handler see the same one.
    return [page = std::make_shared<std::string>()](const WebWindow& window, const WindowEvent& event) {
        // The notice itself is no page that could be tried again.
        const bool is_notice = event.url.empty() || event.url.starts_with("about:");
        if (event.kind == WindowEvent::Kind::load_started && !is_notice) *page = event.url;
        if (event.kind != WindowEvent::Kind::load_failed) return;
        log::warn(log_target, "overlay navigation failed; showing compact notice",
                  {{"label", window.label()}, {"status", event.reason}});
        // Without a page that has started to load there is nothing to try again, and no notice is
        // shown.
        if (!page->empty()) static_cast<void>(window.show_document(overlay_load_failure_page(*page)));
    };
}

std::string overlay_load_failure_page(std::string_view retry_url) {
    // Nothing in the address may end the script that it stands in.
    const std::string literal = replace_all(Json(retry_url).to_text(), "<", "\\u003c");
    return replace_all(std::string(resource("web_view/load_failure.html")), "__TARN_OVERLAY_RETRY_URL__", literal);
}

}
