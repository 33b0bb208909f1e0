#include "commands/account/referral.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/referral.hpp"

namespace tarnivel::commands {

void add_referral_commands(CommandRegistry& registry, const bridge::BridgeState& state) {
    registry.add("referral_device_proof", [&state](CommandCall&) -> Result<Json> {
        return settings::referral_device_proof(bridge::current_summoner(state)).to_json();
    });
    registry.add("referral_read_install_ref", [](CommandCall&) -> Result<Json> {
        const auto file = settings::install_ref_path();
        return file ? settings::read_install_ref(*file) : "";
    });
    registry.add("referral_consume_install_ref", [](CommandCall&) -> Result<Json> {
        if (const auto file = settings::install_ref_path()) settings::consume_install_ref(*file);
        return Json();
    });
}

}
