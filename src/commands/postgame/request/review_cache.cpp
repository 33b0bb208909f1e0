/*
 * Keeps finished reviews by account, match, tier, method and locale, and finds them again. A
 * review goes to the database, or to a JSON file if that fails; if both fail and the disk was
 * full, it waits in memory while a task tries the database again. Searching goes the other way
 * round: first what waits, then the database, then the files. The waiting list is shared by
 * callers and tasks and is used only under its lock. Each entry carries its own key, so any of
 * these places can be checked against a request.
 */
#include "commands/postgame/request/review_cache.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "base/core/full_disk.hpp"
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

// Drops everything but ASCII letters, digits, "_" and "-", so no separator or dot gets into a
// path: "a/b.c" becomes "abc". Different texts can thus give the same name, which read_from_file
// has to tell apart.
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

// Account and locale only point elsewhere, so a key must not outlive the entry or request it was
// made from. The kind has its own strings.
struct CachedAs {
    std::string_view account;
    std::int64_t game_id = 0;
    ReviewKind kind;
    std::string_view locale;
    bool operator==(const CachedAs&) const = default;
};

// Only en-US has its locale in the name, as in "deep-reasoner-en-US.json". All others share
// "deep-reasoner.json", where the latest one written replaces the one before.
Result<fs::path> file_of(const CachedAs& key) {
    const fs::path folder = TRY(app_data_dir());
    return folder / match_store::review_cache_schema / file_segment(key.account) / std::to_string(key.game_id) /
           fmt::format("{}-{}{}.json", file_segment(key.kind.tier), file_segment(key.kind.method),
                       key.locale == "en-US" ? "-en-US" : "");
}

Json entry_of(const CachedAs& key, std::string_view input_hash, const Json& review) {
    return Json::object({{"schemaVersion", match_store::review_cache_schema},
                         {"locale", key.locale},
                         {"accountKey", key.account},
                         {"gameId", key.game_id},
                         {"tier", key.kind.tier},
                         {"analysisMethod", key.kind.method},
                         {"inputHash", input_hash},
                         {"cachedAt", system_clock().unix_ms()},
                         {"data", review}});
}

CachedAs key_of(const Json& entry) {
    return {.account = text_of(entry["accountKey"]),
            .game_id = timeline_json_int(entry["gameId"]),
            .kind = {std::string(text_of(entry["tier"])), std::string(text_of(entry["analysisMethod"]))},
            .locale = text_of(entry["locale"])};
}

Result<> store_in_database(const Json& entry) {
    const CachedAs key = key_of(entry);
    // Made before the database is opened, so an entry that can't become a row fails without
    // touching it.
    const auto row = TRY(
        match_store::review_cache_entry(key.kind.tier, key.kind.method, text_of(entry["inputHash"]), entry["data"]));
    Database database = TRY(match_store::open_match_data_hub());
    return database.transaction(
        [&] { return match_store::store_review_cache_entry(database, key.account, key.game_id, row); });
}

Result<> store_in_file(const Json& entry) { return replace_json(TRY(file_of(key_of(entry))), entry); }

std::optional<Json> read_from_file(const CachedAs& key) {
    const auto file = file_of(key);
    // A path that can't be made is passed on as a failed read, so that both end as nothing found.
    auto entry = file ? read_json(*file) : std::unexpected(file.error());
    // The name of the file doesn't prove whose review is in it, as characters are dropped from the
    // account and locales share a name. Whatever differs from the key counts as not found.
    if (!entry || json_trimmed_string((*entry)["accountKey"]) != key.account ||
        timeline_json_int((*entry)["gameId"]) != key.game_id ||
        json_trimmed_string((*entry)["tier"]) != key.kind.tier || !entry->contains("data") ||
        !settings::requested_locale_matches(*entry, key.locale))
        return {};
    return *std::move(entry);
}

std::optional<Json> find_entry(const CachedAs& key) {
    auto stored = match_store::read_review_cache(key.account, key.game_id, key.kind.tier, key.kind.method, key.locale);
    // A database that fails is treated like one without the entry, since the review may have gone
    // to a file for that very reason.
    return stored && *stored ? *std::move(stored) : read_from_file(key);
}

Json found(Json entry) { return Json::object({{"success", true}, {"cached", true}, {"data", std::move(entry)}}); }

// Each with the method that is usual for it first
std::vector<ReviewKind> kinds_to_try(std::string_view tier, const Json* method) {
    // With neither tier nor method given this makes six kinds: deep with reasoner, then chat;
    // basic with chat, then reasoner; debrief the same as basic. A given method leaves one kind
    // for each tier.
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
    // Nothing is refused here: an unknown tier becomes basic, and an unknown or empty method the
    // usual one of the tier. So " Deep " without a method gives deep with reasoner.
    if (!one_of(known, {deep, debrief})) known = basic;
    if (!one_of(how, {chat, reasoner})) how = known == deep ? reasoner : chat;
    return {std::move(known), std::move(how)};
}

