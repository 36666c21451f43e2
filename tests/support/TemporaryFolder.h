/*
 * Gives a test a folder of its own and makes it the current one, so that the relative paths given
 * to Write and Read, or used by the tested code, end up there. The destructor removes it with all
 * it holds.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// An empty folder that is the current one while a test runs.
class TemporaryFolder : public testing::Test {
protected:
    TemporaryFolder() {
        std::filesystem::remove_all(folder);  // of a process of this number that was killed
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
    }
    ~TemporaryFolder() override {
        // Leaves the folder first, so that the process doesn't stand in a removed one.
        std::filesystem::current_path(testing::TempDir());
        std::filesystem::remove_all(folder);
    }

    static void Write(const std::filesystem::path& path, const auto& bytes) {
        if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path());
        // The length counts elements, so they must be single bytes. A string literal would include
        // its closing null.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(std::data(bytes)), std::ssize(bytes));
    }
    // A missing file reads as an empty string.
    static std::string Read(const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator(file), {}};
    }

    // The process number keeps tests that run at the same time apart. The path is absolute, so it
    // holds after the current folder changes.
    const std::filesystem::path folder =
        std::filesystem::canonical(testing::TempDir()) / ("tekto" + std::to_string(getpid()));
};
