#pragma once

#include <initializer_list>
#include <random>

// What a test makes up. The same seed gives the same on every machine.
class Chance {
public:
    explicit Chance(unsigned seed) : random_(seed) {}

    int Between(int least, int most) { return least + static_cast<int>(random_() % (most - least + 1)); }
    bool OneIn(int times) { return random_() % times == 0; }
    template <class Element>
    Element OneOf(std::initializer_list<Element> elements) {
        return elements.begin()[random_() % elements.size()];
    }

protected:
    std::mt19937 random_;
};
