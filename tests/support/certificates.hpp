#pragma once
#include <memory>
#include <string>

namespace tarnivel::test {

// A certificate for localhost, 127.0.0.1, the program's backends and Google's that is its own authority, and its key;
// both PEM.
struct Certificate {
    std::string certificate;
    std::string key;
};
const Certificate& local_certificate();

// An authority like that of the game's maker: of X.509's first version and signed with SHA-1.
class OldAuthority {
public:
    OldAuthority();
    ~OldAuthority();
    const std::string& certificate() const;  // PEM

    enum class Signature { sha1, sha256 };
    // The other names are like "DNS:localhost,IP:127.0.0.1"; null for none.
    Certificate issue(const char* name, const char* other_names, Signature signature) const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

}
