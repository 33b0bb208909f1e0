/*
 * Checks which boxes can be an icon on the minimap, by their size and place, and when one box
 * covers enough of another to hide it.
 */
#include "coach/facts/minimap_icons.hpp"
#include <gtest/gtest.h>
#include "coach/facts/minimap_scene.hpp"

namespace tarnivel::coach {

TEST(MinimapIcons, HaveTheSizeOfAnIcon) {
    struct Case {
        double minimap, x, side;
        bool is_plausible, has_box;
    };
    // On 200 pixels a side of 6 to 28 passes, and the box may touch the edge (190 + 10) but not
    // cross it. On 20 pixels, 6 and 7 still give a box without being plausible.
    const Case cases[] = {{200, 100, 5, false, false},  {200, 100, 6, true, true},  {200, 100, 28, true, true},
                          {200, 100, 29, false, false}, {200, 190, 10, true, true}, {200, 191, 10, false, false},
                          {20, 5, 6, false, true},      {20, 5, 7, false, true},    {20, 5, 8, false, false}};
    for (const auto& [minimap, x, side, is_plausible, has_box] : cases) {
        Json icon = minimap_icon("Ahri", "ally", 100);
        icon.set("bbox_minimap", Json::array({x, 5, x + side, 5 + side}));
        const evidence::PixelBox box{0, 0, minimap, minimap};
        EXPECT_EQ(presence_icon_plausible(icon, box), is_plausible) << minimap << " " << side;
        EXPECT_EQ(occlusion_icon_box(icon, box).has_value(), has_box) << minimap << " " << side;
    }
}

TEST(MinimapIcons, HideWhatLiesUnderThem) {
    const evidence::PixelBox hidden{10, 10, 20, 20};
    // The overlap is 5 by 5 here, 4 by 5 in the next line.
    EXPECT_TRUE(box_covers(hidden, {15, 15, 25, 25}));
    EXPECT_FALSE(box_covers(hidden, {16, 15, 26, 25}));
    EXPECT_FALSE(box_covers(hidden, {14, 14, 16, 16})) << "too small";
}

}
