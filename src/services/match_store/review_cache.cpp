/*
 * Stores match reviews as encoded blobs and finds them again by account, game, tier, method and
 * locale. Writing has two steps: review_cache_entry checks and encodes a review without the
 * database, then store_review_cache_entry writes it through the caller's connection and protects
 * the clips it cites. Reading goes through find_row and cached_review, whether one method or the
 * best review is wanted. The locale is part of the method key, so a Chinese and an English review
 * of the same tier and method exist side by side.
 */
#include "services/match_store/review_cache.hpp"
#include <algorithm>
#include "base/core/clock.hpp"
#include "base/game/match_fields.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::match_store {

namespace {

constexpr std::string_view english_prefix = "en-US:";
constexpr std::size_t longest_clip_id = 128;

// Walks lists and objects to any depth, since a review may cite a clip anywhere, and adds each id
// once in the order found.
void collect_cited_clips(const Json& value, std::vector<std::string>& clips) {
    for (const Json& item : value.items()) collect_cited_clips(item, clips);
    for (const auto& [key, member] : value.members()) {
        const std::string_view id = key == "clipId" ? json_trimmed_string(member) : "";
        // "clip_12" is taken, "scene_3" or an id of more than 128 bytes is passed over without an
        // error.
        if (id.starts_with("clip_") && id.size() <= longest_clip_id && std::ranges::find(clips, id) == clips.end())
            clips.emplace_back(id);
        collect_cited_clips(member, clips);
    }
}

struct Row {
    std::string tier;
    std::string method_key;
    std::int64_t cached_at = 0;
    std::string blob;
};

// No row and a review in another language both give none, as if nothing were cached. A blob that
// can't be decoded is an error instead.
Result<std::optional<Json>> cached_review(const std::optional<Row>& row, std::string_view account_key,
                                          std::int64_t game_id, std::string_view locale) {
    if (!row) return std::nullopt;
    Json review = TRY(decode_blob(row->blob));
    if (!settings::requested_locale_matches(review, locale)) return std::nullopt;
    std::string_view method = row->method_key;
    // Callers get the method as they know it: "en-US:coach" becomes "coach".
    if (method.starts_with(english_prefix)) method.remove_prefix(english_prefix.size());
    return Json::object({{"schemaVersion", review_cache_schema},
                         {"accountKey", account_key},
                         {"gameId", game_id},
                         {"tier", row->tier},
                         {"analysisMethod", method},
                         {"locale", locale},
                         {"cachedAt", row->cached_at},
                         {"data", std::move(review)}});
}

// The condition becomes part of the SQL text, so it must be a fixed fragment; what varies belongs
// in values. Those start with account and game for ?1 and ?2, and the condition's own follow from
// ?3. Only the first row is read, so a condition that fits several must bring its own order.
Result<std::optional<Row>> find_row(std::string_view condition, std::initializer_list<SqlValue> values) {
    Database database = TRY(open_match_data_hub());
    std::optional<Row> found;
    TRY(database.each(fmt::format("SELECT tier, analysis_method, cached_at, data_blob FROM review_cache WHERE "
                                  "account_key=?1 AND game_id=?2 AND {}",
                                  condition),
                      values, [&](const SqlRow& row) {
                          found = {row.text(0).value_or(""), row.text(1).value_or(""), row.integer(2).value_or(0),
                                   row.blob(3).value_or("")};
                          return false;
                      }));
    return found;
}

}

Result<std::optional<Json>> read_review_cache(std::string_view account_key, std::int64_t game_id, std::string_view tier,
                                              std::string_view method, std::string_view locale) {
    const std::string method_key = TRY(review_cache_method_key(method, locale));
    const auto row = TRY(
        find_row("tier=?3 AND analysis_method=?4", {std::string(account_key), game_id, std::string(tier), method_key}));
    return cached_review(row, account_key, game_id, locale);
}

Result<std::optional<Json>> read_review_cache_entries(std::string_view account_key, std::int64_t game_id,
                                                      std::string_view locale) {
    // The tier outranks the age: a deep review from yesterday wins over a basic one from today,
    // and the time decides only within a tier. A locale other than these two finds nothing.
    const auto row = TRY(find_row(
        "((?3='en-US' AND analysis_method LIKE 'en-US:%') OR (?3='zh-CN' AND analysis_method NOT LIKE 'en-US:%')) "
        "ORDER BY CASE tier WHEN 'deep' THEN 3 WHEN 'basic' THEN 2 WHEN 'debrief' THEN 1 ELSE 0 END DESC, "
        "cached_at DESC LIMIT 1",
        {std::string(account_key), game_id, std::string(locale)}));
    return cached_review(row, account_key, game_id, locale);
}

// "coach" gives "en-US:coach" for en-US and stays "coach" for zh-CN. None of the accepted methods
// begins with the prefix, so a key shows its locale, which the query above relies on.
Result<std::string> review_cache_method_key(std::string_view method, std::string_view locale) {
    if (!one_of(method, {"chat", "coach", "default", "reasoner", "overview", "decision", "deep_review"}))
        return fail("unsupported_review_cache_method");
    if (locale == "zh-CN") return std::string(method);
    if (locale == "en-US") return fmt::format("{}{}", english_prefix, method);
    return fail("unsupported_review_cache_locale");
}

Result<ReviewCacheEntry> review_cache_entry(std::string_view tier, std::string_view method, std::string_view input_hash,
                                            const Json& review) {
    // The locale is taken from the review itself, so the key can't contradict its content.
    const auto locale = settings::requested_locale(review);
    if (!locale) return fail("postgame_review_locale_conflict");
    ReviewCacheEntry entry{.tier = std::string(tier), .input_hash = std::string(input_hash)};
    entry.method_key = TRY(review_cache_method_key(method, *locale));
    entry.review = encode_blob(review);
    // Gathered while the review is still at hand, so that storing needn't decode the blob.
    collect_cited_clips(review, entry.cited_clips);
    return entry;
}

// Needs the caller's transaction, so that a review is never stored without the protection of its
// clips. A newer review with the same key replaces the older one, but clips that only the older
// one cited stay protected: nothing here takes a mark back.
Result<> store_review_cache_entry(Database& database, std::string_view account_key, std::int64_t game_id,
                                  const ReviewCacheEntry& entry) {
    TRY(upsert_account_row(database, account_key));
    TRY(database.run(
        "INSERT INTO review_cache( account_key, game_id, tier, analysis_method, schema_version, input_hash, cached_at, "
        "data_blob ) VALUES (?1, ?2, ?3, ?4, 'postgame_review_cache_v1', ?5, ?6, ?7) ON CONFLICT(account_key, game_id, "
        "tier, analysis_method) DO UPDATE SET schema_version=excluded.schema_version, input_hash=excluded.input_hash, "
        "cached_at=excluded.cached_at, data_blob=excluded.data_blob",
        {std::string(account_key), game_id, entry.tier, entry.method_key, entry.input_hash, system_clock().unix_ms(),
         entry.review}));
    return protect_reviewed_clips(database, account_key, game_id, entry.cited_clips);
}

}
