#pragma once
#include <algorithm>
#include <cmath>

namespace tarnivel::installer {

// Comes to rest as fast as it can without swinging: at 1 while it opens, else at 0.
struct Spring {
    double position = 0;
    double velocity = 0;  // a second
    bool opens = false;

    double goal() const { return opens ? 1 : 0; }
    bool is_settled() const { return std::abs(position - goal()) < 0.005 && std::abs(velocity) < 0.15; }

    void step(double seconds) {
        const double strength = opens ? 39 : 47;
        const double distance = position - goal(), pull = velocity + strength * distance;
        const double rest = std::exp(-strength * seconds);
        const double next = goal() + (distance + pull * seconds) * rest;
        position = std::clamp(next, 0.0, 1.0);
        velocity = position == next ? (velocity - strength * pull * seconds) * rest : 0;
    }
    void settle() {
        position = goal();
        velocity = 0;
    }
};

}
