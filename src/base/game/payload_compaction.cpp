/*
 * Cuts documents down to what is worth passing on to the coach. The central step walks a value and
 * drops heavy keys, shortens texts and lists and stops at a fixed depth. The other functions
 * choose: they look up known keys, also deep inside a document, and send what they find through
 * that same step. Keys come in two spellings, with underscores and with capitals, so the searches
 * and lists name both.
 */
#include "base/game/payload_compaction.hpp"
#include <algorithm>
#include <span>
#include "base/core/text.hpp"
#include "base/game/coach_payload.hpp"

namespace tarnivel {

namespace {

// Depth is counted from 0 at the value handed in: contents at depth 10 are still kept, and the
// search still looks at depth 6.
constexpr int deepest_value = 10, deepest_search = 6;
constexpr std::size_t longest_list = 6, longest_text = 420;

// Compared without "_" and "-"
const Keys heavy_packs{"sourcemeta",      "coachplaybook",    "sourcemetadata",
                       "coachpolicypack", "coachplanpackage", "runtimecontextpack"};
// Compared in lower case but with "_" and "-" left in, unlike the packs above.
const Keys heavy_keys{"jpg",
                      "png",
                      "raw",
                      "jpeg",
                      "debug",
                      "frame",
                      "image",
                      "base64",
                      "frames",
                      "images",
                      "pixels",
                      "debugpng",
                      "rawframe",
                      "debugjpeg",
                      "imagedata",
                      "debugframe",
                      "debugimage",
                      "detections",
                      "ocrresults",
                      "screenshot",
                      "allgamedata",
                      "visualevidence",
                      "detectedobjects",
                      "minimappositions",
                      "liveclientsamples",
                      "minimap_positions",
                      "rawliveclientdata",
                      "activeplayerabilities"};

// A list of what may stay: what isn't named here is left out of the summary. Each value keeps the
// spelling that it came with.
const Keys route_summary_keys{"matched_route_keys", "matchedRouteKeys", "field_rules", "fieldRules",
                              "mainline_rules",     "mainlineRules",    "source_ids",  "sourceIds",
                              "source_titles",      "sourceTitles"};

const Keys support_plan_keys{"matchup_summary",
                             "matchupSummary",
                             "support_matchup_profile",
                             "supportMatchupProfile",
                             "support_decision_tree_profile",
                             "supportDecisionTreeProfile",
                             "level_2_race_plan",
                             "level2RacePlan",
                             "lane_bush_control_plan",
                             "laneBushControlPlan",
                             "bush_control_permission",
                             "bushControlPermission",
                             "trade_window_policy",
                             "tradeWindowPolicy",
                             "adc_protection_plan",
                             "adcProtectionPlan",
                             "last_hit_punish_plan",
                             "lastHitPunishPlan",
                             "cooldown_punish_window",
                             "cooldownPunishWindow",
                             "recall_sync_plan",
                             "recallSyncPlan",
                             "crash_recall_roam_timer",
                             "crashRecallRoamTimer",
                             "roam_timer_policy",
                             "roamTimerPolicy",
                             "roam_jungle_link_decision_tree",
                             "roamJungleLinkDecisionTree",
                             "vision_line_permission",
                             "visionLinePermission",
                             "early_vision_plan",
                             "earlyVisionPlan",
                             "behind_lane_priority",
                             "behindLanePriority"};

// The smaller of the two sizes is needed, since a span may not be asked for more items than it
// has.
std::span<const Json> first_items(const Json& list) {
    return list.items().first(std::min(list.items().size(), longest_list));
}

// The first spelling wins wherever it is found, even when the second one lies nearer to the top.
const Json* find_either(const Json& value, std::string_view key, std::string_view other_key) {
    const Json* found = find_meaningful_by_key(value, key);
    return found ? found : find_meaningful_by_key(value, other_key);
}

// Null for a plan that is no object, which the caller then leaves out.
Json support_plan(const Json& plan) {
    if (!plan.is_object()) return {};
    Json kept = Json::object();
    copy_meaningful_keys(kept, plan, support_plan_keys);
    // The first of these that is present is stored under one common name, and the rest are
    // ignored.
    for (const char* key : {"video_source_depth_profile", "videoSourceDepthProfile",
                            "support_video_source_depth_profile", "supportVideoSourceDepthProfile"})
        if (json_is_present(plan[key])) {
            kept.set("video_source_depth_profile", compact_route_summary(plan[key]));
            break;
        }
    // The values were compacted one by one, each counted from depth 0. Inside the object they lie
    // one level deeper, so this second pass holds the plan as a whole to the limit. Texts cut
    // before come out the same: 420 characters and the dots are cut to 420 and get the dots again.
    return compact_payload_value(kept);
}

}

bool is_heavy_payload_key(std::string_view text) {
    const std::string key = ascii_lower(trim(text));
    std::string bare = key;
    std::erase_if(bare, [](char character) { return character == '_' || character == '-'; });
    if (one_of(bare, heavy_packs) || one_of(key, heavy_keys)) return true;
    // Parts of a name catch the variants that no list has. "image" alone isn't enough here:
    // "minimapImageUrl" is heavy, while "champion_image" stays.
    auto has = [&](std::string_view part) { return key.contains(part); };
    return has("base64") || has("dataurl") || has("data_url") || has("screenshot") ||
           (has("image") && (has("data") || has("url") || has("uri")));
}

Json compact_payload_value(const Json& value, int depth) {
    // Too deep a value becomes null, but its key or its place in the list remains.
    if (depth > deepest_value) return {};
    if (const auto text = value.as_text()) {
        // Counted in characters and not in bytes, so Chinese text gets the same length and no
        // character is split. Comparing the byte sizes then tells whether anything was cut.
        const std::string_view shown = first_characters(*text, longest_text);
        return shown.size() == text->size() ? value : Json(std::string(shown) + "...");
    }
    if (value.is_array()) {
        Json list = Json::array();
        // Items after the sixth go without a mark, so a reader of the result can't tell how many
        // there were.
        for (const Json& item : first_items(value)) list.push(compact_payload_value(item, depth + 1));
        return list;
    }
    if (!value.is_object()) return value;
    Json object = Json::object();
    for (const auto& [key, content] : value.members()) {
        // Dropped before the descent, with everything below it.
        if (is_heavy_payload_key(key)) continue;
        // A status bubble is first turned into the fields of a coach note, and those are compacted
        // like other content.
        const bool is_bubble = key == "statusBubble" || key == "status_bubble";
        object.set(key, compact_payload_value(is_bubble ? build_coach_note_fields(content) : content, depth + 1));
    }
    return object;
}

// Asks again after compaction, because a value that was present may have lost its content by it.
Json compact_meaningful_value(const Json& value) {
    Json compacted = compact_payload_value(value);
    return json_is_present(compacted) ? compacted : Json();
}

// Depth first: the value's own key, then each member's whole subtree, then the first six items of
// a list. A key with an empty value doesn't end the search, so a filled one further down can still
// be found. The pointer leads into the value and is good for as long as that stays unchanged.
const Json* find_meaningful_by_key(const Json& value, std::string_view key, int depth) {
    if (depth > deepest_search) return nullptr;
    if (const Json* own = value.find(key); own && json_is_present(*own)) return own;
    for (const auto& member : value.members())
        if (const Json* found = find_meaningful_by_key(member.value, key, depth + 1)) return found;
    for (const Json& item : first_items(value))
        if (const Json* found = find_meaningful_by_key(item, key, depth + 1)) return found;
    return nullptr;
}

// Keys that the source lacks leave the target as it was; the others replace what it had.
void copy_meaningful_keys(Json& target, const Json& source, Keys keys) {
    for (std::string_view key : keys)
        if (json_is_present(source[key])) target.set(key, compact_meaningful_value(source[key]));
}

Json compact_route_summary(const Json& value) {
    if (!value.is_object()) return {};
    Json summary = Json::object();
    copy_meaningful_keys(summary, value, route_summary_keys);
    return compact_payload_value(summary);
}

// Both results go under the names with underscores, whichever spelling was found. The second
// search covers the whole source, including the early plan, so a profile inside the plan can
// appear in both places.
void add_support_early_plan(Json& target, const Json& source) {
    auto add = [&](std::string_view key, Json value) {
        if (json_is_present(value)) target.set(key, std::move(value));
    };
    if (const Json* plan = find_either(source, "support_early_plan", "supportEarlyPlan"))
        add("support_early_plan", support_plan(*plan));
    if (const Json* profile =
            find_either(source, "support_video_source_depth_profile", "supportVideoSourceDepthProfile"))
        add("support_video_source_depth_profile", compact_route_summary(*profile));
}

// Keeps who the player is and how he stands, and leaves out the rest, such as his items. The
// scores are added only if one of them is there, so a player without any known field gives nothing
// instead of an empty object.
std::optional<Json> compact_player_entry(const Json& player) {
    Json entry = Json::object();
    copy_meaningful_keys(entry, player,
                         {"team", "position", "role", "lane", "championName", "championKey", "rawChampionName",
                          "summonerName", "level", "isDead"});
    Json scores = Json::object();
    for (const char* key : {"kills", "deaths", "assists", "creepScore"})
        if (const Json& score = player["scores"][key]; json_is_present(score)) scores.set(key, score);
    if (!scores.empty()) entry.set("scores", std::move(scores));
    if (entry.empty()) return {};
    return entry;
}

// Both ends count: at 600 seconds an event of 600 has happened, one of 600.1 hasn't. Without a
// readable time, or with a negative one, an event is left out.
bool event_at_or_before(const Json& event, double game_time) {
    const auto time = event["EventTime"].as_f64();
    return time && *time >= 0 && *time <= game_time;
}

}
