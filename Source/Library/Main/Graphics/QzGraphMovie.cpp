#include "QzGraphLoad.h"
#include "QzLog.h"

// Movies whose frames a graph shows.
namespace qz {

int MakeGraphFromMovie(const ImageSource& source) {
    return AddErrorLogFormatUtf16(u"Image File Load Error : %s \n", source.fileName.c_str());
}

}  // namespace qz
