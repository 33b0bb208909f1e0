#pragma once
#include <string_view>

// What happens in the made-up matches. Players are T, J, M, A and S, with 1 in the blue team and 2 in the red one.
//
//   2:50 kill J2 T1 +T2 @top_blue     who is killed by whom, with whose help, and where; "turret" kills too
//   6:05 dragon J2 +S2 fire           also grubs (one of three), herald and baron
//   12:52 tower A1 red bot outer      its owner, lane and tier; inhibitor takes no tier
//   15:10 at J1 @baron_pit            where he is, when no other event tells it
namespace tarnivel::test {

struct MatchStory {
    std::string_view name;
    int game_id;
    const char* champions[10];
    bool blue_wins;
    std::string_view events;
    std::string_view mode = "CLASSIC";  // "ARAM" and "KIWI" are played on the Howling Abyss

    bool is_on_abyss() const { return mode != "CLASSIC"; }
};

// Five a side in one lane: who gets ahead is thrown back before the inhibitor, and wins in the end.
inline constexpr std::string_view story_of_abyss = R"(
1:42 kill M2 S1 +J2 @mid_river
2:05 kill T1 J2 +M1 @mid_river
2:31 kill A1 M2 +S1 @mid_red
2:36 kill M1 S2 +A1 @mid_red
3:24 kill A2 M1 +S2 @mid_river
3:50 kill T2 J1 +A2 @mid_blue
4:22 kill M1 A2 +T1 @mid_river
4:29 kill M1 T2 +J1 @mid_river
5:02 kill M1 J2 +S1 @mid_red
5:20 tower A1 red mid outer
6:02 kill M2 A1 +J2 @mid_red
6:08 kill A2 T1 +S2 @mid_red
6:40 kill M1 M2 +S1 @mid_red
7:15 kill J1 A2 +M1 @mid_red
7:52 kill M1 S2 +A1 @mid_red
8:00 kill A1 T2 +M1 @mid_red
8:41 kill J2 S1 +M2 @mid_red
8:49 kill M2 J1 +A2 @mid_red
8:56 kill A2 M1 +T2 @mid_red
9:40 kill A2 A1 +S2 @mid_river
9:58 tower A2 blue mid outer
10:45 kill M1 M2 +T1 @mid_river
10:52 kill M1 J2 +S1 @mid_river
10:58 kill A1 A2 +M1 @mid_river
11:30 tower A1 red mid inner
12:20 kill M2 T1 +T2 @mid_red
12:28 kill M1 T2 +S1 @mid_red
13:10 kill J1 S2 +M1 @mid_red
13:16 kill M1 M2 +A1 @mid_red
13:22 kill A1 A2 +J1 @mid_red
13:44 inhibitor A1 red mid
14:40 kill M1 J2 +T1 @mid_red
14:48 kill A1 T2 +S1 @mid_red
15:10 tower M1 red mid nexus
15:30 end
)";

