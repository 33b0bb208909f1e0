/*
 * Gives a test folders and environment variables of its own and undoes both in destructors. The
 * environment belongs to the whole process, so two Variables of one name must end in the reverse
 * order of their making, as each puts back what it found.
 */
#include "support/surroundings.hpp"
#include <cstdlib>
#include <fstream>
#include "base/core/hashing.hpp"

namespace tarnivel::test {

namespace fs = std::filesystem;

namespace {
void set_variable(const char* name, const std::optional<std::string>& value) {
    if (value)
        ::setenv(name, value->c_str(), 1);
    else
        ::unsetenv(name);
}
}

fs::path source_folder() { return TN_SOURCE_DIR; }

TemporaryFolder::TemporaryFolder()
    : path_(fs::canonical(fs::temp_directory_path()) / ("tarnivel-test-" + random_uuid())) {
    fs::create_directory(path_);
}

TemporaryFolder::~TemporaryFolder() {
    // With an error code remove_all reports a failure here instead of throwing out of a
    // destructor.
    std::error_code ignored;
    fs::remove_all(path_, ignored);
}

fs::path TemporaryFolder::write(const fs::path& name, std::string_view content) const {
    const fs::path path = path_ / name;
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
    return path;
}

fs::path TemporaryFolder::write_program(const fs::path& name, std::string_view shell_script) const {
    const fs::path path = write(name, "#!/bin/sh\n" + std::string(shell_script) + "\n");
    fs::permissions(path, fs::perms(0755));
    return path;
}

Variable::Variable(const char* name, const std::optional<std::string>& value) : name_(name) {
    // Copied before the change, because setenv may invalidate what getenv returned.
    if (const char* before = std::getenv(name)) before_ = before;
    set_variable(name, value);
}

Variable::~Variable() { set_variable(name_, before_); }

}
