/*
 * Builds what the client shows of the chosen challenge outside a match: the question in champion
 * select and the profile for pages. Both start from the shared views, which carry Chinese labels,
 * and the lane labels are adapted afterwards when the client's language is en-US. The decision
 * comes from the draft session and the rest from the profile, so the two have to be matched by
 * challenge before they are put together.
 */
#include "coach/quests/training_challenge/prompt.hpp"
#include <fmt/format.h>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/record_labels.hpp"
#include "base/game/training_policy.hpp"
#include "coach/quests/training_challenge/profile_store.hpp"
#include "coach/quests/training_challenge/views.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

// Works only on its arguments, without reading state or settings. An unrecognized role becomes
// "UNKNOWN" and so doesn't match a challenge for a lane.
Json training_prompt(const TrainingProfile& profile, std::string_view session_key, std::string_view role,
                     std::string_view decision) {
    const TrainingChallenge& challenge = training_challenge_or_default(profile.active.challenge_id);
    const std::string own_role(normalize_role(role).value_or("UNKNOWN"));
    const bool is_for_role = own_role == challenge.role;
    std::string taken = ascii_lower(trim(decision));
    // Whatever isn't one of the two answers, the empty text included, counts as not yet decided: "
    // Accepted " becomes "accepted", "yes" becomes "pending".
    if (!one_of(taken, {"accepted", "skipped"})) taken = "pending";
    // The order matters: a skipped challenge says so even in the wrong role, and a wrong role
    // outweighs an earlier acceptance, since nothing would be recorded.
    const std::string status = taken == "skipped" ? "这局不记录，连续进度不受影响"
                               : !is_for_role
                                   ? fmt::format("这局不是{}，挑战不记录", challenge_role_label_zh(challenge.role))
                               : taken == "accepted" ? "已接受，进入游戏后开始记录"
                                                     : "进入游戏前确认是否接受本局挑战";
    Json view = challenge_card(challenge);
    // Needs the card first, because it fills in the "progress" object that challenge_card creates.
    add_player_progress(view, profile, challenge, profile.active.tier);
    Json prompt = Json::object({{"decision", taken}, {"role", own_role}, {"challenge", std::move(view)}});
    set_both(prompt, "schemaVersion", "schema_version", "training_challenge_bp_prompt_v1");
    set_both(prompt, "sessionKey", "session_key", session_key);
    set_both(prompt, "challengeId", "challenge_id", challenge.id);
    set_both(prompt, "roleMatched", "role_matched", is_for_role);
    set_both(prompt, "canAccept", "can_accept", is_for_role);
    set_both(prompt, "statusLabel", "status_label", status);
    return prompt;
}

Json build_training_challenge_bp_prompt(const bridge::ServiceContext& context, std::string_view session_key,
                                        std::string_view role) {
    if (!training_challenges_offered()) return {};
    const TrainingProfile profile = current_training_profile(context.bridge, current_profile_owner());
    // What was said of another challenge says nothing of this one.
    const Json taken = bridge::draft_challenge_state(context.bridge);
    // When the ids differ, an empty decision is passed on, which training_prompt turns into
    // "pending". Otherwise a "skipped" for the previous challenge would be shown for the new one.
    const bool is_about_it = taken["challengeId"] == profile.active.challenge_id;
    Json prompt = training_prompt(profile, session_key, role, is_about_it ? text_of(taken["decision"]) : "");
    if (settings::client_locale_from_settings(context.settings) == "en-US") localize_lane_labels(prompt);
    return prompt;
}

Json told_training_profile(const bridge::ServiceContext& context, const TrainingProfile& profile) {
    Json view = training_profile_view(profile);
    if (settings::client_locale_from_settings(context.settings) == "en-US") localize_lane_labels(view);
    // The view is built even when challenges aren't offered; this flag tells the page, whereas the
    // prompt above is null in that case.
    view.set("offered", training_challenges_offered());
    return view;
}

}
