#pragma once
#include <string>
#include <string_view>

// Outside a match nobody knows on which side "Brand" will be, or in which role. The player isn't asked where it is
// likely enough: the preview says whom the reminder is about.
namespace tarnivel::coach {

struct WhatHeSaid {
    std::string_view sentence;  // "group with him" is about a friend
    std::string_view wanted;    // of it, what he wants to hear then
};
std::string phrase_of_likely_player(std::string_view phrase, const WhatHeSaid& said);

// "对面辅助已经20秒没露头" is about whoever plays support. Where he named a champion, as in
// "对面「芮尔」已经20秒没露头", the match must have him, too: "敌方阵容有芮尔". Else empty.
std::string phrase_of_lost_champion(std::string_view said, std::string_view meant);

}
