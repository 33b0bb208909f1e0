#include "services/match_store/connected_accounts.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::match_store {

void remember_last_connected_account(std::string_view, const Json&) { missing<"match store: connected accounts">(); }

}
