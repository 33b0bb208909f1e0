#pragma once
#include <memory>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

// Minisign signatures: Ed25519 over the bytes themselves (legacy) or over their BLAKE2b-512 hash.
namespace tarnivel::updates {

struct MinisignKey {
    std::string id;
    std::string key;
};

struct MinisignSignature {
    bool prehashed = false;
    std::string key_id;
    std::string signature;
    std::string trusted_comment;
    std::string global_signature;  // covers the signature and the trusted comment
};

Result<MinisignKey> decode_minisign_key_line(std::string_view line);
Result<MinisignKey> decode_minisign_key_file(std::string_view text);  // an untrusted comment, then the key line
Result<MinisignSignature> decode_minisign_signature(std::string_view text);

// Takes both modes. The key's id, the signature and the global signature must all hold.
Result<> verify_minisign(const MinisignKey& key, const MinisignSignature& signature, std::string_view data);

// For what comes in pieces; only prehashed signatures can be checked that way.
class MinisignStream {
public:
    static Result<MinisignStream> start(const MinisignKey& key, const MinisignSignature& signature);
    MinisignStream(MinisignStream&&) noexcept;
    ~MinisignStream();
    void add(std::string_view data);
    Result<> finish();

private:
    struct State;
    explicit MinisignStream(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

}
