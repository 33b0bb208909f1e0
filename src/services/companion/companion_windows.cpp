/*
 * Opens, shows and hides the companion's figure with its panels for the signed-in user. open and
 * hide also write down whether the companion is to be open next time, while show and put_away
 * leave that habit alone. Showing runs through for_user, which looks again at who is signed in
 * once the work is done, and hides everything if that has changed. Putting away takes the panels
 * first, then the figure, and then tells the store.
 */
#include "services/companion/companion_windows.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "services/companion/habits.hpp"
#include "services/companion/window_answers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::window"};
constexpr std::string_view player_returns = "player_returns";
using Visibility = CompanionDesktop::Visibility;

}

// The pointer and the anchor are built from parts_ and policy_, so the class has to declare those
// two before them.
CompanionWindows::CompanionWindows(Parts parts)
    : parts_(std::move(parts)),
      policy_(parts_.desktop),
      pointer_{parts_.desktop, policy_, parts_.store},
      anchor_({parts_.desktop, policy_, parts_.store, parts_.memories, parts_.panels, parts_.has_appeared}) {}

Result<Json> CompanionWindows::open(std::string_view persona) {
    Json answer = TRY(show(persona));
    // TRY passes on errors only; a refusal comes as an ordinary answer without success and must
    // not change the habits.
    if (answer["success"].as_bool() == true)
        change_habits(parts_.settings, [&](Habits& habits) {
            // The persona is read from the store, since the one asked for may be empty.
            habits.is_open = true;
            habits.persona = parts_.store.read([](const RuntimeRecord& record) { return record.session.persona; });
        });
    return answer;
}

Result<Json> CompanionWindows::show(std::string_view persona) {
    if (parts_.is_launcher_active()) return companion_open_failure("startup_in_progress");
    if (!companion_native_window_switch()) return companion_native_window_disabled_result();
    const auto user = parts_.signed_in_user();
    if (!user) return companion_open_failure("auth_required");
    // Asked before opening, because afterwards the figure is visible. The habit of being quiet is
    // applied only on a return; a figure already on screen keeps its present sound setting.
    const bool comes_back = parts_.desktop.visibility(pet) != Visibility::visible;
    if (comes_back && read_habits(parts_.settings).is_quiet)
        store_audio_control(parts_.store, Json::object({{"muted", true}, {"reason", player_returns}}));
    return for_user(*user, [&] { return anchor_.open(persona); });
}

// Returns at once, and the task gets its own copies, since the views may be gone when it runs.
// Without a persona it only shows, and has nothing to do if the figure is visible; with one it
// opens and thereby remembers it. Errors are logged, but refusals inside an answer aren't.
void CompanionWindows::open_soon(std::string_view failure, std::string_view persona) {
    if (!companion_native_window_switch()) return;
    if (persona.empty() && parts_.desktop.visibility(pet) == Visibility::visible) return;
    parts_.tasks.start("companion",
                       [this, failure = std::string(failure), persona = std::string(persona)](const Scope&) {
                           if (auto opened = persona.empty() ? show(persona) : open(persona); !opened)
                               log::warn(target, failure, {{"error", opened.error().text()}});
                       });
}

void CompanionWindows::come_back() {
    if (!parts_.signed_in_user() || parts_.desktop.visibility(pet) == Visibility::visible) return;
    const Habits habits = read_habits(parts_.settings);
    anchor_.recall_form();
    if (habits.is_above_games) store_shell_set_fullscreen_layer_policy(parts_.store, true, player_returns);
    // The environment overrules the habit. If it names a persona, an empty one is passed on, which
    // leads to show, so the remembered persona isn't overwritten.
    if (auto_open_by_environment().value_or(habits.is_open))
        open_soon("companion could not be opened at start", persona_from_environment() ? "" : habits.persona);
}

// Another user may have come meanwhile, and whoever hid the windows for him couldn't see this one yet.
Result<Json> CompanionWindows::for_user(const std::string& user, const std::function<Result<Json>()>& act) {
    // The answer is dropped when the user has changed, and nobody being signed in counts as a
    // change, too.
    Json answer = TRY(act());
    if (parts_.signed_in_user() != user) {
        hide_from_other_user();
        return companion_open_failure("auth_changed");
    }
    parts_.sync_tray_menu();
    return answer;
}

// The user is read before opening, so a change during either step is noticed. Without a user the
// empty name matches nobody who signs in meanwhile, and the answer is "auth_changed".
Result<Json> CompanionWindows::reset() {
    const auto user = parts_.signed_in_user();
    Json opened = TRY(open());
    if (opened["success"].as_bool() != true) return opened;
    return for_user(user.value_or(""), [&] { return anchor_.reset(); });
}

