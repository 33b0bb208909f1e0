#pragma once
#include <filesystem>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "support/surroundings.hpp"

// What the program learns from: known questions, and the words that mean the same
namespace tarnivel {

inline std::vector<std::filesystem::path> example_files() {
    const auto folder = test::source_folder() / "resources/sources/questions";
    return {folder / "chinese.txt", folder / "english.txt"};
}

inline std::string digest_of_examples() {
    Hasher all(Digest::sha256);
    for (const auto& file : example_files()) all.add(read_file(file).value());
    for (const char* words : {"questions.json", "names.json"})
        all.add(read_file(test::source_folder() / "resources/service" / words).value());
    return to_hex(all.finish());
}

}