inline constexpr MatchStory match_stories[] = {
    // Blue is beaten in the lanes, keeps the red team from its soul, and comes back.
    {"comeback",
     7101,
     {"Ornn", "LeeSin", "Ahri", "Jinx", "Thresh", "Darius", "Vi", "Syndra", "Caitlyn", "Nautilus"},
     true,
     R"(
2:52 kill T2 T1 +J2 @top_blue
3:38 kill M1 M2 +J1 @mid_red
4:35 at J2 @dragon_river
5:08 kill A2 S1 +S2 @bot_lane
5:52 dragon J2 +S2 fire
6:41 kill T2 T1 +J2 @top_blue
6:47 kill J1 J2 @top_blue
6:54 kill J1 T2 @top_lane
7:56 kill M2 A1 +A2 +S2 @bot_blue
8:02 kill A2 S1 +M2 @bot_blue
8:31 grubs J1 +M1
8:37 grubs J1 +M1
8:43 grubs J1 +M1
8:50 plate A2 blue bot
9:31 kill J2 J1 +M2 @blue_buff
10:52 at J1 @mid_river
10:57 kill M2 J1 @mid_red
11:24 dragon J2 +S2 water
12:24 kill A1 A2 +S1 +J1 @bot_red
12:31 kill J1 S2 +A1 @bot_red
12:55 tower A1 red bot outer
13:42 tower T2 blue top outer
14:20 kill T2 T1 @top_inner_blue
15:33 kill J2 M1 +T2 @baron_river
15:54 herald J2 +T2
16:46 kill A2 S1 +M2 @dragon_river
16:52 kill M2 A1 +S2 @dragon_river
17:12 dragon J2 +A2 +S2 earth
17:44 tower J2 blue mid outer
18:52 kill J1 M2 +S1 +M1 @mid_river
19:18 tower M1 red mid outer
20:38 kill T2 T1 @top_inner_blue
20:58 tower T2 blue top inner
21:56 kill A1 J2 +S1 @dragon_river
22:03 kill A1 S2 +M1 +S1 @dragon_pit
22:09 kill T2 S1 @dragon_river
22:12 kill M1 A2 +A1 @dragon_river
22:24 dragon J1 +A1 air
22:58 baron J1 +A1 +M1 +T1
23:58 tower A1 red mid inner
24:16 tower T1 red top outer
24:52 kill M1 T2 +J1 @top_inner_red
25:06 tower A1 red bot inner
25:48 kill M2 A1 +J2 @mid_river
26:14 kill J2 S1 +S2 @dragon_river
27:38 kill A1 S2 +T1 @dragon_pit
27:46 dragon J2 fire
27:52 kill M1 J2 +A1 @dragon_pit
27:58 kill A1 M2 +S1 +J1 @dragon_river
28:04 kill J1 T2 +M1 @dragon_river
28:09 kill T1 A2 +A1 @mid_river
28:59 tower A1 red mid base
29:09 inhibitor A1 red mid
29:44 baron J1 +S1 +M1
30:36 kill A1 T2 +S1 @red_base
30:44 kill M1 S2 +J1 @red_base
30:51 kill A1 M2 +T1 @red_base
31:02 tower A1 red mid nexus
31:09 tower M1 red mid nexus
31:20 end
)"},
    // Blue wins its lanes, gives away what is free, dies before the second Baron, and loses.
    {"thrown",
     7102,
     {"Camille", "Elise", "Yasuo", "Ezreal", "Leona", "Jax", "Nunu", "Orianna", "Kaisa", "Lulu"},
     false,
     R"(
2:48 at J1 @bot_river
2:55 kill A1 S2 +J1 +S1 @bot_red
4:12 kill J1 J2 +M1 @red_raptors
5:26 kill A1 A2 +S1 @bot_lane
5:31 kill S1 S2 +A1 @bot_lane
6:20 dragon J2 water
7:05 kill T2 T1 @top_lane
7:48 kill M1 M2 +J1 @mid_red
8:18 kill J2 T1 +T2 @top_blue
8:24 grubs J2 +T2
8:30 grubs J2 +T2
8:36 grubs J2 +T2
9:22 kill J1 A2 +A1 +S1 @bot_red
9:50 tower A1 red bot outer
11:33 dragon J1 +A1 hextech
12:08 kill T1 T2 +J1 @top_red
12:20 kill M2 M1 +J2 @mid_blue
13:02 kill A2 S1 +S2 @mid_river
13:50 tower T1 red top outer
14:36 kill J2 J1 +M2 @red_buff
15:22 herald J2 +M2
15:58 tower J2 blue mid outer
16:44 kill M1 S2 +J1 @dragon_river
16:51 dragon J1 +M1 +S1 chemtech
17:40 kill A2 T1 +J2 @bot_inner_blue
18:35 tower A2 blue bot outer
19:24 kill S1 M2 +A1 +M1 @mid_red
19:46 tower A1 red mid outer
20:41 kill T2 A1 +J2 @baron_river
20:47 kill J2 J1 +T2 @baron_river
20:53 kill M1 T2 +S1 @baron_river
21:25 baron J2 +M2 +A2 +S2
22:08 dragon J1 +S1 fire
22:50 tower A2 blue mid inner
23:21 tower J2 blue top outer
24:02 kill A1 J2 +M1 @mid_inner_blue
24:09 kill M1 A2 +S1 @mid_inner_blue
24:15 kill J1 S2 +A1 @mid_inner_blue
25:12 tower M1 red mid inner
26:07 kill T2 T1 @top_inner_blue
26:40 tower T2 blue top inner
27:02 kill M2 M1 +J2 @baron_river
27:08 kill A2 S1 +S2 @baron_river
27:31 dragon J1 +A1 fire
27:58 baron J2 +A2 +T2
29:00 kill A2 J1 +S2 @mid_base_blue
29:07 tower A2 blue mid base
29:16 inhibitor A2 blue mid
29:24 tower T2 blue bot inner
30:22 kill A1 S2 +S1 @mid_base_blue
31:03 kill J2 A1 +T2 @blue_base
31:09 kill A2 S1 +M2 @blue_base
31:14 kill M2 M1 +A2 @blue_base
31:19 kill A2 T1 +J2 @blue_base
31:40 tower A2 blue mid nexus
31:48 tower T2 blue mid nexus
32:01 end
)"},
    {"abyss",
     7103,
     {"Garen", "Camille", "Orianna", "Ezreal", "Lulu", "Darius", "LeeSin", "Syndra", "Jinx", "Nautilus"},
     true,
     story_of_abyss,
     "ARAM"},
    {"mayhem",
     7104,
     {"Garen", "Camille", "Orianna", "Ezreal", "Lulu", "Darius", "LeeSin", "Syndra", "Jinx", "Nautilus"},
     true,
     story_of_abyss,
     "KIWI"},
};

// A short one for who watches the program at work: the red team gives up. The player is M1.
inline constexpr MatchStory watched_story{
    "watched",
    7001,
    {"Garen", "Vi", "Ahri", "Jinx", "Thresh", "Darius", "LeeSin", "Syndra", "Caitlyn", "Nautilus"},
    true,
    R"(
2:48 at J2 @top_blue
2:55 kill J2 T1 +T2 @top_blue
3:44 kill M1 M2 +J1 @mid_red
4:40 at J2 @mid_river
5:34 dragon J2 +S2 fire
6:28 kill J2 M1 +M2 @mid_blue
7:36 kill A1 A2 +S1 @bot_lane
8:14 grubs J1 +T1
8:20 grubs J1 +T1
8:26 grubs J1 +T1
9:18 kill J1 J2 +M1 @red_raptors
9:52 at M2 @bot_river
10:41 dragon J1 +M1 +S1 water
11:22 kill M1 M2 @mid_red
11:58 tower M1 red mid outer
12:46 kill T2 T1 +J2 @top_inner_blue
13:22 kill M1 J2 +J1 @mid_river
13:50 kill A1 S2 +S1 @bot_red
13:56 kill M1 A2 +A1 @bot_red
14:30 tower A1 red bot outer
15:04 end
)"};

}
