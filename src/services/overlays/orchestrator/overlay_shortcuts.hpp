#pragma once
#include "services/bridge/service_context.hpp"

// What the player's shortcuts do to the overlays.
namespace tarnivel::overlays {

// Hides what he sees, or shows what he has hidden. In a match on Summoner's Rift the main overlay is folded first.
void toggle_overlays(const bridge::ServiceContext& context);

// Until the player shows the window again, or the next scene begins: a draft, a match or its end.
void hide_by_hand(const bridge::ServiceContext& context, std::string_view label, bool hidden);

void toggle_mouse_mode(const bridge::ServiceContext& context);  // whether the main overlay takes clicks before a match

// Looks at the offered augments of a Mayhem match once more; in any other mode the pages refresh what they show.
void refresh_overlays(const bridge::ServiceContext& context);

void confirm_mayhem_choice(const bridge::ServiceContext& context, int slot);  // 0 is the left one

// The game shows its scoreboard while the key is held.
void hold_scoreboard(const bridge::ServiceContext& context, bool held);

}
