/*
 * Watches readings of the build plan and makes a notice when an item comes within reach of the
 * player's gold. Each reading first replaces the one in the engine state and drops remembered
 * purchase notices that no longer fit; only then is its item compared with what was known of it.
 * The notice carries the reading's binding, by which purchase_notice_current tells whether it
 * still applies.
 */
#include "coach/reminders/engine/purchase_advice.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view reading_schema = "native_build_purchase_context_v1";

bool is_own_reading(const ReminderEngineState& state, const Json& reading) {
    // canComplete only has to be present here. A reading that says false must be taken too, as it
    // is the baseline for the later step to enough gold.
    return reading["schemaVersion"].as_text() == reading_schema && reading["matchId"].as_text() == state.game_id &&
           reading["role"].as_text() == state.last_role &&
           (reading["binding"].is_array() || reading["binding"].is_object()) && reading["canComplete"].as_bool();
}

void take_reading(ReminderEngineState& state, const Json& reading) {
    // A reading for another match or role becomes null. No purchase notice is current against
    // null, so all of them are forgotten.
    state.purchases.reading = is_own_reading(state, reading) ? reading : Json();
    std::erase_if(state.notice_memory, [&](const auto& entry) {
        return entry.second["kind"].as_text() == "purchase" &&
               !purchase_notice_current(entry.second, state.purchases.reading);
    });
}

// Only the step from too little gold to enough is news, and only once for each item.
bool is_news(PurchaseMemory& memory, std::uint64_t item, bool is_affordable) {
    // The first sight of an item is only its baseline: true gives no news, while false and then
    // true does. If it then goes to false and true again, the entry in noticed keeps it silent.
    const auto [before, is_first] = memory.was_affordable.try_emplace(item, is_affordable);
    const bool was_affordable = is_first || std::exchange(before->second, is_affordable);
    return is_affordable && !was_affordable && memory.noticed.insert(item).second;
}

// Empty when the item's name is too long to be said
std::string advice_on(std::string_view item, bool is_english) {
    constexpr std::size_t longest_english = 96, longest_chinese = 48;
    std::string text = native_text(locale_for(is_english), "notice.purchase", fmt::arg("item", item));
    // The limit is on the whole sentence, not on the name, and a text of exactly that length
    // passes.
    return count_characters(text) <= (is_english ? longest_english : longest_chinese) ? std::move(text) : std::string();
}

}

std::optional<Json> purchase_advice_notice(ReminderEngineState& state, const Json& reading, std::uint64_t now_ms,
                                           bool is_english) {
    constexpr std::uint64_t lives_ms = 15'000;
    take_reading(state, reading);
    const Json& own = state.purchases.reading;
    const std::uint64_t item = own["target"]["itemId"].as_u64().value_or(0);
    if (item == 0 || !is_news(state.purchases, item, own["canComplete"].as_bool() == true)) return {};

    const std::string_view name = text_of(own["target"]["name"]);
    const auto game_time = own["gameTime"].as_f64();
    const std::string text = trim(name).empty() ? std::string() : advice_on(name, is_english);
    if (text.empty() || !game_time || !std::isfinite(*game_time)) return {};
    const std::string key = fmt::format("purchase:{}", item);
    Json notice = notice_record(state, {.kind = "purchase",
                                        .key_part = key,
                                        .text = text,
                                        .observed_at_ms = now_ms,
                                        .game_time = *game_time,
                                        .lives_ms = lives_ms});
    // Set before the notice is remembered, because the next reading drops a remembered notice
    // whose binding doesn't match its own.
    notice.set("purchaseBinding", own["binding"]);
    remember_notice(state, notice);
    return notice;
}

bool purchase_notice_current(const Json& notice, const Json& reading) {
    return notice["kind"].as_text() == "purchase" && reading["schemaVersion"].as_text() == reading_schema &&
           reading["canComplete"].as_bool() == true && notice["gameId"] == reading["matchId"] &&
           notice["role"] == reading["role"] && notice["purchaseBinding"] == reading["binding"];
}

}
