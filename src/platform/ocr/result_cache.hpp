#pragma once
#include <algorithm>
#include <list>
#include <optional>
#include "platform/capture/frame.hpp"

namespace tarnivel {

// What was found in the last pictures: the same picture again costs one comparison.
template <class T>
class ResultCache {
public:
    ResultCache(std::size_t most_entries, std::size_t most_bytes)
        : most_entries_(most_entries), most_bytes_(most_bytes) {}

    std::optional<T> find(const BgrFrame& picture) {
        const auto entry = std::ranges::find(entries_, picture, &Entry::picture);
        if (entry == entries_.end()) return {};
        entries_.splice(entries_.begin(), entries_, entry);
        return entry->value;
    }

    void insert(const BgrFrame& picture, const T& value) {
        const std::size_t size = picture.pixels.size();
        if (size > most_bytes_) return;
        while (entries_.size() >= most_entries_ || bytes_ + size > most_bytes_) {
            bytes_ -= entries_.back().picture.pixels.size();
            entries_.pop_back();
        }
        bytes_ += size;
        entries_.push_front({picture, value});
    }

    void clear() {
        entries_.clear();
        bytes_ = 0;
    }

private:
    struct Entry {
        BgrFrame picture;
        T value;
    };
    const std::size_t most_entries_, most_bytes_;
    std::list<Entry> entries_;  // the one used last comes first
    std::size_t bytes_ = 0;
};

}
