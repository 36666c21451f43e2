#pragma once

#include <memory>

#include "com.h"

namespace win {

struct Releaser {
    void operator()(auto* object) const { object->Release(); }
};
// One reference to an object.
template <class Class>
using Reference = std::unique_ptr<Class, Releaser>;

// Adds a reference, unless the object is null.
template <class Class>
Reference<Class> Share(Class* object) {
    if (object) object->AddRef();
    return Reference<Class>(object);
}

}  // namespace win
