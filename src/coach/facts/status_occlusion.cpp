/*
 * Estimates where the local player is while another champion's icon hides theirs on the minimap.
 * As long as the own icon is seen, its place is stored as an anchor and nothing is reported. When
 * it disappears in another frame and exactly one other icon lies over the anchor, the anchor's
 * place is reported as an estimate for at most two seconds after it was seen. The memory carries
 * the anchor and the order of frames from call to call, so calls have to come in the order of
 * time. Doubt about the anchor drops it, and the own icon must then be seen again.
 */
#include "coach/facts/status_occlusion.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

using evidence::PixelBox;

// Counted from the last sighting of the player's own icon. Later frames that still show it hidden
// don't prolong it.
constexpr std::uint64_t holds_for_ms = 2000;

// The icon of a living player who is known for sure
struct FreshIcon {
    // Refers into the evidence, so an icon must not outlive the check that collected it.
    const Json& entry;
    std::string champion;
    std::optional<MapPoint> at;
};

// The minimap may lie on any monitor, so its edges may be negative.
std::optional<PixelBox> minimap_of(const Json& box) {
    const auto edges = box.items();
    if (edges.size() != 4 || !std::ranges::all_of(edges, &Json::is_number)) return {};
    const PixelBox minimap{*edges[0].as_f64(), *edges[1].as_f64(), *edges[2].as_f64(), *edges[3].as_f64()};
    // A box without width or height is refused, since no icon could be placed in it.
    return minimap.width() > 0 && minimap.height() > 0 ? std::optional(minimap) : std::nullopt;
}

// One look at one frame. Each step either goes on, or ends it with what is still known.
class OcclusionCheck {
public:
    OcclusionCheck(SelfOcclusionMemory& memory, const LiveMatch& match, const Json& evidence, std::uint64_t now_ms)
        : memory_(memory), match_(match), evidence_(evidence), now_ms_(now_ms) {}

    Json run(std::string_view game_key) {
        const auto frame = evidence::fresh_evidence_frame(evidence_, now_ms_);
        const LivePlayer* self = match_.me();
        // A player whose death is unknown is treated like a dead one, because only a living player
        // has an icon to hide. A clock that went back also clears everything, as ages could no
        // longer be trusted.
        if (!frame || game_key.empty() || now_ms_ < memory_.last_now_ms || !self || self->dead != false)
            return forget_all();
        // Must come before the frame is taken, or it would be compared with the last frame of
        // another match or player.
        begin_for(game_key, self->id);
        const auto minimap = minimap_of(evidence_["minimap"]["box"]);
        // Only the anchor goes here. The match and the order of frames stay valid, so a later
        // frame can set a new anchor.
        if (!minimap || self->champion.empty()) return forget_anchor();
        minimap_ = *minimap;
        if (!take_frame(*frame)) return forget_all();

        const Json& entries = evidence_["minimap_positions"];
        if (!entries.is_array()) return forget_anchor();
        const auto icons = fresh_icons(entries);
        const FreshIcon* own = nullptr;
        for (const FreshIcon& icon : icons) {
            if (!self->is_champion(icon.champion)) continue;
            // With two icons of the player's champion it is unclear which one is theirs, so
            // neither can serve as an anchor.
            if (own) return forget_anchor();
            own = &icon;
        }
        const auto own_box = own ? occlusion_icon_box(own->entry, minimap_) : std::nullopt;
        // The player is visible, so there is nothing to estimate. The sighting only renews the
        // anchor, or drops it when it contradicts the known one.
        if (own && own->at && own_box) {
            if (!take_sighting(*own, *own_box, *self)) memory_.anchor.reset();
            return {};
        }
        if (!memory_.anchor) return {};
        // Getting here with an own icon means that its place or its box is missing. It still
        // counts as hidden if its box lies on the anchor; an icon without a box, or with one
        // elsewhere, ends the estimate.
        const bool is_hidden = !own || (own_box && box_covers(memory_.anchor->icon_box, *own_box));
        Json hidden = is_hidden ? occlusion(icons, *self) : Json();
        // A failed estimate drops the anchor too, so it can't come back in a later frame without a
        // new sighting.
        return hidden.is_null() ? forget_anchor() : hidden;
    }

private:
    Json forget_all() {
        memory_ = {};
        return {};
    }
    Json forget_anchor() {
        memory_.anchor.reset();
        return {};
    }

