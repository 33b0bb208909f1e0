/*
 * Turns the many spellings of a team position into a MatchRole, and works out a participant's role
 * from several fields that may disagree. Each source has its own table of fields; candidates()
 * reads them in the order of the table and keeps those with a known role, and support_or_first()
 * picks among what is left. For match details, only the highest rank found takes part in that
 * pick. The tables are constant and nothing is kept between calls.
 */
#include "base/game/roles.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

struct RoleName {
    std::string_view label, key, position;
};
// The rows follow the order of MatchRole, as the role's number is the index: adc is 3 and gives
// "ADC", "adc" and "BOTTOM". A role added to the enum needs its row at the same place.
constexpr RoleName role_names[] = {
    {"TOP", "top", "TOP"},    {"JUNGLE", "jungle", "JUNGLE"},    {"MID", "mid", "MIDDLE"},
    {"ADC", "adc", "BOTTOM"}, {"SUPPORT", "support", "UTILITY"}, {"UNKNOWN", "", ""}};

struct Spelling {
    // Has to be in upper case, since match_role_named() raises the input before comparing: " jgl "
    // becomes "JGL".
    std::string_view text;
    MatchRole role;
};
// What is read all the time stands first.
constexpr Spelling spellings[] = {
    {"TOP", MatchRole::top},
    {"JUNGLE", MatchRole::jungle},
    {"MIDDLE", MatchRole::mid},
    {"MID", MatchRole::mid},
    {"BOTTOM", MatchRole::adc},
    {"ADC", MatchRole::adc},
    {"UTILITY", MatchRole::support},
    {"SUPPORT", MatchRole::support},
    {"TOPLANE", MatchRole::top},
    {"TOP_LANE", MatchRole::top},
    {"上路", MatchRole::top},
    {"上单", MatchRole::top},
    {"JUNGLER", MatchRole::jungle},
    {"JUG", MatchRole::jungle},
    {"JG", MatchRole::jungle},
    {"JGL", MatchRole::jungle},
    {"打野", MatchRole::jungle},
    {"野区", MatchRole::jungle},
    {"MIDLANE", MatchRole::mid},
    {"MID_LANE", MatchRole::mid},
    {"中路", MatchRole::mid},
    {"中单", MatchRole::mid},
    {"AD", MatchRole::adc},
    {"BOT", MatchRole::adc},
    {"BOT_LANE", MatchRole::adc},
    {"DUO_CARRY", MatchRole::adc},
    {"下路", MatchRole::adc},
    {"射手", MatchRole::adc},
    {"SUP", MatchRole::support},
    {"SUPP", MatchRole::support},
    {"DUO_SUPPORT", MatchRole::support},
    {"辅助", MatchRole::support},
};

// Fields of a higher rank beat all lower ones, whatever their confidence.
struct RoleField {
    std::string_view name;
    int rank;
    double confidence;
};
// Ranks must not rise from row to row: infer_participant_role() takes the rank of the first field
// found as the best one.
constexpr RoleField detail_fields[] = {
    {"teamPosition", 4, 0.97},
    {"individualPosition", 3, 0.96},
    {"selectedPosition", 2, 0.95},
    {"position", 2, 0.88},
    {"assignedPosition", 1, 0.84},
    {"selectedRole", 1, 0.82},
    {"role", 0, 0.56},
    {"lane", 0, 0.52},
};
constexpr RoleField game_fields[] = {{"selectedPosition", 0, 0.98}, {"selectedRole", 0, 0.94}};
constexpr RoleField draft_fields[] = {{"assignedPosition", 0, 0.96}};
constexpr double chosen_support_confidence = 1.0;

// Match details keep some facts one level down. A member that is there with null counts as there.
const Json& field_of(const Json& participant, std::string_view name) {
    if (const Json* own = participant.find(name)) return *own;
    // "role" and "lane" are sought in stats first and in timeline when stats lacks them, every
    // other name in stats alone.
    const bool also_in_timeline = name == "role" || name == "lane";
    const bool in_stats = !also_in_timeline || participant["stats"].contains(name);
    return participant[in_stats ? "stats" : "timeline"][name];
}

std::vector<RoleCandidate> candidates(const Json& participant, std::span<const RoleField> fields) {
    std::vector<RoleCandidate> found;
    for (const RoleField& field : fields) {
        std::string text = lenient_text(field_of(participant, field.name));
        // "MIDDLE.BOTTOM.…": the first choice counts.
        const std::string_view decisive = field.name == "selectedRole" ? split(text, '.').front() : text;
        // The role is read before text is moved out, because decisive may point into it. A field
        // with an unknown text is dropped here, so a lower field can still decide.
        if (const MatchRole role = match_role_from_text(decisive); role != MatchRole::unknown)
            found.push_back({std::move(text), field.name, field.confidence, role});
    }
    return found;
}

