/*
 * Turns a single stored rule into a complete pack document. The rule must have a highlight kind
 * and none of the listed members; it is exported under a general name, wrapped with the engine
 * number worked out from its entry, and handed out only in the form that check_pack_document
 * returns.
 */
#include "coach/reminders/packs/highlight_pack.hpp"
#include "base/core/json_size.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/pack_engines.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "services/recording/moments/highlight_kind.hpp"

namespace tarnivel::coach {

std::optional<Json> rule_highlight_pack(const Json& rule) {
    constexpr std::size_t largest_pack = 16'384;
    const auto kind = recording::highlight_kind_for_conditions(rule);
    if (!kind || rule["sessionOnly"].as_bool() == true ||
        !has_none(rule, {"branches", "unsupportedBranches", "teachingOrigin", "teachingSubtitle", "championBook"}))
        return {};
    const std::string_view name = recording::is_lane_highlight(*kind) ? "反蹲提醒" : "游走提醒";
    Json entry = export_pack_entry(rule);
    entry.set("name", name);
    Json entries = Json::array({std::move(entry)});
    // Has to be worked out here, since the entries are moved into the document below.
    const std::uint64_t engine = minimal_pack_engine(entries);
    const Json document =
        Json::object({{"fmt", "tarnivel_plaza_item_v1"},
                      {"kind", "reminder_pack"},
                      {"engine", engine},
                      {"locale", "zh-CN"},
                      {"name", name},
                      {"description", highlight_pack_description},
                      {"scope", Json::object({{"championKeys", Json::array()}, {"positions", Json::array()}})},
                      {"builtins", Json::array()},
                      {"rules", std::move(entries)}});
    // A document of exactly 16,384 still passes; a larger one gives nothing, as does a failed
    // check.
    if (json_text_size(document) > largest_pack) return {};
    auto checked = check_pack_document(document);
    return checked ? std::optional(*std::move(checked)) : std::nullopt;
}

}
