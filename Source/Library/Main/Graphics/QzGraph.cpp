#include "QzGraph.h"

#include "QzGraphicsBackEnd.h"

namespace qz {

GraphSource::~GraphSource() {
    if (movie >= 0) ReleaseHandle(movie);
    if (format.isTexture) backEnd->ReleaseGraphImage(*this);
}

}  // namespace qz