int rank_of(std::string_view field) {
    const auto* found = std::ranges::find(detail_fields, field, &RoleField::name);
    // A field outside detail_fields ranks 0, like "role" and "lane", so is_position_field() denies
    // it too.
    return found == std::end(detail_fields) ? 0 : found->rank;
}

// Support is what old clients and swapped lanes hide most often, so it wins among equals.
RoleCandidate support_or_first(std::vector<RoleCandidate> found) {
    if (found.empty()) return {};
    const auto support = std::ranges::find(found, MatchRole::support, &RoleCandidate::role);
    return std::move(support == found.end() ? found.front() : *support);
}

}

std::string_view match_role_label(MatchRole role) { return role_names[static_cast<std::size_t>(role)].label; }

std::string_view match_role_position(MatchRole role) { return role_names[static_cast<std::size_t>(role)].position; }

bool is_match_role_label(std::string_view text) {
    return std::ranges::any_of(known_match_roles, [&](MatchRole role) { return match_role_label(role) == text; });
}

std::optional<std::string_view> match_role_key(MatchRole role) {
    if (role == MatchRole::unknown) return {};
    return role_names[static_cast<std::size_t>(role)].key;
}

MatchRole match_role_named(std::string_view text) {
    const auto* found = std::ranges::find(spellings, ascii_upper(trim(text)), &Spelling::text);
    return found == std::end(spellings) ? MatchRole::unknown : found->role;
}

MatchRole match_role_from_text(std::string_view text) {
    const std::string lower = to_lower(trim(text));
    const auto contains_any = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return lower.contains(word); });
    };
    // Order decides where a text holds several words: "bot support" is support, as that is tested
    // before "bot". "jg" and "jgl" must be the whole text, and Chinese names aren't known here,
    // unlike in match_role_named().
    if (lower.empty() || lower == "none" || lower == "unknown" || lower == "unselected") return MatchRole::unknown;
    if (contains_any({"support", "utility"})) return MatchRole::support;
    if (contains_any({"jungle"}) || lower == "jgl" || lower == "jg") return MatchRole::jungle;
    if (contains_any({"mid"})) return MatchRole::mid;
    if (contains_any({"top"})) return MatchRole::top;
    if (contains_any({"adc", "carry", "bot"})) return MatchRole::adc;
    return MatchRole::unknown;
}

bool is_position_field(std::string_view field) { return rank_of(field) > 0; }

RoleCandidate infer_participant_role(const Json& participant, std::string_view authority) {
    if (authority == "draft_assigned") return support_or_first(candidates(participant, draft_fields));
    if (authority == "official_in_game") {
        RoleCandidate chosen = support_or_first(candidates(participant, game_fields));
        if (chosen.role == MatchRole::support) chosen.confidence = chosen_support_confidence;
        return chosen;
    }
    std::vector<RoleCandidate> found = candidates(participant, detail_fields);
    if (found.empty()) return {};
    const int best = rank_of(found.front().field);  // the fields stand in the order of their ranks
    // With an empty teamPosition, individualPosition "MIDDLE" and lane "BOTTOM", the best rank is
    // 3, so lane is dropped and mid stays. When selectedPosition "MIDDLE" and position "UTILITY"
    // lead with equal rank, both stay, and support is chosen with 0.88.
    std::erase_if(found, [&](const RoleCandidate& each) { return rank_of(each.field) < best; });
    return support_or_first(std::move(found));
}

// Returns the text as the field wrote it, so "UTILITY" becomes "utility" and not "support". Its
// order differs from detail_fields, with position ahead of selectedPosition, and the first known
// text wins without any preference for support. Empty when no field tells a role.
std::string participant_role_from_match_detail(const Json& participant) {
    for (const char* name :
         {"teamPosition", "individualPosition", "position", "selectedPosition", "assignedPosition", "lane"}) {
        const std::string text = lenient_text(field_of(participant, name));
        if (match_role_from_text(text) != MatchRole::unknown) return to_lower(text);
    }
    return {};
}

std::optional<std::string_view> participant_role_key(const Json& participant) {
    return match_role_key(infer_participant_role(participant, "postgame_detail").role);
}

}