    // Unlike the frame check, this keeps the memory when nothing changed, so an anchor survives
    // from one call to the next.
    void begin_for(std::string_view game_key, const std::string& player_id) {
        if (memory_.game_key == game_key && memory_.player_id == player_id) return;
        memory_ = {};
        memory_.game_key = game_key;
        memory_.player_id = player_id;
    }

    // False for a frame out of its turn.
    bool take_frame(const evidence::EvidenceFrame& frame) {
        const std::uint64_t last = memory_.last_evidence_observed_at_ms;
        const bool is_same = frame.id == memory_.last_evidence_frame_id;
        // The same frame may be looked at again, but only with the same time. After frame A at
        // 5000, A at 5000 and B at 5000 pass, while B at 4900 and A at 5100 don't.
        if (frame.observed_at_ms < last || (is_same && frame.observed_at_ms != last)) return false;
        frame_ = frame;
        memory_.last_evidence_frame_id = frame.id;
        memory_.last_evidence_observed_at_ms = frame.observed_at_ms;
        return true;
    }

    std::vector<FreshIcon> fresh_icons(const Json& entries) const {
        std::vector<FreshIcon> icons;
        // An icon counts only if its champion is a living player of a known team and its own team
        // label agrees with the roster. Estimated entries are left out, so an estimate can't
        // become the anchor or the occluder of the next one.
        for (const Json& entry : entries.items()) {
            std::string champion = icon_champion_key(entry);
            const LivePlayer* player = match_.player(champion);
            if (player && player->dead == false && player->team != Team::unknown &&
                evidence::is_bound_to_roster(entry) && entry["estimated"].as_bool() != true &&
                entry["team"].as_text() == (match_.is_ally(*player) ? "ally" : "enemy") &&
                evidence::evidence_entry_is_fresh(entry, frame_, now_ms_))
                icons.push_back({entry, std::move(champion), evidence::entry_minimap_point(entry)});
        }
        return icons;
    }

    // Nothing for what can't be: an icon that was seen after its frame.
    std::optional<std::uint64_t> observed_at(const Json& entry) const {
        const Json* time = first_member(entry, {"observedAtMs", "observed_at_ms"});
        // The frame's time stands in only when the entry has no time of its own. A time that is
        // there but unreadable gives nothing.
        const auto observed = time ? time->as_u64() : frame_.observed_at_ms;
        return observed && *observed <= frame_.observed_at_ms ? observed : std::nullopt;
    }

    // An icon can shorten the frame's life span but not extend it: with 1500 ms for the frame, 600
    // stays 600 and 4000 becomes 1500. An unreadable value falls back to the frame's.
    std::uint64_t life_span(const Json& entry) const {
        const Json* own = first_member(entry, {"freshForMs", "fresh_for_ms"});
        return own ? std::min(own->as_u64().value_or(frame_.fresh_for_ms), frame_.fresh_for_ms) : frame_.fresh_for_ms;
    }

    // False when it contradicts the one before.
    bool take_sighting(const FreshIcon& own, const PixelBox& box, const LivePlayer& self) {
        const auto observed = observed_at(own.entry);
        const auto& known = memory_.anchor;
        // An anchor newer than this sighting means that the reading goes back in time, and the
        // caller then drops the anchor.
        if (!observed || (known && known->observed_at_ms > *observed)) return false;
        const Json* named = first_member(own.entry, {"sourceFrameId", "source_frame_id"});
        const std::string_view frame = named ? named->as_text().value_or(frame_.id) : frame_.id;
        // Another look at the anchor's own frame changes nothing and still returns true. Only a
        // different and later frame replaces the anchor, so rereading can't renew its age.
        if (!known || (known->frame_id != frame && known->observed_at_ms < *observed))
            memory_.anchor = {.icon_box = box,
                              .minimap_box = evidence_["minimap"]["box"],
                              .observed_at_ms = *observed,
                              .at = *own.at,
                              .confidence = own.entry["confidence"].as_f64().value_or(0),
                              .frame_id = std::string(frame),
                              .champion = self.champion};
        return true;
    }

