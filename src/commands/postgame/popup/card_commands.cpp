/*
 * Answers the review card's page through a single command whose payload names the action. Ratings
 * and changes of height are dealt with here and end here. The other actions first do their part on
 * the card and its windows, if they have one, and are then passed on as an event, so listeners
 * hear of them after the card has changed.
 */
#include "commands/postgame/popup/card_commands.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/popup/review_rating.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view card_window = "overlay-postgame";

// The card is noted as hidden by hand before its window is touched. The lock is held for that one
// statement only, so it is free again when the window factory is called.
void hide_card(const bridge::ServiceContext& context) {
    context.bridge.area<overlays::OverlayState>().lock()->manually_hidden_overlays.emplace(card_window);
    // A window that can't be hidden is taken away by the next pass of the overlays.
    static_cast<void>(
        context.application.managed().get<overlays::WindowFactory>().hide_registered_overlay_window(card_window));
}

// The card stands at the lower edge of the screen, so it grows upwards.
Result<> fit_card(const bridge::ServiceContext& context, const WebWindow& window, const Json& height) {
    constexpr double lowest = 160, highest = 720;
    const auto wanted = json_finite_f64(height);
    const auto now = overlays::window_logical_rect(window);
    // A height that is no number, another window or an unknown place isn't an error: nothing is
    // changed.
    if (!wanted || window.label() != card_window || !now) return {};
    const double fitted = std::clamp(std::ceil(*wanted), lowest, highest);
    TRY(overlays::apply_window_logical_size(context, window, {now->width, fitted}));
    // The lower edge stays where it was. A card at y 700 with a height of 200 that wants 260.3
    // gets 261 and moves to 639, and both times it ends at 900. The old height is needed for this,
    // so the place was read before the resize.
    return overlays::apply_window_logical_position(context, window, {now->x, now->y + now->height - fitted});
}

}

void add_review_card_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                              const bridge::WebviewEvents& events, std::function<Result<>()> show_main_window) {
    // The context is copied into the handler, but the events are held by reference and have to
    // live as long as the command can be called.
    registry.add(
        "overlay_postgame_popup_action", [context, &events, show_main_window](CommandCall& call) -> Result<Json> {
            auto& managed = call.application.managed();
            auto& card = managed.get<ReviewCard>();
            const Json payload = call.take("payload");
            const std::string_view action = text_of(payload["action"]);
            // Only the card's own window may rate. Any other gets "disabled" as an ordinary
            // answer, not an error.
            if (action == "review-rating")
                return call.window.label() == card_window
                           ? rate_review(call.scope, context, managed.get<backend::Service>(), card, payload["request"])
                           : Json::object({{"status", "disabled"}});
            if (action == "fit") {
                TRY(fit_card(context, call.window, payload["height"]));
                return Json();
            }
            // There is no return here: "ready" goes on to the event below like the actions after
            // it.
            if (action == "ready") card.answer_ready();
            if (one_of(action, {"close", "login", "open-review"})) {
                card.report_action(action == "open-review" ? "open_review" : action);
                // Who signs in gets the card back with his review, so it isn't forgotten.
                if (action != "login") card.dismiss(lenient_i64(payload["gameId"]));
                hide_card(context);
                // Signing in and the full review both go on in the main window. If it can't be
                // shown, the action is still passed on.
                if (action != "close") static_cast<void>(show_main_window());
            }
            // An action that isn't known above gets here too and is passed on unchanged. A failure
            // to pass it on fails the command.
            TRY(events.handle_webview_event("postgame-popup-action", {payload}));
            return Json();
        });
}

}
