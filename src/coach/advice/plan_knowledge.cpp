#include "coach/advice/plan_knowledge.hpp"
#include <algorithm>
#include <span>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr int deepest_level = 8;

bool is_about(const Json& object, std::string_view lower_name) {
    for (const char* key : {"slot", "selection_slot", "review_focus", "use_as", "id", "key"})
        if (const auto text = object[key].as_text(); text && ascii_lower(*text).contains(lower_name)) return true;
    return false;
}

const Json* find_named(const Json& value, std::string_view name, std::string_view lower_name, int depth) {
    if (depth > deepest_level) return nullptr;
    for (const Json& item : value.items())
        if (const Json* found = find_named(item, name, lower_name, depth + 1)) return found;
    if (!value.is_object()) return nullptr;
    if (const Json* member = value.find(name)) return member;
    if (is_about(value, lower_name)) return &value;
    for (const Json::Member& member : value.members())
        if (const Json* found = find_named(member.value, name, lower_name, depth + 1)) return found;
    return nullptr;
}

struct RoleKnowledge {
    MatchRole role;
    std::string_view opening_plan, slots;  // names, with blanks between them
};
constexpr RoleKnowledge knowledge[] = {
    {MatchRole::adc, "adc_opening_plan adcOpeningPlan",
     "adc_opening_plan ahead_behind_policy farm_route_safety mid_lane_farm_assignment"},
    {MatchRole::mid, "mid_opening_plan midOpeningPlan", "mid_opening_plan ahead_behind_policy"},
    {MatchRole::top, "top_opening_plan topOpeningPlan", "top_opening_plan ahead_behind_policy"},
    {MatchRole::support, "support_early_plan supportEarlyPlan",
     "support_early_plan vision_line_plan shadow_strong_teammate ahead_behind_policy peel_priority"},
    {MatchRole::jungle, "jungle_opening_plan jungleOpeningPlan jungle_opening_gameplan lane_candidate_matrix",
     "jungle_opening_plan lane_candidate_matrix strong_side_cover counter_gank_policy cross_map_trade "
     "behind_stabilize"},
    {MatchRole::unknown, "openingLaneGuide opening_lane_guide", "ahead_behind_policy"},
};
const RoleKnowledge& knowledge_of(MatchRole role) { return *std::ranges::find(knowledge, role, &RoleKnowledge::role); }

struct SlotReason {
    std::string_view slot, text;
};
// No slot that has a reason of its own belongs to two roles.
constexpr SlotReason reasons[] = {
    {"ahead_behind_policy", "优势/劣势切换时的角色通用视频知识槽"},
    {"cross_map_trade", "劣势或不可接时用于换对侧收益的打野视频知识槽"},
    {"behind_stabilize", "劣势时用于止损和下一轮可操作性的打野视频知识槽"},
    {"strong_side_cover", "优势时用于强侧覆盖和反蹲的打野视频知识槽"},
    {"vision_line_plan", "辅助根据强弱势调整视野线的视频知识槽"},
    {"shadow_strong_teammate", "辅助跟强点和保护优势队友的视频知识槽"},
};
std::string_view reason_for(std::string_view slot) {
    const auto own = std::ranges::find(reasons, slot, &SlotReason::slot);
    return own == std::end(reasons) ? "当前 role 的开局或中期视频知识槽" : own->text;
}

constexpr std::string_view kept_members[] = {"schema_version",
                                             "schemaVersion",
                                             "label",
                                             "slot",
                                             "selection_slot",
                                             "use_as",
                                             "timing_scope",
                                             "tags",
                                             "route_keys",
                                             "jungler_type",
                                             "route_service_target",
                                             "recommended_action",
                                             "plan",
                                             "policy",
                                             "summary",
                                             "content_short",
                                             "content_full_excerpt",
                                             "source_title",
                                             "candidates",
                                             "video_source_depth_profile",
                                             "source_memory"};

Json compact_object(const Json& object, int depth) {
    constexpr std::size_t most_others = 8;
    Json compact = Json::object();
    for (std::string_view key : kept_members)
        if (const Json* value = object.find(key)) compact.set(key, compact_knowledge_value(*value, depth));
    if (!compact.empty()) return compact;
    for (const Json::Member& member : object.members()) {
        if (compact.size() == most_others) break;
        compact.set(member.key, compact_knowledge_value(member.value, depth));
    }
    return compact;
}

Json compact_list(const Json& list, int depth) {
    constexpr std::size_t most_items = 4;
    Json compact = Json::array();
    for (const Json& item : list.items().first(std::min(list.size(), most_items)))
        compact.push(compact_knowledge_value(item, depth));
    return compact;
}

}

const Json* find_named_value(const Json& document, std::string_view name) {
    return find_named(document, name, ascii_lower(name), 0);
}

const Json* opening_lane_guide(MatchRole role, const Json& document) {
    for (std::string_view name : split(knowledge_of(role).opening_plan, ' '))
        if (const Json* plan = find_named_value(document, name)) return plan;
    return nullptr;
}

Json role_knowledge_slots(MatchRole role, const Json& coach_plan, const Json& coach_session_profile) {
    constexpr int depth = 3;
    Json slots = Json::array();
    for (std::string_view slot : split(knowledge_of(role).slots, ' ')) {
        const Json* value = find_named_value(coach_plan, slot);
        const char* source = value ? "coachPlan" : "coachSessionProfile";
        if (!value) value = find_named_value(coach_session_profile, slot);
        if (!value) continue;
        slots.push(Json::object({{"slot", slot},
                                 {"source", source},
                                 {"reason", reason_for(slot)},
                                 {"value", compact_knowledge_value(*value, depth)}}));
    }
    return slots;
}

Json compact_knowledge_value(const Json& value, int depth) {
    constexpr std::size_t longest_text = 260, longest_inmost_text = 220;
    const bool is_inmost = depth < 1;
    if (const auto text = value.as_text())
        return first_characters(*text, is_inmost ? longest_inmost_text : longest_text);
    if (value.is_array()) return is_inmost ? Json::object({{"items", value.size()}}) : compact_list(value, depth - 1);
    if (value.is_object()) return is_inmost ? Json::object({{"keys", value.size()}}) : compact_object(value, depth - 1);
    return value;
}

}
