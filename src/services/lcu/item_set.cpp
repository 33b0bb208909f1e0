/*
 * Builds an item set from a plan and puts it into the client and into a file. apply reads the
 * client's sets, drops the program's own, adds the new one and hands the whole list to
 * write_and_report, which sends it, reads it back and then writes the file. Since the list is
 * replaced as a whole, the player's sets must be read before the write and sent along with it. No
 * state stays here; the fixed uid lets a later run find and replace the program's set.
 */
#include "services/lcu/item_set.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/game/item_sets.hpp"
#include "base/game/match_fields.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/recommended_items_file.hpp"

namespace tarnivel::lcu {

namespace {

// Sets already stored in clients carry these texts, and is_program_item_set accepts them whatever
// their title. After a change here, the old ones would be recognised by prefix and title together.
constexpr std::string_view current_set_uid = "tarnivel-current-build-v1";
constexpr std::string_view mayhem_set_uid = "tarnivel-mayhem-current-v1";
constexpr std::size_t most_sets = 100;

// Items that others turn into during the game can't be bought.
std::int64_t buyable_item(std::int64_t id) {
    switch (id) {
        case 3013:
            return 3010;
        case 3040:
            return 3003;
        case 3042:
            return 3004;
        case 3121:
            return 3119;
        default:
            return id;
    }
}

Json build_item_set_block(std::string_view type, const Json& source) {
    const Json& items = source["items"];
    const bool has_ids = source["ids"].is_array();
    const auto listed = (has_ids ? source["ids"] : items).items();
    Json entries = Json::array();
    for (std::size_t n = 0; n < listed.size(); ++n) {
        const Json& item = has_ids ? listed[n] : first_present_key(listed[n], {"item_id", "id", "asset_key"});
        const std::int64_t id = buyable_item(lenient_i64(item));
        if (id < 1) continue;
        // Quantities stand in items at the same position even when the ids have their own list, so
        // n must count skipped entries too. An entry with id 3040 and quantity 0 becomes id "3003"
        // with count 1.
        const std::int64_t count = std::max<std::int64_t>(lenient_i64(items[n]["quantity"]), 1);
        entries.push(Json::object({{"id", std::to_string(id)}, {"count", count}}));
    }
    return Json::object(
        {{"type", type}, {"hideIfSummonerSpell", ""}, {"showIfSummonerSpell", ""}, {"items", std::move(entries)}});
}

void add_block(Json& blocks, std::string_view type, const Json& source) {
    Json block = build_item_set_block(type, source);
    if (!std::as_const(block)["items"].empty()) blocks.push(std::move(block));
}

Json explicit_blocks(const Json& plan) {
    const Json* listed = nullptr;
    // The plan itself comes before its recommended build. A list found in the plan wins even if it
    // is empty; the build isn't asked then.
    for (const Json* owner : {&plan, &recommended_build_of(plan)})
        if (!listed) listed = first_member(*owner, {"itemSetBlocks", "item_set_blocks"});
    Json blocks = Json::array();
    if (!listed) return blocks;
    for (int number = 1; const Json& block : listed->items()) {
        const std::string_view type = json_trimmed_string(first_present_key(block, {"type", "title", "name", "label"}));
        add_block(blocks, type.empty() ? fmt::format("Recommended {}", number) : std::string(type), block);
        // Counts titled and dropped blocks too: after one with its own title, an untitled one
        // becomes "Recommended 2".
        ++number;
    }
    return blocks;
}

Json recommended_blocks(const Json& plan) {
    const Json& setup = recommended_setup_of(plan);
    const Json& build = recommended_build_of(plan);
    const std::string_view skills = json_trimmed_string(setup["skill_order"]["max_order_string"]);
    Json blocks = Json::array();
    add_block(blocks, "Starter Items", setup["starter_items"]);
    add_block(blocks, "Situational Start", setup["starter_items_contextual"]);
    add_block(blocks, fmt::format("Boots - {}", skills.empty() ? "Boots" : skills), build["boots"]);
    add_block(blocks, "Core Build", build["core_build"]);
    add_block(blocks, "Last Item / Flex", build["last_item_build"]);
    return blocks;
}

bool is_titled(std::string_view title, std::string_view name) {
    // The end or blank after the name keeps "Tarnivelish" from matching, while "Tarnivel" and
    // "Tarnivel Ahri" do. Comparing the sizes first also keeps the index within the text.
    return title.starts_with(name) && (title.size() == name.size() || title[name.size()] == ' ');
}

std::string item_set_title(const Json& plan, bool english) {
    const std::string_view title = json_trimmed_string(first_present_key(plan, {"itemSetTitle", "item_set_title"}));
    if (title.empty()) return std::string(native_text(locale_for(english), "client.items"));
    // "Ahri" becomes "Tarnivel Ahri", and a title that has the name already doesn't get it twice.
    return is_titled(title, "Tarnivel") ? std::string(title) : fmt::format("Tarnivel {}", title);
}

Json recommended_file_document(const Json& item_set, const Json& plan) {
    Json document = Json::object({{"championKey", json_trimmed_string(plan["championKey"])}});
    for (const char* key : {"title", "type", "map", "mode", "priority", "sortrank", "blocks"})
        document.set(key, item_set[key]);
    return document;
}

bool item_set_present(const Json& answer, const Json& written) {
    return std::ranges::any_of(answer["itemSets"].items(), [&](const Json& item_set) {
        // The uid alone would also match an older set that the client kept, so the blocks are
        // compared as well.
        return json_trimmed_string(item_set["uid"]) == written["uid"].as_text() &&
               item_set_block_fingerprint(item_set) == item_set_block_fingerprint(written);
    });
}

// Whether the client really kept the set; it also answers a write that it drops.
Result<> verify(const PlanWriting& writing, std::string_view path, const Json& item_set) {
    const auto answer = writing.get(path);
    if (!answer) return fail("item_set_verification_unavailable");
    if (!item_set_present(*answer, item_set)) return fail("item_set_verification_failed");
    return {};
}

Result<Json> write_file(const PlanWriting& writing, const Json& item_set) {
    // Sending and reading back took time, so the champion is checked again. A failure here ends up
    // in fileError and leaves the client's result as it is.
    TRY(writing.check_champion());
    return write_recommended_item_set_file(writing.connection, recommended_file_document(item_set, writing.plan));
}

Json error_of(const auto& result) { return result ? Json() : Json(result.error().text()); }

Json write_and_report(const PlanWriting& writing, std::string_view path, const Json& document, const Json& item_set,
                      std::size_t preserved) {
    const auto written = writing.send("PUT", path, document);
    // A write that failed leaves nothing to verify. The empty result counts as no error, so
    // verificationError stays null and "error" carries the write's own.
    const Result<> verified = written ? verify(writing, path, item_set) : Result<>();
    // The file is tried even when the client refused the set; if it succeeds then, the status is
    // "partial" and success stays false. When the client kept the set and just the file fails, the
    // status is "verified" and fileError tells the rest.
    const auto file = write_file(writing, item_set);
    const bool success = written && verified;
    const Json report = file.value_or(Json());
    auto paths = [&](const char* key) { return file ? report[key] : Json::array(); };
    return Json::object({{"success", success},
                         {"status", success           ? "verified"
                                    : written || file ? "partial"
                                                      : "failed"},
                         {"verified", success},
                         {"action", "replace"},
                         {"title", item_set["title"]},
                         {"preservedItemSetCount", preserved},
                         {"filePath", report["filePath"]},
                         {"removedLegacyFilePaths", paths("removedLegacyFilePaths")},
                         {"legacyCleanupFailedFilePaths", paths("legacyCleanupFailedFilePaths")},
                         {"fileError", error_of(file)},
                         {"verificationError", error_of(verified)},
                         {"error", written ? error_of(verified) : error_of(written)}});
}

Result<Json> apply(ClientLink& link, const Scope& scope, const Json& plan) {
    const PlanWriting writing = TRY(PlanWriting::begin(link, scope, plan));
    const Json summoner = TRY(writing.get(resource::current_summoner));
    // A plan without usable items ends here, before anything in the client has changed.
    const Json item_set = TRY(build_current_item_set(plan, is_english_client_locale(link.settings)));
    const std::string path = fmt::format("/lol-item-sets/v1/item-sets/{}/sets", lenient_i64(summoner["summonerId"]));
    const Json existing = TRY(writing.get(path));
    // The write replaces all sets. Without the player's own it would delete them.
    if (!existing["itemSets"].is_array()) return fail("item_sets_unavailable");

    Json sets = Json::array();
    for (const Json& each : existing["itemSets"].items())
        if (!is_program_item_set(each)) sets.push(each);
    const std::size_t preserved = sets.size();
    // Room matters only when there is no set of the program's to replace: 100 sets of the player's
    // are refused, while 99 and one of the program's go on, as the new one takes the old one's
    // place.
    if (preserved == existing["itemSets"].size() && preserved >= most_sets)
        return Json::object({{"success", false},
                             {"status", "failed"},
                             {"verified", false},
                             {"error", "item_set_limit_reached"},
                             {"preservedItemSetCount", preserved}});
    sets.push(item_set);
    // The requests above take time, so the champion is checked right before the list is replaced.
    TRY(writing.check_champion());
    const Json document = Json::object({{"accountId", lenient_i64(summoner["accountId"])},
                                        {"timestamp", scope.clock().unix_ms()},
                                        {"itemSets", std::move(sets)}});
    return write_and_report(writing, path, document, item_set, preserved);
}

}

Result<Json> build_current_item_set(const Json& plan, bool english) {
    Json blocks = explicit_blocks(plan);
    // The plan's explicit blocks take precedence. The recommended rows step in when none of those
    // has a usable item; the two are never mixed.
    if (blocks.empty()) blocks = recommended_blocks(plan);
    if (blocks.empty()) return fail("item_build_missing_rows");
    const auto champion = positive(json_i64_or_text(plan["championId"]));
    return Json::object({{"associatedChampions", champion ? Json::array({*champion}) : Json::array()},
                         {"associatedMaps", Json::array()},
                         {"blocks", std::move(blocks)},
                         {"map", "any"},
                         {"mode", "any"},
                         {"preferredItemSlots", Json::array()},
                         {"priority", true},
                         {"sortrank", 1},
                         {"startedFrom", "blank"},
                         {"title", item_set_title(plan, english)},
                         {"type", "custom"},
                         {"uid", current_set_uid}});
}

bool is_program_item_set(const Json& item_set) {
    const std::string_view uid = json_trimmed_string(item_set["uid"]);
    if (uid == current_set_uid || uid == mayhem_set_uid) return true;
    const std::string_view title = json_trimmed_string(item_set["title"]);
    // For other uids both signs must agree: a set with uid "tarnivel-x" that is titled "My build"
    // counts as the player's and is kept.
    return (uid.starts_with("tarnivel-") || uid.starts_with("dovrane-")) &&
           (is_titled(title, "Tarnivel") || is_titled(title, "Dovrane"));
}

Json apply_item_set(ClientLink& link, const Scope& scope, const Json& plan) {
    return answer_or_failure(apply(link, scope, plan));
}

}
