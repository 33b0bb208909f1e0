#include "coach/facts/monster_kills.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr int soul = 4;  // so many dragons of one team

}

void MonsterKills::add(const Json& event, double time, std::string_view killers) {
    const std::string_view name = text_of(event["EventName"]);
    if (name == "BaronKill") baron = std::max(baron.value_or(0), time);
    grubs += one_of(name, {"HordeKill", "VoidgrubKill", "VoidMonsterKill"});
    herald |= one_of(name, {"HeraldKill", "RiftHeraldKill"});
    if (name != "DragonKill") return;
    dragon = std::max(dragon.value_or(0), time);
    if (ascii_equal(text_of(event["DragonType"]), "elder"))
        elder = true;
    else
        ++(killers == "ORDER" ? dragons_of_order : killers == "CHAOS" ? dragons_of_chaos : dragons_of_nobody);
}

bool MonsterKills::brings_elder() const { return elder || std::max(dragons_of_order, dragons_of_chaos) >= soul; }

bool MonsterKills::may_bring_elder() const {
    return !brings_elder() && dragons_of_nobody > 0 &&
           std::max(dragons_of_order, dragons_of_chaos) + dragons_of_nobody >= soul;
}

double MonsterKills::next_dragon() const { return dragon ? *dragon + (brings_elder() ? 360 : 300) : 300; }

}
