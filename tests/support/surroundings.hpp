#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// What a test changes around itself, put back when the test ends.
namespace tarnivel::test {

// The checkout that the tests were built from.
std::filesystem::path source_folder();

// An empty folder of its own, removed with all that was put into it.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }
    // Writes a file, and the folders it lies in, and returns its whole path.
    std::filesystem::path write(const std::filesystem::path& name, std::string_view content) const;
    std::filesystem::path write_program(const std::filesystem::path& name, std::string_view shell_script) const;

private:
    std::filesystem::path path_;
};

// An environment variable; no value means that it is unset.
class Variable {
public:
    Variable(const char* name, const std::optional<std::string>& value);
    ~Variable();
    Variable(const Variable&) = delete;

private:
    const char* name_;
    std::optional<std::string> before_;
};

}
