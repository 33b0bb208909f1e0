#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/telemetry/consent/gates.hpp"

// Who hasn't agreed to telemetry may be asked now and then, at quiet moments; never in the beta.
namespace tarnivel::telemetry {

struct AccountPreference;

struct InviteMoment {
    std::string_view channel;
    GamePhase phase{};
    std::uint64_t install_seen_at_ms = 0, now_ms = 0;
};
bool is_invite_trigger(std::string_view trigger);
bool may_invite(const AccountPreference& record, std::string_view trigger, const InviteMoment& moment);

// Remembers a finished match, whose result decides whether this is a good moment. For when a recording has got its
// official record. Reads files.
void observe_finished_game_for_invites(const bridge::ServiceContext& context, const std::filesystem::path& recording,
                                       const Json& official_record);

// Remembers that the player asked the coach something, without waiting for the settings.
void observe_question_for_invites(const bridge::ServiceContext& context, std::string_view game_key,
                                  std::string_view event_key);

// Nothing where the record doesn't tell of exactly this account
std::optional<bool> match_won_for_account(const Json& detail, std::string_view account_key);

}
