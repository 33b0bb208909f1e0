#pragma once
#include <optional>
#include <span>
#include <string_view>

// Which row of the status texts says why an action has to wait: the gates that don't hold, or of which nothing is
// known, decide. All keys that are returned last for ever.
namespace tarnivel::coach {

using GateNames = std::span<const std::string_view>;

// Of the base key's variants; empty when it has none.
std::string_view recall_variant_key(std::string_view base_key, GateNames blocked, GateNames missing);
std::string_view readiness_variant_key(std::string_view base_key, GateNames blocked, GateNames missing);

struct TradeCopyKey {
    std::string_view gate;  // the one that weighs most
    std::string_view key;
};
// For a short trade
std::optional<TradeCopyKey> trade_copy_key(GateNames blocked, GateNames missing);

}