// The habit changes only after everything has been put away; a failure leaves it as it was.
Result<Json> CompanionWindows::hide() {
    Json answer = TRY(put_away());
    change_habits(parts_.settings, [](Habits& habits) { habits.is_open = false; });
    return answer;
}

Result<Json> CompanionWindows::put_away() {
    // Runs on every way out, also when a panel fails to hide and the figure therefore stays.
    const AtExit synced([&] { parts_.sync_tray_menu(); });
    parts_.withdraw_draft_summary();
    TRY(hide_panels());
    return hide_figure();
}

Result<> CompanionWindows::hide_panels() {
    // Held until the function returns, so it spans the hiding of all panels. The first failure
    // ends the loop and leaves the remaining panels as they are.
    const auto turn = parts_.panels.keyboard().begin_turn();
    for (const PanelWindow* panel : panel_windows)
        TRY(parts_.panels.put_away(*panel, {.reason = "native_window_hidden",
                                            .failure = fmt::format("native_window_{}_hide_failed", panel->key)}));
    return {};
}

// A missing window is no error: the answer has success true, closed false and the reason
// "not_open", and the store is brought to the same state as after hiding.
Result<Json> CompanionWindows::hide_figure() {
    const bool exists = parts_.desktop.visibility(pet) != Visibility::missing;
    if (exists) {
        TRY(policy_.take_everything("close_restore"));
        TRY(in("hide companion native window", parts_.desktop.hide(pet)));
        // The result is dropped, because the figure is hidden by now and the store below still has
        // to learn of it.
        static_cast<void>(parts_.desktop.tell(pet, "companion-native-hidden", {}));  // it listens no more
    } else {
        policy_.forget("not_open_restore");
    }
    store_shell_anchor_visibility(parts_.store, false);
    // This phase also makes Availability::follow_session withdraw runtime_allowed when it is given
    // the session.
    store_session_set_phase(parts_.store, SessionPhase::suspended,
                            exists ? "native_window_hidden" : "native_window_not_open");
    Json answer = Json::object({{"success", true}, {"label", pet}, {"closed", exists}});
    if (!exists) answer.set("reason", "not_open");
    return answer;
}

// Works in two passes. First each window is hidden directly, and a failure is only logged so that
// the next one still gets its turn. Then put_away tidies up, which stops at its first failure. The
// habit stays untouched, since the user didn't ask for this.
void CompanionWindows::hide_from_other_user() {
    bool any = false;
    const auto hide_at_once = [&](std::string_view label) {
        if (parts_.desktop.visibility(label) == Visibility::missing) return;
        any = true;
        if (auto hidden = parts_.desktop.hide(label); !hidden)
            log::warn(target, "companion window could not be hidden after auth change",
                      {{"error", hidden.error().text()}});
    };
    hide_at_once(pet);
    for (const PanelWindow* panel : panel_windows) hide_at_once(panel->label);
    if (!any) return;
    if (auto hidden = put_away(); !hidden)
        log::warn(target, "companion window cleanup failed after auth change", {{"error", hidden.error().text()}});
}

Json CompanionWindows::set_presentation(std::string_view mode, std::string_view reason) {
    return anchor_.set_presentation(mode, reason);
}

Json CompanionWindows::state() const {
    const auto source = companion_native_window_switch();
    // Empty when there is no window, and nearWorkAreaEdge is then false without asking for the
    // monitors.
    const auto window = parts_.desktop.placement(pet);
    const Visibility visibility = parts_.desktop.visibility(pet);
    return Json::object(
        {{"success", true},
         {"enabled", source.has_value()},
         {"enabledSource", source.value_or("")},
         {"autoOpen", companion_native_window_auto_open_enabled()},
         {"label", pet},
         {"exists", visibility != Visibility::missing},
         {"visible", visibility == Visibility::visible},
         {"nearWorkAreaEdge", window && is_near_work_area_edge(parts_.desktop.monitors(), window->rect)},
         {"anchorPresentation", anchor_presentation(parts_.store).to_json()},
         {"clickThroughGate", click_through_switch().value_or("")},
         {"regionHitTestGate", region_hit_test_switch().value_or("")}});
}

CompanionWindows::TrayFlags CompanionWindows::tray_flags() const {
    const Visibility visibility = parts_.desktop.visibility(pet);
    return {.available = companion_native_window_switch() && parts_.signed_in_user(),
            .exists = visibility != Visibility::missing,
            .visible = visibility == Visibility::visible};
}

// The six markers are constants and say nothing about what the call did; what the policy knows is
// added after them.
Json CompanionWindows::complete(Json answer) const {
    for (const char* always : {"defaultOff", "copyOnly", "noRecommendationMutation", "noPaymentMutation",
                               "boundsRemembered", "recoverableViaTray"})
        answer.set(always, true);
    policy_.add_to(answer);
    return answer;
}

}
