#include "commands/companion/screen_control_commands.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/screen_picker.hpp"
#include "services/companion/screen_requests.hpp"

namespace tarnivel::commands {

namespace {

using companion::ScreenRequests;

class ScreenControl {
public:
    ScreenControl(const bridge::ServiceContext& context, std::function<Result<>()> restore_main_window)
        : context_(context), requests_(context.tasks.clock()), restore_main_window_(std::move(restore_main_window)) {}

    Result<Json> request(const CommandCall& call) {
        const auto action = companion::parse_screen_action(call.text("action"));
        const std::string& asker = call.window.label();
        if (!action) return refusal("invalid_action");
        if (!companion::may_ask_for(asker, *action)) return refusal("source_window_not_allowed", *action, asker);
        if (*action == "open_picker") return open_picker(asker);
        if (*action == "open_control_center") TRY(restore_main_window_());
        if (!context_.application.window("main")) return refusal("main_window_unavailable", *action);

        auto details = companion::normalize_screen_details(*action, call["details"]);
        if (!details) return refusal(details.error().text(), *action, asker);
        Json forwarded = TRY(requests_.add(*action, asker, *std::move(details)));
        Json accepted = answer("forwarded_to_main_owner", *action, asker);
        accepted.set("success", true);
        accepted.set("accepted", true);
        accepted.set("requestId", forwarded["requestId"]);
        accepted.set("requestedAtMs", forwarded["requestedAtMs"]);
        accepted.set("targetWindow", "main");
        bridge::emit_to_window(context_.application, "main", "companion-screen-control", std::move(forwarded));
        return accepted;
    }

    Json claim(const CommandCall& call) {
        const std::string_view id = call.text("requestId");
        if (call.window.label() != "main") return failure("claimed", "main_window_only");
        auto claimed = requests_.claim(id);
        return claimed ? *std::move(claimed) : failure("claimed", claimed.error().text(), id);
    }

    Json complete(const CommandCall& call) {
        const std::string_view id = call.text("requestId");
        if (call.window.label() != "main") return failure("completed", "main_window_only");
        auto done = requests_.complete(id, call["success"] == Json(true), call.text("reason"));
        if (!done) return failure("completed", done.error().text(), id);
        bridge::emit_to_window(context_.application, done->source_window, "companion-screen-control-result",
                               done->record);
        return std::move(done->record);
    }

    Result<Json> close_picker(const CommandCall& call) const {
        if (call.window.label() != companion::screen_picker)
            return Json::object({{"success", false}, {"closed", false}, {"reason", "screen_picker_window_only"}});
        TRY(companion::close_screen_picker(context_));
        return Json::object({{"success", true}, {"closed", true}, {"label", companion::screen_picker}});
    }

private:
    static Json answer(std::string_view reason, std::string_view action, std::string_view asker) {
        Json record = Json::object({{"schemaVersion", companion::screen_request_schema},
                                    {"success", false},
                                    {"accepted", false},
                                    {"completed", false},
                                    {"reason", reason}});
        if (!action.empty()) record.set("action", action);
        if (!asker.empty()) record.set("sourceWindow", asker);
        return record;
    }
    static Json refusal(std::string_view reason, std::string_view action = {}, std::string_view asker = {}) {
        return answer(reason, action, asker);
    }
    static Json failure(std::string_view what, std::string_view reason, std::string_view id = {}) {
        Json record = Json::object({{"schemaVersion", companion::screen_request_schema},
                                    {"success", false},
                                    {what, false},
                                    {"reason", reason}});
        if (reason != "main_window_only") record.set("requestId", trim(id));
        return record;
    }

    Result<Json> open_picker(std::string_view asker) const {
        const bool reused = TRY(companion::open_screen_picker_window(context_));
        Json opened = answer("screen_picker_opened", "open_picker", asker);
        for (const std::string_view done : {"success", "accepted", "completed"}) opened.set(done, true);
        opened.set("targetWindow", companion::screen_picker);
        opened.set("reused", reused);
        return opened;
    }

    const bridge::ServiceContext context_;
    ScreenRequests requests_;
    const std::function<Result<>()> restore_main_window_;
};

}

void add_screen_control_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                                 std::function<Result<>()> restore_main_window) {
    const auto control = std::make_shared<ScreenControl>(context, std::move(restore_main_window));
    const auto add = [&](std::string_view name, auto act) {
        registry.add(name, [control, act](CommandCall& call) -> Result<Json> {
            Result<Json> done = std::invoke(act, *control, call);
            if (!done) return done;
            return call.application.managed().get<companion::CompanionWindows>().complete(*std::move(done));
        });
    };
    add("companion_screen_control_request", &ScreenControl::request);
    add("companion_screen_control_claim", &ScreenControl::claim);
    add("companion_screen_control_complete", &ScreenControl::complete);
    add("companion_screen_picker_close", &ScreenControl::close_picker);
}

}
