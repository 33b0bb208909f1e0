#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>

namespace tarnivel::coach {

// What the moments that a coach points out are told from. Of one match; times are game seconds unless they say
// otherwise.
struct TeachingMemory {
    struct WaveSample {
        std::uint64_t at_ms = 0;
        double meet = 0;  // how far up the lane the minions meet
    };
    std::map<std::string, std::deque<WaveSample>, std::less<>> waves;  // by lane, oldest first

    struct Home {
        bool is_inside = false;
        double seen_at = 0;
    };
    std::optional<Home> home;
    std::optional<double> left_home_at;

    struct Item {
        std::int64_t id = 0, price = 0;
        std::uint64_t count = 0;
        std::string name;
    };
    struct Inventory {
        std::string owner;
        std::map<std::int64_t, Item> items;
        double seen_at = 0;
    };
    std::optional<Inventory> opponent;
    std::optional<Item> new_item;
    double new_item_at = 0;
};

}
