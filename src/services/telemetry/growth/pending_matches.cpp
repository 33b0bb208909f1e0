/*
 * Keeps a short list of match entries under a single settings key that all scopes share. Reading
 * picks the recent entries of one scope, while storing rewrites the whole list, which is also when
 * expired entries leave the settings.
 */
#include "services/telemetry/growth/pending_matches.hpp"
#include "base/core/log.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view pending_key = "growthPendingOfficialV2";
constexpr std::size_t most_pending = 16;

bool is_recent(const Json& entry, std::uint64_t now_s) {
    constexpr std::uint64_t kept_s = 24 * 60 * 60;
    const auto at = entry["at"].as_u64();
    // An entry dated after now is dropped as well, and testing that first keeps the unsigned
    // subtraction from wrapping round to a huge age.
    return at && *at <= now_s && now_s - *at <= kept_s;
}

}

std::vector<Json> growth_pending_entries(const settings::Settings& settings, std::string_view scope_key,
                                         std::uint64_t now_s) {
    const auto stored = settings.read_setting_value(pending_key);
    std::vector<Json> entries;
    for (const Json& entry : stored->items())
        if (is_recent(entry, now_s) && entry["scope"] == scope_key) entries.push_back(entry);
    return entries;
}

void store_growth_pending_entry(settings::Settings& settings, std::string_view scope_key, std::int64_t game_id,
                                Json entry, std::uint64_t now_s) {
    const auto replace_entry = [&](settings::SettingsDocument& document) -> Result<> {
        Json::Items entries;
        // The new entry goes in first, so when sixteen others are there already the cut falls on
        // the last of the old ones.
        if (!entry.is_null()) entries.push_back(std::move(entry));
        for (const Json& other : std::as_const(document)[pending_key].items())
            if (is_recent(other, now_s) && !(other["scope"] == scope_key && other["game"] == game_id) &&
                entries.size() < most_pending)
                entries.push_back(other);
        document.set(pending_key, std::move(entries));
        return {};
    };
    const auto stored = settings.change_settings(replace_entry, settings::Settings::Unwritten::kept);
    static constexpr log::Target target{"tarnivel_app_lib::growth_sync"};
    if (!stored) log::warn(target, "Growth pending observation could not be saved", {{"error", stored.error().text()}});
}

}
