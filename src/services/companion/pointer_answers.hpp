#pragma once
#include "services/companion/pointer_policy.hpp"
#include "services/companion/runtime_store.hpp"

// What pages ask of the figure's window as far as it concerns the mouse. Answers are those that pages get, but for what
// PointerPolicy adds to all.
namespace tarnivel::companion {

struct AnchorPointer {
    CompanionDesktop& desktop;
    PointerPolicy& policy;
    RuntimeStore& store;

    Json state() const;
    struct Wish {
        bool click_through = false, region_hit_test = false;
    };
    Result<Json> set_policy(Wish wish) const;  // neither: the whole window takes the mouse
    Result<Json> update_regions(const Json& payload) const;

    Result<Json> start_drag() const;
    Result<Json> move_by(double x, double y) const;  // in pixels of the screen
};

}
