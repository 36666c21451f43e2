#pragma once

#include <string>
#include <string_view>

namespace win {

// A name that one program of the user holds at a time, until the object or the program ends.
class SharedName {
public:
    explicit SharedName(std::u16string_view name);  // holds nothing when another program has the name
    ~SharedName();
    SharedName(const SharedName&) = delete;
    SharedName& operator=(const SharedName&) = delete;

    static bool IsHeld(std::u16string_view name);

private:
    std::string path_;
    int file_ = -1;
};

}  // namespace win
