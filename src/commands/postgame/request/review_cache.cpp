#include "commands/postgame/request/review_cache.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/review_cache.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;
constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};
constexpr std::string_view deep = "deep", basic = "basic", debrief = "debrief", chat = "chat", reasoner = "reasoner";

std::string file_segment(std::string_view text) {
    constexpr std::size_t longest = 128;
    std::string kept;
    for (const char c : text) {
        const auto character = static_cast<unsigned char>(c);
        if (kept.size() < longest && (is_ascii_letter(character) || is_ascii_digit(character) || c == '_' || c == '-'))
            kept += c;
    }
    return kept;
}

struct CachedAs {
    std::string_view account;
    std::int64_t game_id = 0;
    ReviewKind kind;
    std::string_view locale;
};

Result<fs::path> file_of(const CachedAs& key) {
    const fs::path folder = TRY(app_data_dir());
    return folder / match_store::review_cache_schema / file_segment(key.account) / std::to_string(key.game_id) /
           fmt::format("{}-{}{}.json", file_segment(key.kind.tier), file_segment(key.kind.method),
                       key.locale == "en-US" ? "-en-US" : "");
}

Result<> store_in_database(const CachedAs& key, std::string_view input_hash, const Json& review) {
    const auto entry = TRY(match_store::review_cache_entry(key.kind.tier, key.kind.method, input_hash, review));
    Database database = TRY(match_store::open_match_data_hub());
    return database.transaction(
        [&] { return match_store::store_review_cache_entry(database, key.account, key.game_id, entry); });
}

Result<> store_in_file(const CachedAs& key, std::string_view input_hash, const Json& review) {
    return replace_json(TRY(file_of(key)), Json::object({{"schemaVersion", match_store::review_cache_schema},
                                                         {"locale", key.locale},
                                                         {"accountKey", key.account},
                                                         {"gameId", key.game_id},
                                                         {"tier", key.kind.tier},
                                                         {"analysisMethod", key.kind.method},
                                                         {"inputHash", input_hash},
                                                         {"cachedAt", system_clock().unix_ms()},
                                                         {"data", review}}));
}

std::optional<Json> read_from_file(const CachedAs& key) {
    const auto file = file_of(key);
    auto entry = file ? read_json(*file) : std::unexpected(file.error());
    if (!entry || json_trimmed_string((*entry)["accountKey"]) != key.account ||
        timeline_json_int((*entry)["gameId"]) != key.game_id ||
        json_trimmed_string((*entry)["tier"]) != key.kind.tier || !entry->contains("data") ||
        !settings::requested_locale_matches(*entry, key.locale))
        return {};
    return *std::move(entry);
}

std::optional<Json> find_entry(const CachedAs& key) {
    auto stored = match_store::read_review_cache(key.account, key.game_id, key.kind.tier, key.kind.method, key.locale);
    return stored && *stored ? *std::move(stored) : read_from_file(key);
}

Json found(Json entry) { return Json::object({{"success", true}, {"cached", true}, {"data", std::move(entry)}}); }

// Each with the method that is usual for it first
std::vector<ReviewKind> kinds_to_try(std::string_view tier, const Json* method) {
    std::vector<ReviewKind> kinds;
    for (const std::string_view each : {deep, basic, debrief}) {
        if (!tier.empty() && each != tier) continue;
        kinds.push_back(review_kind(each, method ? json_trimmed_string(*method) : ""));
        if (!method) kinds.push_back(review_kind(each, kinds.back().method == chat ? reasoner : chat));
    }
    return kinds;
}

}

ReviewKind review_kind(std::string_view tier, std::string_view method) {
    std::string known = ascii_lower(trim(tier)), how = ascii_lower(trim(method));
    if (!one_of(known, {deep, debrief})) known = basic;
    if (!one_of(how, {chat, reasoner})) how = known == deep ? reasoner : chat;
    return {std::move(known), std::move(how)};
}

void cache_review(const ReviewRequestContext& request, const ReviewKind& kind, std::string_view input_hash,
                  const Json& review) {
    const auto note = [&](std::string_view message, const Error& error) {
        log::warn(
            target, message,
            {{"game_id", request.game_id()}, {"tier", kind.tier}, {"model_type", kind.method}, {"err", error.text()}});
    };
    const auto locale = settings::requested_locale(review);
    if (!locale) return note("postgame review cache write failed", Error("postgame_review_locale_conflict"));
    const CachedAs key{request.account(), request.game_id(), kind, *locale};
    if (const auto stored = store_in_database(key, input_hash, review); !stored) {
        note("match data hub review write failed; using legacy JSON fallback", stored.error());
        if (const auto written = store_in_file(key, input_hash, review); !written)
            note("postgame review cache write failed", written.error());
    }
}

Result<std::string> review_locale(const settings::Settings& settings, const Json& request) {
    const Json& own = request["locale"];
    const Json& asked = own.is_null() ? request["postgameOptions"]["locale"] : own;
    if (asked.is_null()) return std::string(settings::client_locale_from_settings(settings));
    const auto locale = settings::normalize_client_locale(text_of(asked));
    return locale ? Result<std::string>(std::string(*locale)) : fail("unsupported_client_locale");
}

Result<Json> cached_review(const bridge::ServiceContext& context, const Json& request) {
    const std::string locale = TRY(review_locale(context.settings, request));
    const std::int64_t game_id = timeline_int_by_keys(request, {"gameId", "game_id"});
    if (game_id < 1) return fail("postgame cached review requires gameId");
    const std::string account = review_account(context);
    const std::string_view tier = json_trimmed_string(request["tier"]);
    if (!tier.empty() && !one_of(tier, {deep, basic, debrief})) return fail("postgame cached review tier is invalid");
    if (tier.empty())
        if (auto best = match_store::read_review_cache_entries(account, game_id, locale); best && *best)
            return found(**std::move(best));

    // Of a tier alone the newest counts, whatever its method.
    const Json* method = first_member(request, {"model_type", "analysisMethod"});
    const bool wants_newest = !tier.empty() && !method;
    std::optional<Json> newest;
    for (const ReviewKind& kind : kinds_to_try(tier, method)) {
        auto entry = find_entry({account, game_id, kind, locale});
        if (!entry) continue;
        if (!wants_newest) return found(*std::move(entry));
        const auto time = [](const Json& each) { return timeline_json_int(each["cachedAt"]); };
        if (!newest || time(*entry) > time(*newest)) newest = std::move(entry);
    }
    if (newest) return found(*std::move(newest));
    return Json::object({{"success", true},
                         {"cached", false},
                         {"locale", locale},
                         {"accountKey", account},
                         {"gameId", game_id},
                         {"data", nullptr}});
}

}
