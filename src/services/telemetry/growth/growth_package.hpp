#pragma once
#include "services/telemetry/growth/match_binding.hpp"

// What the service and the reviews get of a match
namespace tarnivel::telemetry {

std::string growth_scope_key(const settings::AccountScope& scope);  // names him in files, without telling who he is

// The record of a match whose end was seen. Null when the documents aren't that match's, or tell nothing. The timeline
// may be null.
Json growth_package_for_record(const LiveRecord& record, const Json& detail, const Json& timeline);

// What is kept of it in case the program ends before everything is told. Null when it can't be told who he was.
Json growth_pending_entry(const LiveRecord& record, const Json& detail, std::int64_t now_s);
Json growth_package_for_entry(const Json& entry, const settings::AccountScope& scope, const Json& detail,
                              const Json& timeline);

}
