/*
 * Writes a plan's runes into the client and remembers the page written. After waiting for its
 * turn, apply builds the body and hands it to write_rune_page, which loads the account's record,
 * chooses between replacing that page and adding one, and sends the change. The record's place is
 * taken before the sending and filled after it. A refusal by the client comes back as an ordinary
 * result with success false, not as an Error.
 */
#include "services/lcu/rune_page.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/lcu/build_plan_check.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/owned_rune_page.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::string_view pages_path = "/lol-perks/v1/pages";
constexpr const char* account_unavailable = "rune_page_account_unavailable";
constexpr const char* ownership_unavailable = "rune_page_ownership_unavailable";
constexpr const char* capacity_unavailable = "rune_page_capacity_unavailable";
constexpr const char* limit_reached = "rune_page_limit_reached";

struct PageWrite {
    std::string_view method, action;
    std::string path;
    Json body;
    std::optional<std::int64_t> page_id;  // none for a new page

    Json result(std::optional<std::int64_t> id, const std::optional<std::string>& error) const {
        return Json::object({{"success", !error},
                             {"action", action},
                             {"pageName", body["name"]},
                             {"pageId", id},
                             {"removedDuplicatePageIds", Json::array()},
                             {"duplicateCleanupFailedPageIds", Json::array()},
                             {"error", error}});
    }
};

// Fields that the client holds and the body lacks survive; elsewhere the body wins. The id goes in
// last because the body carries 0: page 57 would otherwise be sent with id 0.
PageWrite update_of(const Json& page, std::int64_t id, const Json& body) {
    Json merged = page;
    for (const auto& [key, value] : body.members()) merged.set(key, value);
    merged.set("id", id);
    return {"PUT", "update", fmt::format("{}/{}", pages_path, id), std::move(merged), id};
}

Result<PageWrite> choose_page(const PlanWriting& writing, const Json& pages, const std::optional<OwnedPerkPage>& owned,
                              const Json& body) {
    if (const Json* page = owned ? find_owned_rune_page(pages, *owned) : nullptr)
        return update_of(*page, owned->id, body);
    // Only a new page needs a free place, so the inventory isn't asked when replacing. An answer
    // without a clear yes or no counts as unknown capacity, which has another code than a full
    // list.
    const auto inventory = writing.get("/lol-perks/v1/inventory");
    const auto can_add = inventory ? (*inventory)["canAddCustomPage"].as_bool() : std::nullopt;
    if (!can_add) return fail(capacity_unavailable);
    if (!*can_add) return fail(limit_reached);
    return PageWrite{"POST", "create", std::string(pages_path), body, {}};
}

Result<std::string> current_account(const PlanWriting& writing) {
    auto puuid = fetch_current_summoner(writing.scope, writing.http, writing.connection);
    if (!puuid) return fail(account_unavailable);
    return *std::move(puuid);
}

Result<> check_account(const PlanWriting& writing, std::string_view puuid) {
    if (TRY(current_account(writing)) != puuid) return fail(account_unavailable);
    return {};
}

std::string refusal(const PageWrite& write, const Error& error) {
    const std::string text = error.text();
    // The list can fill up after the inventory was read, so this refusal of a creation gets the
    // same code as the earlier check. Other errors keep their text.
    const bool is_full = !write.page_id && status_of(error) == 400 && text.contains("Max pages reached");
    return is_full ? limit_reached : text;
}

// A page that was there before can't be the one that was just made.
Result<std::int64_t> new_page_id(const Json& answer, const Json& pages) {
    // With pages 11 and 12 listed before the creation, an answer of 12 or 0 is refused and 13
    // accepted.
    const std::int64_t id = lenient_i64(answer["id"]);
    const bool is_old =
        std::ranges::any_of(pages.items(), [&](const Json& page) { return lenient_i64(page["id"]) == id; });
    if (id < 1 || is_old) return fail(ownership_unavailable);
    return id;
}

