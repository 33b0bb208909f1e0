#pragma once
#include <optional>
#include <string>
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// On whose behalf something is begun that takes a while: who is signed in, with which League account and by which
// sign-in. Whoever goes on later compares it with the present one.
struct AccountScope {
    std::string user, account, token;
    bool operator==(const AccountScope&) const = default;
};

// Nobody without both, and while the settings and the rest of the program disagree about who is signed in
std::optional<AccountScope> current_account_scope(const Settings& settings);

}