void ReviewCache::keep(const ReviewRequestContext& request, const ReviewKind& kind, std::string_view input_hash,
                       const Json& review) {
    const auto note = [&](std::string_view message, const Error& error) {
        log::warn(
            target, message,
            {{"game_id", request.game_id()}, {"tier", kind.tier}, {"model_type", kind.method}, {"err", error.text()}});
    };
    const auto locale = settings::requested_locale(review);
    // Without one clear locale the review would be stored under a wrong key, so it is only logged
    // and not kept.
    if (!locale) return note("postgame review cache write failed", Error("postgame_review_locale_conflict"));
    const CachedAs key{request.account(), request.game_id(), kind, *locale};
    // One that waits is older.
    std::erase_if(*waiting_.lock(), [&](const Entry& entry) { return key_of(*entry) == key; });
    auto entry = std::make_shared<const Json>(entry_of(key, input_hash, review));
    // Set up before the first write, because it is asked only after both have failed.
    const FullDiskWatch disk;
    const auto stored = store_in_database(*entry);
    if (stored) return;
    note("match data hub review write failed; using legacy JSON fallback", stored.error());
    const auto written = store_in_file(*entry);
    if (written) return;
    note("postgame review cache write failed", written.error());
    // Waiting helps only if room was missing. After any other failure the review is given up, with
    // the log entry above as its trace.
    if (disk.was_full()) wait_for_room(std::move(entry));
}

void ReviewCache::wait_for_room(Entry entry) {
    // Listed before the task starts, since the task ends as soon as it doesn't find its entry. The
    // task also uses this object, which must therefore outlive it.
    waiting_.lock()->push_back(entry);
    context_.tasks.start("review without room", [this, entry = std::move(entry)](const Scope& scope) {
        for (bool goes_on = true; goes_on;) {
            // Sleeps before taking the lock, so nobody is kept from the list during the pause.
            goes_on = scope.sleep(5s).has_value();  // else the program ends, and this is the last try
            const auto waiting = waiting_.lock();   // while it writes, or a newer one could come before it
            // Compares the pointers, not the contents, so a newer review with the same key isn't
            // mistaken for this one. If the entry is gone, keep has removed it in favour of a
            // newer one, and writing it would bring back the old.
            const auto own = std::ranges::find(*waiting, entry);
            if (own == waiting->end()) return;
            if (!store_in_database(*entry)) continue;
            waiting->erase(own);
            return;
        }
    });
}

Result<std::string> review_locale(const settings::Settings& settings, const Json& request) {
    const Json& own = request["locale"];
    // The request's own locale goes before the one in its options, and the settings are asked only
    // when both are absent. A locale that is given but not supported is an error and isn't
    // replaced by that of the settings.
    const Json& asked = own.is_null() ? request["postgameOptions"]["locale"] : own;
    if (asked.is_null()) return std::string(settings::client_locale_from_settings(settings));
    const auto locale = settings::normalize_client_locale(text_of(asked));
    return locale ? Result<std::string>(std::string(*locale)) : fail("unsupported_client_locale");
}

Result<Json> ReviewCache::find(const Json& request) const {
    const std::string locale = TRY(review_locale(context_.settings, request));
    const std::int64_t game_id = timeline_int_by_keys(request, {"gameId", "game_id"});
    if (game_id < 1) return fail("postgame cached review requires gameId");
    const std::string account = review_account(context_);
    const std::string_view tier = json_trimmed_string(request["tier"]);
    if (!tier.empty() && !one_of(tier, {deep, basic, debrief})) return fail("postgame cached review tier is invalid");
    // What waits goes first, because the stores may still hold an older review under the same key.
    // A copy of the list is enough, as the entries are shared and never changed, and the lock
    // isn't held during the search.
    for (const Entry& entry : waiting_.copy()) {
        const CachedAs key = key_of(*entry);
        const bool fits = key.account == account && key.game_id == game_id && key.locale == locale;
        if (!fits || (!tier.empty() && tier != key.kind.tier)) continue;
        Json answer = found(*entry);
        answer.set("waitsForRoom", true);
        return answer;
    }
    // Without a tier the database chooses among all its entries of the match. If it has none or
    // fails, the kinds are tried one by one below, which also reaches the files.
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
        // Otherwise the first hit counts, in the order deep, basic, debrief.
        if (!wants_newest) return found(*std::move(entry));
        const auto time = [](const Json& each) { return timeline_json_int(each["cachedAt"]); };
        // At the same time the one found first stays, which is the method usual for the tier.
        if (!newest || time(*entry) > time(*newest)) newest = std::move(entry);
    }
    if (newest) return found(*std::move(newest));
    // Finding nothing is no error: the answer succeeds with "cached" false and names the key that
    // was searched for.
    return Json::object({{"success", true},
                         {"cached", false},
                         {"locale", locale},
                         {"accountKey", account},
                         {"gameId", game_id},
                         {"data", nullptr}});
}

}
