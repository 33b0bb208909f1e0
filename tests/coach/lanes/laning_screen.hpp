/*
 * Adds to the match a usable minimap frame with the player's own icon and health, and builds the
 * status evidence from it.
 */
#pragma once
#include "coach/lanes/laning_match.hpp"
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// The same match with a fresh frame of the screen
struct Screen : LaningMatch {
    explicit Screen(std::string_view own_role = "TOP") : LaningMatch(own_role) {
        visual = parsed(R"({"availability": {"usable": true}, "sourceFrameId": "f1", "minimap_positions": []})");
        // Taken once, after the base has set its clock: the frame grows older with set_time unless
        // a test renews it.
        visual.set("observedAtMs", now);
        // The first icon to be pushed, so item 0 is the player.
        place("ORDER", role, {3000, 9000});
        snapshot.member("activePlayer")
            .set("championStats", parsed(R"({"currentHealth": 80, "maxHealth": 100, "resourceType": "MANA",
                                             "resourceValue": 29, "resourceMax": 100, "attackRange": 125})"));
    }
    Json& place(std::string_view team, std::string_view of_role, MapPoint at) {
        // The region is top whatever the role or the point, so a test that needs another has to
        // set it.
        Json icon = parsed(R"({"confidence": 0.9, "bindingAuthority": "official_roster_unique_token",
                               "lane_region": "top"})");
        icon.set("championName", fmt::format("{}{}", team, of_role));
        icon.set("team", team == "ORDER" ? "ally" : "enemy");
        icon.set("role", of_role);
        icon.set("game_coord", Json::object({{"x", at.x}, {"y", at.y}}));
        return visual.member("minimap_positions").push(std::move(icon));
    }
    std::optional<TopStatusEvidence> build() {
        const TickView seen = tick();
        return build_top_status_evidence({seen, visual, tracking, objective});
    }

    Json visual, tracking;
    std::string_view objective;
};

}
