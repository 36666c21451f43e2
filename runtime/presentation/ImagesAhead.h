#pragma once

#include <set>
#include <string>
#include <vector>

// Many images that are needed at once: other threads load them while this one takes them over, one by one.
class ImagesAhead {
public:
    // In the order in which they are needed. The first is left to this thread. So are names that are no image's, or
    // lead out of the data folder.
    explicit ImagesAhead(const std::vector<std::string>& names);
    ImagesAhead(const ImagesAhead&) = delete;
    ImagesAhead& operator=(const ImagesAhead&) = delete;
    ~ImagesAhead();  // gives up those that nobody took

private:
    std::set<std::string> begun_;
};

// The new graph of an image that was begun; -1 for any other, and for one that can't be loaded, which isn't reported.
int TakeImageAhead(const std::string& name);