Result<Json> write_rune_page(const PlanWriting& writing, const Json& body, const fs::path& data_folder) {
    const std::string puuid = TRY(current_account(writing));
    const fs::path record = owned_rune_page_path(data_folder, puuid);
    const auto owned = load_owned_rune_page(record);
    if (!owned) return fail(ownership_unavailable);
    const Json pages = TRY(writing.get(pages_path));
    if (!pages.is_array()) return fail(capacity_unavailable);
    const PageWrite write = TRY(choose_page(writing, pages, *owned, body));

    // An early return below drops this object, and its destructor then removes the temporary file.
    auto remembering = OwnedRunePageWrite::begin(record, write.body);
    if (!remembering) return fail(ownership_unavailable);
    // These checks come last before the sending, because champion or account may have changed
    // during the requests above.
    TRY(writing.check_champion());
    TRY(check_account(writing, puuid));
    const auto answer = writing.send(write.method, write.path, write.body);
    if (!answer) return write.result(write.page_id, refusal(write, answer.error()));

    const std::int64_t id = write.page_id ? *write.page_id : TRY(new_page_id(*answer, pages));
    // The account is compared once more before a new id is recorded under this puuid, since
    // another player may have signed in around the sending. A replaced page has its id from this
    // account's own record.
    if (!write.page_id) TRY(check_account(writing, puuid));
    // The page is in the client by now, so its id is reported along with the error.
    if (!remembering->commit(new_owned_rune_page(id, write.body))) return write.result(id, ownership_unavailable);
    return write.result(id, {});
}

Result<Json> apply(ClientLink& link, const Scope& scope, const Json& plan) {
    // Held until the function ends, since loading the record, choosing the page and committing
    // must not interleave with another write.
    const Semaphore::Permit turn = TRY(link.rune_page_writing.acquire(scope));
    const PlanWriting writing = TRY(PlanWriting::begin(link, scope, plan));
    const Json body = TRY(build_rune_page_body(plan, is_english_client_locale(link.settings)));
    const auto data_folder = app_data_dir();
    if (!data_folder) return fail(ownership_unavailable);
    return write_rune_page(writing, body, *data_folder);
}

}

Result<Json> build_rune_page_body(const Json& plan, bool english) {
    const Json& runes = setup_member(plan, "runes");
    const Json& page = first_present_key(runes, {"import_client_data", "importClientData"});
    Json perks = Json::array();
    // Ids may come as numbers or as texts; entries that aren't positive are dropped, and an empty
    // list fails below.
    for (const Json& perk : page["selectedPerkIds"].items())
        if (const auto id = positive(json_i64_or_text(perk))) perks.push(*id);
    // Takes the first positive id from three places: with none under "subStyleId" in page or
    // runes, a perk_sub_style of {"id": 5} gives 5. Zero means that none was found.
    auto style = [&](std::string_view key, std::string_view record) {
        for (const Json* value : {&page[key], &runes[key], &runes[record]["id"]})
            if (const auto id = positive(json_i64_or_text(*value))) return *id;
        return std::int64_t{0};
    };
    const std::int64_t primary = style("primaryStyleId", "primary_perk_style");
    const std::int64_t secondary = style("subStyleId", "perk_sub_style");
    if (perks.empty() || primary == 0 || secondary == 0) return fail("rune_page_missing_import_data");
    // The name becomes part of the loadout. The client's pages are compared with the record and
    // not with this body, so a page written in the other language is still found.
    return Json::object({{"autoModifiedSelections", Json::array({0})},
                         {"current", true},
                         {"id", 0},
                         {"isActive", true},
                         {"isDeletable", true},
                         {"isEditable", true},
                         {"isValid", true},
                         {"lastModified", 0},
                         {"name", native_text(locale_for(english), "client.runes")},
                         {"order", 0},
                         {"primaryStyleId", primary},
                         {"quickPlayChampionIds", Json::array()},
                         {"selectedPerkIds", std::move(perks)},
                         {"subStyleId", secondary}});
}

Json apply_rune_page(ClientLink& link, const Scope& scope, const Json& plan) {
    return answer_or_failure(apply(link, scope, plan));
}

}
