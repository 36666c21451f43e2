#pragma once

#include <memory>

// A large part of a record that most records never need. It takes no room until it is made, and is copied along.
template <class Part>
class OnDemand {
public:
    OnDemand() = default;
    OnDemand(const OnDemand& other) : part_(other ? std::make_unique<Part>(*other) : nullptr) {}
    OnDemand(OnDemand&&) = default;
    OnDemand& operator=(const OnDemand& other) { return *this = OnDemand(other); }
    OnDemand& operator=(OnDemand&&) = default;

    // The part that is there, or a new one.
    Part& Make() {
        if (!part_) part_ = std::make_unique<Part>();
        return *part_;
    }
    void Drop() { part_ = nullptr; }

    explicit operator bool() const { return part_ != nullptr; }
    Part& operator*() const { return *part_; }
    Part* operator->() const { return part_.get(); }

private:
    std::unique_ptr<Part> part_;
};
