/*
 * Turns a finished draft and its analysis into two segments of text: what the own team's
 * composition is with its key champions, and how to play it. The composition's name from the
 * analysis selects an entry of a bundled resource, and the core champions are traced back to team
 * members to get names in the player's language. A signature of both teams goes into the brief, so
 * that a later look at the session can tell whether it still fits. If a needed part is missing,
 * the result is null and not a shortened brief.
 */
#include "coach/voice/draft_summary_brief.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t team_size = 5;

// The resource is read once, at the first call, and kept for good, so the returned reference stays
// valid. A name without an entry gives null, on which the brief is given up.
const Json& composition_named(std::string_view name) {
    static const Json systems = json_resource("voice/draft_summary.json")["systems"];
    return systems[name];
}

// A positive id comes first, then the key. Null stands for a member without a champion and makes
// the whole side count as incomplete.
Json champion_of(const Json& member) {
    if (member["championId"].as_u64().value_or(0) > 0) return member["championId"];
    return text_of(member["championKey"]).empty() ? Json() : member["championKey"];
}

std::optional<Json> side_signature(const Json& team) {
    if (!team.is_array() || team.size() != team_size) return {};
    std::vector<std::string> places;
    for (const Json& member : team.items()) {
        const Json champion = champion_of(member);
        if (champion.is_null()) return {};
        places.push_back(Json::array({member["cellId"], champion}).to_text());
    }
    // Sorting makes the signature independent of the order in which the session lists the members.
    // The cell is part of each entry, so two players who swap champions do change it.
    std::ranges::sort(places);
    return places;
}

// The member of the own team that the analysis calls by this name
const Json* member_named(const DraftOutlook& draft, const Json& name) {
    const auto lanes = draft.analysis["match_forecast"]["lanes"].items();
    const auto lane = std::ranges::find_if(lanes, [&](const Json& each) { return each["my_hero"] == name; });
    // The analysis may use a name that the team list doesn't have, so the key of the lane with
    // that hero is tried as well. It stays empty when no lane fits, and empty names are passed
    // over below, or they would match a member whose own name is empty.
    const std::string_view lane_key = lane == lanes.end() ? std::string_view() : text_of((*lane)["my_key"]);
    for (const Json& member : draft.own_team.items())
        for (const std::string_view wanted : {text_of(name), lane_key})
            for (const char* field : {"key", "name_cn"})
                if (!wanted.empty() && ascii_equal(text_of(member[field]), wanted)) return &member;
    return nullptr;
}

// Empty when one of them has no name in the player's language
std::vector<std::string> key_champions(const DraftOutlook& draft, const Json& core, bool is_english) {
    constexpr std::size_t most = 2;
    std::vector<std::string> names;
    for (const Json& champion : core.items()) {
        const Json name =
            champion.is_text() ? champion : Json(json_first_string(champion, {"key", "name_cn", "name", "hero"}));
        const Json* member = member_named(draft, name);
        // A champion that can't be traced to the team is passed over, whereas one that is found
        // but has no text in this language gives up the list. Core A, A, B, C yields A and B:
        // repeats don't count, and the second name ends the search.
        if (!member) continue;
        const auto shown = (*member)[is_english ? "key" : "name_cn"].as_text();
        if (!shown) return {};
        if (!shown->empty() && std::ranges::find(names, *shown) == names.end()) names.emplace_back(*shown);
        if (names.size() == most) break;
    }
    return names;
}

}

bool draft_timer_is_final(const Json& session) {
    return one_of(session["timer"]["phase"], {"GAME_STARTING", "FINALIZATION"});
}

std::optional<std::string> draft_roster_signature(const Json& session) {
    const auto own = side_signature(session["myTeam"]);
    const auto enemy = side_signature(session[session.contains("theirTeam") ? "theirTeam" : "enemyTeam"]);
    // One incomplete side is enough for no signature, so a partly known roster can't pass for a
    // full one.
    if (!own || !enemy) return {};
    return Json::array({*own, *enemy}).to_text();
}

Json build_draft_summary_brief(const DraftOutlook& draft) {
    const Json& analysis = draft.analysis;
    // The analysis must be the one for this very request and no longer pending; otherwise it could
    // describe an earlier state of the draft.
    if (draft.request_key.empty() || draft.own_team.size() != team_size || !draft_timer_is_final(draft.session) ||
        analysis["requestKey"].as_text() != draft.request_key || analysis["status"].as_text() == "pending")
        return {};
    const auto roster = draft_roster_signature(draft.session);
    const Json& overview = analysis.contains("overview") ? analysis["overview"] : analysis["dashboard"]["overview"];
    const std::string_view name = text_of(overview["my_system"]["primary_system"]);
    const Json& composition = composition_named(name);
    const bool is_english = draft.locale == "en-US";
    const auto champions = key_champions(draft, overview["key_scores"]["core"], is_english);
    if (!roster || composition.is_null() || champions.empty()) return {};

    const std::string summary = native_text(
        draft.locale, "line_up.summary", fmt::arg("composition", is_english ? text_of(composition["enName"]) : name),
        fmt::arg("champions", join(champions, native_text(draft.locale, "line_up.and"))));
    // The advice depends just on composition and language, so it gets a fixed id, such as
    // draft:poke for the id poke. The summary varies with the champions and has none.
    const Json advice = Json::object(
        {{"text", composition[draft.locale]}, {"fixedLineId", fmt::format("draft:{}", text_of(composition["id"]))}});
    return Json::object({{"schemaVersion", "draft_summary_brief_v1"},
                         {"locale", draft.locale},
                         {"rosterSignature", *roster},
                         {"segments", Json::array({Json::object({{"text", summary}}), advice})}});
}

}
