/*
 * Joins the chain from the outermost context to the cause: "reading settings: file is locked".
 */
#include "base/core/result.hpp"

namespace tarnivel {

std::string Error::text() const {
    std::string text = chain_.front();
    for (std::size_t i = 1; i < chain_.size(); ++i) text.append(": ").append(chain_[i]);
    return text;
}

}
