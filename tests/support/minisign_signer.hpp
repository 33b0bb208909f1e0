#pragma once
#include <string>
#include <string_view>

namespace tarnivel::test {

// Signs as the makers do, with a key made for the test.
class MinisignSigner {
public:
    MinisignSigner();

    std::string key_line() const;
    std::string key_file() const;          // a comment and the key line
    std::string wrapped_key_file() const;  // the same as one line of Base64

    enum class Mode { prehashed, legacy };
    // The four lines of a signature file
    std::string sign(std::string_view data, Mode mode = Mode::prehashed,
                     std::string_view comment = "timestamp:1750000000") const;

private:
    std::string id_, public_key_, secret_key_;
};

}