    // The one icon on the place where the player's was
    const FreshIcon* occluder(const std::vector<FreshIcon>& icons, const LivePlayer& self) const {
        const FreshIcon* found = nullptr;
        for (const FreshIcon& icon : icons) {
            const auto box = occlusion_icon_box(icon.entry, minimap_);
            // Counts the icons of the same champion that have a place. A champion shown at two
            // places is unreliable, so neither of its icons can be the occluder.
            const auto is_same = [&](const FreshIcon& other) { return other.at && other.champion == icon.champion; };
            if (self.is_champion(icon.champion) || !icon.at || std::ranges::count_if(icons, is_same) != 1 || !box ||
                !box_covers(memory_.anchor->icon_box, *box))
                continue;
            // Two icons over the anchor leave open which one hides the player, so there is no
            // answer.
            if (found) return nullptr;
            found = &icon;
        }
        return found;
    }

    Json occlusion(const std::vector<FreshIcon>& icons, const LivePlayer& self) const {
        // Needs an anchor, which run has checked before.
        const SelfIconAnchor& anchor = *memory_.anchor;
        // If the minimap moved or was resized, the anchor's pixels no longer mean the same place.
        // The frame must also differ from the anchor's, since that one showed the player in plain
        // sight.
        if (evidence_["minimap"]["box"] != anchor.minimap_box || frame_.observed_at_ms < anchor.observed_at_ms ||
            frame_.id == anchor.frame_id || ms_since(anchor.observed_at_ms, now_ms_) >= holds_for_ms)
            return {};
        const FreshIcon* above = occluder(icons, self);
        const auto above_observed = above ? observed_at(above->entry) : std::nullopt;
        if (!above_observed) return {};

        // The estimate lasts only as long as its shortest-lived source. With the anchor seen at
        // 10,000, a frame at 10,800 that is fresh for 1500 and an occluder seen at 10,700 with
        // 1000, the ends are 12,000, 12,300 and 11,700, so it expires at 11,700.
        const std::uint64_t expires =
            std::min({anchor.observed_at_ms + holds_for_ms, frame_.observed_at_ms + frame_.fresh_for_ms,
                      *above_observed + life_span(above->entry)});
        if (now_ms_ >= expires) return {};
        return Json::object(
            {{"schemaVersion", "self_icon_occlusion_v1"},
             {"estimated", true},
             {"subject", "self"},
             {"champion", anchor.champion},
             {"point", Json::object({{"x", anchor.at.x}, {"y", anchor.at.y}, {"coordinateSpace", "lol_map_0_14820"}})},
             {"lastObservedAtMs", anchor.observed_at_ms},
             {"lastObservedFrameId", anchor.frame_id},
             {"originalConfidence", anchor.confidence},
             {"currentObservedAtMs", frame_.observed_at_ms},
             {"currentSourceFrameId", frame_.id},
             {"expiresAtMs", expires},
             {"occluderChampion", player_champion_name(above->entry)},
             {"method", "fresh_portrait_overlap"},
             {"taskProgressEligible", false}});
    }

    SelfOcclusionMemory& memory_;
    const LiveMatch& match_;
    const Json& evidence_;
    const std::uint64_t now_ms_;
    // Filled by run before icons are collected or boxes compared; the helpers rely on that order,
    // as they do for the frame below.
    PixelBox minimap_;
    evidence::EvidenceFrame frame_;
};

}

Json evaluate_status_occlusion(SelfOcclusionMemory& memory, const LiveMatch& match, const Json& visual_evidence,
                               std::string_view game_key, std::uint64_t now_ms) {
    Json hidden = OcclusionCheck(memory, match, visual_evidence, now_ms).run(game_key);
    // Set after the run, which compares the new time with the previous one and may clear the whole
    // memory. Set earlier, it would hide a clock that went back.
    memory.last_now_ms = now_ms;
    return hidden;
}

}
