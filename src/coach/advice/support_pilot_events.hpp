#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "coach/advice/support_pilot.hpp"
#include "coach/context/tick_view.hpp"

// The backend is told what became of its decisions: seen, rated, or come too late.
namespace tarnivel::coach {

// What a page reports of the decision that is shown: "viewed", or "feedback" with a reason. Nothing when the report is
// about another one.
std::optional<Json> record_support_decision_event(const SupportPilotState& pilot, const Json& report,
                                                  std::string_view game_id, std::string_view account_key);
// "discarded": the answer no longer fitted.
Json discarded_decision_event(const Json& decision);
// "delivered": the player sees it.
Json delivered_decision_event(const Json& decision, std::uint64_t game_time_ms);

// Once, within two seconds, for the player whom the decision was made for. Fails with "support_pilot_event_unavailable"
// or "support_pilot_event_not_accepted"; who reports in passing may ignore that.
Result<> post_support_pilot_event(const CoachServices& services, const Scope& scope, const std::string& token,
                                  const Json& event);

}
