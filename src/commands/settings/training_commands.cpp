#include "commands/settings/training_commands.hpp"
#include <algorithm>
#include <deque>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/record_labels.hpp"
#include "base/game/training_policy.hpp"
#include "coach/quests/training_challenge/profile_store.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/match_store/training_profiles.hpp"
#include "services/overlays/draft/draft_panels.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/account_scope.hpp"
#include "services/settings/client_locale.hpp"
#include "services/telemetry/training/training_coverage.hpp"

namespace tarnivel::commands {

namespace {

coach::TrainingProfile current_profile(const bridge::ServiceContext& context) {
    return coach::current_training_profile(context.bridge, coach::current_profile_owner());
}

Result<const coach::TrainingChallenge*> asked_challenge(const Json& payload) {
    if (!training_challenges_offered()) return fail("training_challenge_unavailable");
    const auto* challenge =
        coach::find_training_challenge(first_nonempty_text(payload, {"challengeId", "challenge_id", "id"}));
    if (!challenge) return fail("unsupported_training_challenge");
    return challenge;
}

Result<Json> choose_challenge(const bridge::ServiceContext& context, const Json& payload) {
    const coach::TrainingChallenge& challenge = *TRY(asked_challenge(payload));
    const std::uint64_t now_ms = context.bridge.clock().unix_ms_u64();
    const auto profile = coach::change_training_profile(
        context.bridge, coach::current_profile_owner(), [&challenge, now_ms](coach::TrainingProfile& changed) {
            coach::select_training_challenge(changed, challenge, now_ms);
        });
    Json view = coach::told_training_profile(context, profile);
    bridge::emit_to_all(context.application, "training-challenge-profile-update", view);
    return view;
}

// Each decision is told once, however often it is taken.
class DecisionReports {
public:
    explicit DecisionReports(const bridge::ServiceContext& context) : context_(context) {}

