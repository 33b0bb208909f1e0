#pragma once
#include "platform/system/desktop_session.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/companion/game_presence.hpp"

namespace tarnivel::companion {

ProcessNameTest names_of_games(const GameCatalog& catalog);  // which outlives it

// One that isn't told counts as one that the player sits at.
DesktopSession desktop_session(const std::optional<DesktopSessionStatus>& status);

// What the companion's presence is read from: the machine, or what a test says. From any thread; what can't be read is
// left out.
class PresenceSight {
public:
    virtual ~PresenceSight() = default;
    virtual std::vector<CompanionGameProcessSnapshot> processes(const GameCatalog& catalog) const;
    virtual PresenceObservation observe(const GameCatalog& catalog) const;
};

}
