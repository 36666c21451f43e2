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

    bool WasTaken() const { return wasTaken_; }  // by another program, when this object was made
    static bool IsHeld(std::u16string_view name);

private:
    std::string path_;
    int file_ = -1;
    bool wasTaken_ = false;
};

}  // namespace win