    void tell(const std::optional<settings::AccountScope>& player, const Json& decision) {
        constexpr std::size_t most_remembered = 256;
        auto* const telemetry = context_.application.managed().find<telemetry::TrainingCoverage>();
        if (!telemetry || !player || settings::current_account_scope(context_.settings) != player) return;
        const std::string_view taken = text_of(decision["decision"]);
        Report report{player->user, player->account, std::string(text_of(decision["sessionKey"])),
                      std::string(text_of(decision["challengeId"])), std::string(taken)};
        {
            const auto told = told_.lock();
            if (std::ranges::find(*told, report) != told->end()) return;
            if (told->size() == most_remembered) told->pop_front();
            told->push_back(std::move(report));
        }
        telemetry->tell_decision(*player, std::string(taken));
    }

private:
    using Report = std::array<std::string, 5>;
    const bridge::ServiceContext context_;
    Guarded<std::deque<Report>> told_;
};

std::string role_in_draft(bridge::BridgeState& state, const Json& payload) {
    const Json session = bridge::current_champ_select_session(state);
    if (const auto assigned = draft::local_player_assigned_position(session)) return std::string(*assigned);
    const std::string_view told = first_nonempty_text(payload, {"role", "userRole", "user_role"});
    const std::string role =
        told.empty() ? state.area<bridge::DraftChoices>().lock()->draft_focus_role.value_or("") : std::string(told);
    return std::string(normalize_role(role).value_or("UNKNOWN"));
}

Result<Json> decide(const bridge::ServiceContext& context, DecisionReports& reports, const CommandCall& call) {
    const Json& payload = call["payload"];
    if (!training_challenges_offered()) return fail("training_challenge_unavailable");
    TRY(overlays::ensure_draft_panel_window(context, call.window));
    const coach::TrainingChallenge& challenge = *TRY(asked_challenge(payload));
    const coach::TrainingProfile profile = current_profile(context);
    if (profile.active.challenge_id != challenge.id) return fail("inactive_training_challenge");

    const std::string decision = ascii_lower(first_nonempty_text(payload, {"decision", "state"}));
    const std::string role = role_in_draft(context.bridge, payload);
    std::string session_key(first_nonempty_text(payload, {"sessionKey", "session_key"}));
    if (session_key.empty()) session_key = bridge::ensure_draft_session_id(context.bridge);
    if (bridge::current_gameflow_phase(context.bridge) != GamePhase::champ_select ||
        session_key != bridge::current_draft_session_id(context.bridge))
        return fail("training_challenge_draft_changed");
    Json prompt = coach::training_prompt(profile, session_key, role, decision);
    if (decision == "accepted" && prompt["canAccept"] != true) return fail("training_challenge_role_changed");

    const auto player = settings::current_account_scope(context.settings);
    Json record =
        TRY(bridge::set_training_challenge_decision(context.bridge, session_key, challenge.id, decision, role));
    reports.tell(player, record);
    if (settings::client_locale_from_settings(context.settings) == "en-US") localize_lane_labels(prompt);
    const Json result =
        Json::object({{"success", true}, {"decision", std::move(record)}, {"prompt", std::move(prompt)}});
    for (const std::string_view window : {"overlay-main", "overlay-draft-challenge", "main"})
        bridge::emit_if_open(context.application, window, "training-challenge-match-decision-update", result);
    return result;
}

Json without_weekly_history(Json profile) {
    for (const char* key : {"weeklyHistory", "weekly_history"}) profile.erase(key);
    return profile;
}

Result<Json> export_profile() {
    const coach::ProfileOwner owner = coach::current_profile_owner();
    if (owner.account == settings::unbound_account) return fail("active_riot_account_required");
    TRY(coach::claim_legacy_profile(owner));
    Json profile;
    TRY(match_store::update_training_challenge_profile(
        owner.user, owner.account, [&](const std::optional<Json>& stored) -> Result<std::optional<Json>> {
            profile = stored ? *stored : coach::training_profile_json({});
            return stored ? std::nullopt : std::optional(profile);
        }));
    Json state = without_weekly_history(std::move(profile));
    const std::uint64_t changed_at = latest_profile_timestamp(state);
    return Json::object({{"schemaVersion", "training_challenge_sync_state_v1"},
                         {"accountKey", owner.account},
                         {"challengeId", "__profile__"},
                         {"clientUpdatedAtMs", changed_at},
                         {"state", std::move(state)}});
}

// The newer one counts; what was played here stays in any case.
Result<Json> merge_profile(const bridge::ServiceContext& context, const Json& payload) {
    const coach::ProfileOwner owner = coach::current_profile_owner();
    if (owner.account == settings::unbound_account ||
        first_nonempty_text(payload, {"accountKey", "account_key"}) != owner.account)
        return fail("active_riot_account_mismatch");
    if (!payload["state"].is_object()) return fail("invalid_training_challenge_sync_state");
    TRY(coach::claim_legacy_profile(owner));
    Json incoming = without_weekly_history(
        coach::training_profile_json(TRY(coach::read_training_profile(without_weekly_history(payload["state"])))));
    const std::uint64_t incoming_ms = first_present_key(payload, {"clientUpdatedAtMs", "client_updated_at_ms"})
                                          .as_u64()
                                          .value_or(latest_profile_timestamp(incoming));
    std::uint64_t local_ms = 0;
    TRY(match_store::update_training_challenge_profile(
        owner.user, owner.account, [&](const std::optional<Json>& stored) -> Result<std::optional<Json>> {
            local_ms = stored ? latest_profile_timestamp(without_weekly_history(*stored)) : 0;
            if (incoming_ms <= local_ms) return std::nullopt;
            const Json* const history = stored ? stored->find("weeklyHistory") : nullptr;
            if (history) incoming.set("weeklyHistory", *history);
            return incoming;
        }));
    return Json::object({{"success", true},
                         {"imported", incoming_ms > local_ms},
                         {"accountKey", owner.account},
                         {"clientUpdatedAtMs", std::max(incoming_ms, local_ms)},
                         {"profile", coach::told_training_profile(context, current_profile(context))}});
}

}

std::uint64_t latest_profile_timestamp(const Json& profile) {
    std::uint64_t latest = 0;
    for (const auto& [key, value] : profile.members()) {
        const bool is_time = one_of(
            key, {"updatedAtMs", "updated_at_ms", "selectedAtMs", "selected_at_ms", "recordedAtMs", "recorded_at_ms"});
        latest = std::max({latest, is_time ? value.as_u64().value_or(0) : 0, latest_profile_timestamp(value)});
    }
    for (const Json& item : profile.items()) latest = std::max(latest, latest_profile_timestamp(item));
    return latest;
}

void add_training_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("training_challenge_get_profile", [context](CommandCall&) -> Result<Json> {
        return coach::told_training_profile(context, current_profile(context));
    });
    registry.add("training_challenge_set_active",
                 [context](CommandCall& call) { return choose_challenge(context, call["payload"]); });
    registry.add("training_challenge_set_match_decision",
                 [context, reports = std::make_shared<DecisionReports>(context)](CommandCall& call) {
                     return decide(context, *reports, call);
                 });
    registry.add("training_challenge_export_sync_state", [](CommandCall&) { return export_profile(); });
    registry.add("training_challenge_merge_sync_state",
                 [context](CommandCall& call) { return merge_profile(context, call["payload"]); });
}

}
