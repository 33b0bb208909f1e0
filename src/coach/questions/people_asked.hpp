#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

// Of whom a question speaks, by the match's facts; their players, and null for nobody
namespace tarnivel::coach {

const Json* himself(const Json& facts);
Json own_id(const Json& facts);
const Json* player_in_role(const Json& role, std::string_view side, const Json& facts);  // but for himself
// The player's own team has him where nothing else is said: "adc keeps dying".
const Json* friend_in_role(const Json& role, const Json& facts);
const Json* counterpart_of(const Json& player, const Json& facts);

// All but himself whom he names by their champions or as "our jungler", or by "jungler" as well
enum class NamedBy { side_and_role, role };
std::vector<const Json*> players_named(const Said& said, NamedBy by = NamedBy::side_and_role);

// Those about whom he asks, in the order in which he names them, himself as well: "who is better late, me or Jinx?"
struct PeopleAsked {
    std::vector<const Json*> named;
    bool is_about_team = false, has_things = false;  // "do we have enough CC?", "does Jhin's arrow stun?"
    bool is_against_team = false;                    // "can Malphite engage on us?"
    bool is_asked = false;                           // "does Jhin …?", and not "Jhin hooked me, how come?"
    bool has_own_name = false;                       // he names himself by his champion
    bool has_own_part = false;                       // "out of my stun", and not "can Maokai root me?"
};
PeopleAsked people_asked_about(const Said& said);
// Whether he asks what somebody has, and not how one's abilities work on another: "can Gangplank get out of my stun?"
bool asks_about_them(const Said& said);

std::string_view lane_named(const QuestionWords& said);  // where he names a single one
std::vector<const Json*> players_of(std::string_view lane, std::string_view side, const Json& facts);
// "Their bot lane", "我们下路": who plays there. Nobody where he names somebody by his champion.
std::vector<const Json*> players_of_lane_named(const Said& said);

const Json* own_friend(const Said& said);          // "our jungler", "我家打野"
const Json* friend_awaited(const Said& said);      // "wait for our Kayle"
const Json* friend_accompanied(const Said& said);  // "跟着尼菈"
// "Rumble's ult", "Lee's combo", and not what hits him: "my R on Rumble"
struct EnemysAbility {
    const Json* enemy = nullptr;  // none where no enemy's is named
    bool is_whole_combo = false;
};
EnemysAbility enemys_ability(const Said& said);
// "Can Lee come bot?", "瞎子能来吗"; none where it is he himself who would go
const Json* friend_who_comes(const Said& said);

void set_players(Json& plan, const std::vector<const Json*>& players);
// Whether there are any. Who is stronger, and when, can be asked of two; what somebody has is asked of the first, "can
// Rell peel for Corki?", and who asks who has it wants to hear of all.
bool add_people(Json& plan, const Said& said);

}
