/*
 * Shrinks a JSON document for the coach by shortening texts and lists and leaving out bulky fields
 * at every depth. Status bubbles take another way: there a fixed choice of fields is kept, and
 * their evidence goes back through the general shortening.
 */
#include "base/game/coach_payload.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

constexpr std::size_t longest_text = 768, longest_list = 12;

const Keys heavy_keys{"activePlayerAbilities",
                      "allGameData",
                      "base64",
                      "coachNote",
                      "coach_note",
                      "debugFrame",
                      "detectedObjects",
                      "detections",
                      "frame",
                      "frames",
                      "image",
                      "imageData",
                      "liveClientSamples",
                      "minimapPositions",
                      "minimap_positions",
                      "ocrResults",
                      "pixels",
                      "raw",
                      "rawFrame",
                      "rawLiveClientData",
                      "runeContext",
                      "visualEvidence"};

}

Json compact_coach_payload(const Json& value, Keys dropped) {
    if (const auto text = value.as_text()) {
        const std::string_view shown = first_characters(*text, longest_text);
        // Equal sizes mean that nothing was cut. Otherwise the dots come on top of the limit, so a
        // shortened text has up to 771 characters.
        return shown.size() == text->size() ? value : Json(std::string(shown) + "...");
    }
    if (value.is_array()) {
        Json list = Json::array();
        // Keeps the first twelve items and leaves no sign that more followed.
        for (const Json& item : value.items().first(std::min(value.size(), longest_list)))
            list.push(compact_coach_payload(item, dropped));
        return list;
    }
    if (!value.is_object()) return value;
    Json object = Json::object();
    for (const auto& [key, content] : value.members()) {
        // Tested before going deeper, so a dropped field costs no work for its content.
        if (one_of(key, heavy_keys) || one_of(key, dropped)) continue;
        const bool is_bubble = key == "statusBubble" || key == "status_bubble";
        object.set(key,
                   is_bubble ? build_coach_note_fields(content, dropped) : compact_coach_payload(content, dropped));
    }
    return object;
}

// Names what stays instead of what goes, so a new status field doesn't appear until it is added
// here. The dropped keys act within the evidence alone: "label" stays even if it is among them.
Json build_coach_note_fields(const Json& status, Keys dropped) {
    if (!status.is_object()) return status;
    Json fields = Json::object();
    copy_keys(fields, status,
              {"tone", "label", "short", "stateKey", "state_key", "kind", "lane", "trigger", "priorityKey",
               "priority_key", "verificationOutcome", "verification_outcome"});
    if (const Json* evidence = status.find("evidence"))
        fields.set("evidence", compact_coach_payload(*evidence, dropped));
    // Looks at the original evidence, not the shortened copy, so dropping "actionDecision" there
    // doesn't change which fields are added.
    if (status["source"].as_text() == top_status_source || status["evidence"].contains("actionDecision"))
        copy_keys(fields, status, {"schemaVersion", "source", "gameTime", "detail"});
    return fields;
}

}
